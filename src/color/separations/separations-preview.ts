import { transformRectBounds } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Editor } from '../../core/editor/editor';
import type { Repaint } from '../../core/editor/editor-types';
import { invertMatrix } from '../../core/geometry/matrix';
import { onPathEffectCachesCleared } from '../../core/live/path-effects';
import { imageLoadHook } from '../../core/render/decoded-images';
import { drawLayers } from '../../core/render/draw-node';
import { type DrawOptions, THINNEST_LINE } from '../../core/render/draw-options';
import { newLayer } from '../../core/render/offscreen-layers';
import { repaintedDocument } from '../../core/render/repaint';
import { deviceMatrix } from '../../core/render/screen/scene';
import type { App } from '../../shell/app/app';
import { documentRgbToCmykTransform } from '../management/document-profiles';
import { isPrepared } from '../proof/prepared-transforms';
import { renderOnCpu } from '../proof/proof-cpu';
import { renderProofOrSeparations } from '../proof/proof-gpu';
import type { OwnInkPlate } from './own-inks';
import { ownInkPlates, plateOnScreen } from './plate-document';
import { separationsParams, usedSpotInks } from './separation-plates';
import { separationsOptions } from './separations-options';

/**
 * Shows the artwork on the canvas as it would print with the chosen plates. Answers whether it did: the conversion may
 * still be in the making, after which the canvas is drawn again.
 */
export function drawSeparationsPreview(app: App, context: CanvasRenderingContext2D, editor: Editor): boolean {
  const { doc, viewOptions } = editor;
  if (!separationsOptions(editor).on || !doc.artboards.length) return false;
  const transform = documentRgbToCmykTransform(app, doc);
  if (!transform || !isPrepared(transform)) return false;
  const look = separationsParams(app, editor);
  if (!look) return false;
  const plates = platePictures(editor);
  const { canvas } = context;
  const started = performance.now();
  const drawnBefore = plates.drawings;
  // Neither spot inks nor the squares behind transparent artwork are printed with the process inks.
  const hasOthers = viewOptions.transparencyGrid || usedSpotInks(app, editor).length > 0;
  // Plates of much artwork would hold up every step of a drag. Until it ends, all colours are converted.
  const isHasty = !hasOthers && plates.areSlow && !!(doc.tx || editor.dragPreview);
  const apart = isHasty ? NO_PLATES : plates.ownInks();
  const isCanvas = !hasOthers && !apart.size;
  const process = !isCanvas && look.show.some(Boolean) ? plates.get('process', canvas) : canvas;
  const ownPlate = (plate: OwnInkPlate, inks: readonly boolean[]) =>
    apart.has(plate) && inks.some(Boolean) ? plates.get(plate, canvas) : null;
  const own = {
    cmy: ownPlate('own:cmy', look.show.slice(0, 3)),
    k: ownPlate('own:k', look.show.slice(3)),
  };
  const spots = look.inks.map(({ id, absorb }) => ({ absorb, show: true, coverage: plates.get(id, canvas) }));
  const printed = { ...look, own, spots };
  const picture = renderProofOrSeparations(process, printed) ?? renderOnCpu(process, printed, transform);
  if (!isHasty && plates.drawings > drawnBefore) plates.areSlow = performance.now() - started > SLOW_MS;
  context.setTransform(...deviceMatrix(editor));
  context.beginPath();
  const { left, top, right, bottom } = doc.root.bleed;
  for (const { x, y, w, h } of doc.artboards)
    context.rect(x - left, y - top, w + left + right, h + top + bottom);
  context.clip();
  context.resetTransform();
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return true;
}

const NO_PLATES: ReadonlySet<OwnInkPlate> = new Set();
/** Plates that take longer are slow. */
const SLOW_MS = 60;

type Picture = HTMLCanvasElement;

/** What each plate prints of the part in sight, drawn only when that has changed. */
class PlatePictures {
  /** How many were drawn so far. */
  drawings = 0;
  areSlow = false;
  private readonly editor: Editor;
  private readonly drawn = new Map<string, { context: CanvasRenderingContext2D; state: string }>();
  /** The colours that are being chosen, and the document in them. */
  private repaint: Repaint | null = null;
  private repainted: DocumentView | null = null;

  constructor(editor: Editor) {
    this.editor = editor;
    editor.on('invalidate', this.forget);
    pictures.add(new WeakRef(this));
  }

  readonly forget = (): void => {
    for (const plate of this.drawn.values()) plate.state = '';
  };

  get(plate: string, { width, height }: Picture): Picture {
    const { view, viewOptions, dragPreview } = this.editor;
    const doc = this.shownDocument();
    const state = [doc.nodesVersion, view.matrix, view.dpr, viewOptions.overprint, dragPreview?.matrix].join(
      '|',
    );
    let known = this.drawn.get(plate);
    if (known?.context.canvas.width !== width || known.context.canvas.height !== height)
      this.drawn.set(plate, (known = { context: newLayer(width, height).context, state: '' }));
    if (known.state !== state) {
      drawPlateArt(known.context, this.editor, plateOnScreen(doc, plate));
      known.state = state;
      this.drawings++;
    }
    return known.context.canvas;
  }

  ownInks(): ReadonlySet<OwnInkPlate> {
    return ownInkPlates(this.shownDocument());
  }

  /** The document gets new colours of many objects only when the user has chosen them. */
  private shownDocument(): DocumentView {
    const { doc, repaint } = this.editor;
    if (repaint !== this.repaint) {
      this.repaint = repaint;
      this.repainted = repaint && repaintedDocument(doc, repaint);
      this.forget();
    }
    return this.repainted ?? doc;
  }
}

const pictures = new Set<WeakRef<PlatePictures>>();
const byEditor = new WeakMap<Editor, PlatePictures>();

function forgetPictures(): void {
  for (const each of pictures) {
    const plates = each.deref();
    if (plates) plates.forget();
    else pictures.delete(each);
  }
}
imageLoadHook.on('ready', forgetPictures);
onPathEffectCachesCleared(forgetPictures);

function platePictures(editor: Editor): PlatePictures {
  let plates = byEditor.get(editor);
  if (!plates) byEditor.set(editor, (plates = new PlatePictures(editor)));
  return plates;
}

function drawPlateArt(context: CanvasRenderingContext2D, editor: Editor, plate: DocumentView): void {
  const { view, viewOptions, dragPreview } = editor;
  const { canvas } = context;
  context.resetTransform();
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.setTransform(...deviceMatrix(editor));
  const options: DrawOptions = {
    viewRect: view.visibleRect(4),
    hairline: view.unit,
    outlineColor: '#000000',
    scale: view.zoom * view.dpr,
    thinnest: THINNEST_LINE,
    overprint: viewOptions.overprint,
  };
  if (!dragPreview) {
    drawLayers(context, plate, options);
    return;
  }
  // The document doesn't know yet where the dragged artwork has come to.
  const { ids, matrix } = dragPreview;
  const isMoving = (id: string): boolean => {
    const [source] = id.split('~', 1);
    return ids.has(source) || ids.has(plate.get(source)?.parent ?? '');
  };
  drawLayers(context, plate, { ...options, leafFilter: id => !isMoving(id) });
  const viewRect = transformRectBounds(options.viewRect!, invertMatrix(matrix));
  context.transform(...matrix);
  drawLayers(context, plate, { ...options, viewRect, leafFilter: isMoving });
}
