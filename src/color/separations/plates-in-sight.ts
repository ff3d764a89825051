import { getOrMake } from '../../base/get-or-make';
import { transformRectBounds } from '../../core/bounds/rects';
import { MappedDocument } from '../../core/document/derived-document';
import type { DocumentView } from '../../core/document/document-view';
import type { Editor } from '../../core/editor/editor';
import type { Repaint } from '../../core/editor/editor-types';
import { invertMatrix } from '../../core/geometry/matrix';
import type { Rect } from '../../core/geometry/types';
import { onPathEffectCachesCleared } from '../../core/live/path-effects';
import { imageLoadHook } from '../../core/render/decoded-images';
import { drawPart } from '../../core/render/device-rect';
import { drawLayers } from '../../core/render/draw-node';
import { type DrawOptions, THINNEST_LINE } from '../../core/render/draw-options';
import { newLayer } from '../../core/render/offscreen-layers';
import { repaintedDocument } from '../../core/render/repaint';
import {
  changedParts,
  forgetPatches,
  type PatchedScene,
  patchable,
  startAnew,
} from '../../core/render/screen/patched-scene';
import { deviceMatrix } from '../../core/render/screen/scene';
import { namesInks } from './plate-document';
import { printSpotsAsProcess, spotInks } from './spot-inks';
import { shownOnScreen } from './unmade-artwork';

/** A bitmap with the size of the canvas. */
export type Picture = HTMLCanvasElement;

interface DrawnPlate {
  context: CanvasRenderingContext2D;
  /** Identifies the view and print settings. */
  look: string;
  /** The document version that is shown. */
  version: number;
}

interface Printing {
  /** Whether spot inks are printed with process inks. */
  asProcess: boolean;
  /** Identifies the conversion to inks. */
  press: string;
}

/** The duration of a frame in milliseconds above which plates count as slow. */
const SLOW_MS = 60;

/**
 * Draws the visible part of each plate, and redraws only what has changed. Plates are requested between
 * `begin` and `end` of a frame.
 */
export class PlatesInSight {
  /** Whether the last frame in which plates were drawn took long. */
  areSlow = false;
  private readonly editor: Editor;
  private printing: Printing = { asProcess: false, press: '' };
  private started = 0;
  private hasDrawn = false;
  private readonly drawn = new Map<string, DrawnPlate>();
  /** Tracks which parts of the canvas change between frames. */
  private patched: PatchedScene | null = null;
  /**
   * The version of the last frame, and the parts of the canvas that have changed since. Null if everything
   * may have changed.
   */
  private changed: { since: number; parts: Rect[] } | null = null;
  private version = -1;
  /** The current color preview, and the document with these colors. */
  private repaint: Repaint | null = null;
  private repainted: DocumentView | null = null;
  private inProcess: MappedDocument | null = null;

  constructor(editor: Editor) {
    this.editor = editor;
    editor.on('invalidate', this.forget);
    all.add(new WeakRef(this));
  }

  readonly forget = (): void => {
    for (const plate of this.drawn.values()) plate.look = '';
  };

  begin(canvas: CanvasRenderingContext2D, printing: Printing): void {
    const { editor, patched } = this;
    this.printing = printing;
    this.started = performance.now();
    this.hasDrawn = false;
    const scene = { editor, skip: null };
    const parts = patched && changedParts(canvas, scene, patched);
    this.changed = parts && { since: this.version, parts };
    this.version = editor.doc.nodesVersion;
    if (parts) startAnew(patched, scene);
    else {
      forgetPatches(scene, patched);
      this.patched = patchable(canvas, scene);
    }
  }

  end(): void {
    if (this.hasDrawn) this.areSlow = performance.now() - this.started > SLOW_MS;
  }

  /** `viewOf` returns the document as the plate prints it. */
  get(plate: string, { width, height }: Picture, viewOf: (doc: DocumentView) => DocumentView): Picture {
    const { view, viewOptions, dragPreview } = this.editor;
    const { changed, version } = this;
    const doc = this.shownDocument();
    const { asProcess, press } = this.printing;
    const look = [asProcess, press, viewOptions.overprint, view.matrix, view.dpr, dragPreview?.matrix].join(
      '|',
    );
    let known = this.drawn.get(plate);
    if (known?.context.canvas.width !== width || known.context.canvas.height !== height)
      this.drawn.set(plate, (known = { context: newLayer(width, height).context, look: '', version }));
    if (known.look === look && known.version === version) return known.context.canvas;
    const { context } = known;
    const parts = known.look === look && known.version === changed?.since ? changed.parts : [null];
    for (const part of parts) drawPlateArt(context, this.editor, shownOnScreen(viewOf(doc)), part);
    Object.assign(known, { look, version });
    this.hasDrawn = true;
    return context.canvas;
  }

  nameInks(): boolean {
    return namesInks(this.shownDocument());
  }

  /** Returns the document with previewed colors, which are only written when the user confirms them. */
  private shownDocument(): DocumentView {
    const { doc, repaint } = this.editor;
    if (repaint !== this.repaint) {
      this.repaint = repaint;
      this.repainted = repaint && repaintedDocument(doc, repaint);
      this.forget();
    }
    const shown = this.repainted ?? doc;
    if (!this.printing.asProcess || !spotInks(shown).length) return shown;
    if (this.inProcess?.base !== shown) this.inProcess = new MappedDocument(shown, printSpotsAsProcess);
    return this.inProcess;
  }
}

const all = new Set<WeakRef<PlatesInSight>>();
const byEditor = new WeakMap<Editor, PlatesInSight>();

function forgetPlates(): void {
  for (const each of all) {
    const plates = each.deref();
    if (plates) plates.forget();
    else all.delete(each);
  }
}
imageLoadHook.on('ready', forgetPlates);
onPathEffectCachesCleared(forgetPlates);

/** Returns the plates of an editor's canvas. */
export function platesInSight(editor: Editor): PlatesInSight {
  return getOrMake(byEditor, editor, () => new PlatesInSight(editor));
}

/** Draws a plate of the visible artwork, or only a part of the canvas. */
function drawPlateArt(
  context: CanvasRenderingContext2D,
  editor: Editor,
  plate: DocumentView,
  part: Rect | null,
): void {
  const { view, viewOptions, dragPreview } = editor;
  const toDevice = deviceMatrix(editor);
  const options: DrawOptions = {
    viewRect: part ? transformRectBounds(part, invertMatrix(toDevice)) : view.visibleRect(4),
    hairline: view.unit,
    outlineColor: '#000000',
    scale: view.zoom * view.dpr,
    thinnest: THINNEST_LINE,
    overprint: viewOptions.overprint,
  };
  const { width: w, height: h } = context.canvas;
  drawPart(context, part ?? { x: 0, y: 0, w, h }, () => {
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, w, h);
    context.setTransform(...toDevice);
    if (!dragPreview) {
      drawLayers(context, plate, options);
      return;
    }
    // During a drag, the document still has the old positions.
    const { ids, matrix } = dragPreview;
    const isMoving = (id: string): boolean => {
      const [source] = id.split('~', 1);
      return ids.has(source) || ids.has(plate.get(source)?.parent ?? '');
    };
    drawLayers(context, plate, { ...options, leafFilter: id => !isMoving(id) });
    const viewRect = transformRectBounds(options.viewRect!, invertMatrix(matrix));
    context.transform(...matrix);
    drawLayers(context, plate, { ...options, viewRect, leafFilter: isMoving });
  });
}
