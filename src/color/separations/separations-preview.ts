import { transformRectBounds } from '../../core/bounds/rects';
import { MappedDocument } from '../../core/document/derived-document';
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
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { lightAsOpacity } from '../../engines/color/icc/mix-light';
import { PROCESS_INKS } from '../../engines/color/icc/press-models';
import type { App } from '../../shell/app/app';
import { documentRgbToCmykTransform } from '../management/document-profiles';
import { pressForScreen } from '../proof/color-levels';
import { looksByProfile } from '../proof/ink-colors';
import type { ProofLook } from '../proof/plate-look';
import { isPrepared } from '../proof/prepared-transforms';
import { renderOnCpu } from '../proof/proof-cpu';
import { renderProofOrSeparations } from '../proof/proof-gpu';
import {
  inkDocument,
  lightDocument,
  mixesInks,
  namesInks,
  shownOnScreen,
  spotDocument,
} from './plate-document';
import { type SeparationsLook, separationsParams, usedSpotInks } from './separation-plates';
import { separationsOptions } from './separations-options';
import { printSpotsAsProcess, spotInks } from './spot-inks';

/**
 * Shows the artwork on the canvas as it would print with the chosen plates. Answers whether it did: the conversion may
 * still be in the making, after which the canvas is drawn again.
 */
export function drawSeparationsPreview(app: App, context: CanvasRenderingContext2D, editor: Editor): boolean {
  if (!separationsOptions(editor).on || !documentRgbToCmykTransform(app, editor.doc)) return false;
  return drawPlates(context, editor, separationsParams(app, editor), usedSpotInks(app, editor).length > 0);
}

/**
 * Draws over a proof of the canvas what the inks of files look like on `screen`, where something is mixed with them:
 * black ink of 40 % is lighter than what lets 60 % of the paper through. Spot inks are shown as the others stand in for
 * them.
 */
export function drawMixedInks(
  app: App,
  context: CanvasRenderingContext2D,
  editor: Editor,
  screen: ColorTransform,
): boolean {
  // Single plates are drawn over the proof.
  if (separationsOptions(editor).on || isHurried(editor) || !mixesInks(editor.doc)) return false;
  const look = separationsParams(app, editor);
  if (!look || !isPrepared(screen)) return false;
  const all = { show: look.show.map(() => true), single: -1, inks: [], blackRel: [0, 0, 0] as const };
  return drawPlates(context, editor, { ...look, ...all, ...looksByProfile(screen) }, false);
}

/** Draws what the plates of a look print within the artboards. */
function drawPlates(
  context: CanvasRenderingContext2D,
  editor: Editor,
  look: SeparationsLook | null,
  hasSpots: boolean,
): boolean {
  const { doc } = editor;
  if (!look || !isPrepared(look.transform) || !doc.artboards.length) return false;
  const plates = platePictures(editor);
  plates.asProcess = !!look.profile;
  plates.press = look.transform.key;
  const { canvas } = context;
  const started = performance.now();
  const drawnBefore = plates.drawings;
  const isHasty = !hasSpots && isHurried(editor);
  // Where nothing names its inks, these are what the colours of the canvas are converted to.
  const isConverted = isHasty || !(editor.viewOptions.transparencyGrid || hasSpots || plates.nameInks());
  const process = () => {
    const press = pressForScreen(look.transform);
    return PROCESS_INKS.map((ink, i) =>
      look.show[i] ? plates.get(ink, canvas, doc => inkDocument(doc, ink, press)) : null,
    );
  };
  const print = (inks: Pick<ProofLook<Picture>, 'plates' | 'spots'>): Picture => {
    const printed = { ...look, ...inks };
    return renderProofOrSeparations(canvas, printed) ?? renderOnCpu(canvas, printed, look.transform);
  };
  // What is mixed as light is shown by all colours, which a proof beneath does already.
  const light = isHasty || look.single! >= PROCESS_INKS.length ? null : plates.light(canvas);
  if (light && !look.profile) drawOnPages(context, editor, print({}));
  const spots = look.inks.map(({ id, absorb }) => ({
    ...{ absorb, show: true },
    coverage: plates.get(id, canvas, doc => spotDocument(doc, id)),
  }));
  const picture = print(isConverted ? {} : { plates: process(), spots });
  if (!isHasty && plates.drawings > drawnBefore) plates.areSlow = performance.now() - started > SLOW_MS;
  drawOnPages(context, editor, light ? plates.without(light, picture) : picture);
  return true;
}

/**
 * Whether plates of much artwork would hold up every step of a drag. Until it ends, all colours are converted, which a
 * proof shows already: it doesn't even ask then which inks there are.
 */
function isHurried(editor: Editor): boolean {
  const { doc, dragPreview, viewOptions } = editor;
  return !viewOptions.transparencyGrid && platePictures(editor).areSlow && !!(doc.tx || dragPreview);
}

/** Draws a picture of the whole canvas over what is printed of it. */
function drawOnPages(context: CanvasRenderingContext2D, editor: Editor, picture: Picture): void {
  const { artboards, root } = editor.doc;
  const { canvas } = context;
  context.save();
  context.setTransform(...deviceMatrix(editor));
  context.beginPath();
  const { left, top, right, bottom } = root.bleed;
  for (const { x, y, w, h } of artboards) context.rect(x - left, y - top, w + left + right, h + top + bottom);
  context.clip();
  context.resetTransform();
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  context.restore();
}

/** Plates that take longer are slow. */
const SLOW_MS = 60;

type Picture = HTMLCanvasElement;

/** What each plate prints of the part in sight, drawn only when that has changed. */
class PlatePictures {
  /** How many were drawn so far. */
  drawings = 0;
  areSlow = false;
  /** Whether spot inks are printed with the process inks. */
  asProcess = false;
  /** Names the conversion to inks. */
  press = '';
  private readonly editor: Editor;
  private readonly drawn = new Map<string, { context: CanvasRenderingContext2D; state: string }>();
  /** The colours that are being chosen, and the document in them. */
  private repaint: Repaint | null = null;
  private repainted: DocumentView | null = null;
  private inProcess: MappedDocument | null = null;
  private cover: { state: string; picture: Picture } | null = null;
  private copy: CanvasRenderingContext2D | null = null;

  constructor(editor: Editor) {
    this.editor = editor;
    editor.on('invalidate', this.forget);
    pictures.add(new WeakRef(this));
  }

  readonly forget = (): void => {
    for (const plate of this.drawn.values()) plate.state = '';
    this.cover = null;
  };

  /** `viewOf` tells how the plate shows a document. */
  get(plate: string, { width, height }: Picture, viewOf: (doc: DocumentView) => DocumentView): Picture {
    const { view, viewOptions, dragPreview } = this.editor;
    const doc = this.shownDocument();
    const look = [this.asProcess, this.press, viewOptions.overprint];
    const state = [doc.nodesVersion, view.matrix, view.dpr, look, dragPreview?.matrix].join('|');
    let known = this.drawn.get(plate);
    if (known?.context.canvas.width !== width || known.context.canvas.height !== height)
      this.drawn.set(plate, (known = { context: newLayer(width, height).context, state: '' }));
    if (known.state !== state) {
      drawPlateArt(known.context, this.editor, shownOnScreen(viewOf(doc)));
      known.state = state;
      this.drawings++;
    }
    return known.context.canvas;
  }

  /** Opaque where something is mixed as light; null where nothing is. */
  light(size: Picture): Picture | null {
    const view = lightDocument(this.shownDocument());
    if (!view) return null;
    const plate = this.get(LIGHT, size, () => view);
    const { state } = this.drawn.get(LIGHT)!;
    if (this.cover?.state === state) return this.cover.picture;
    const { width, height } = plate;
    const pixels = plate.getContext('2d')!.getImageData(0, 0, width, height);
    lightAsOpacity(pixels.data);
    const { canvas: picture, context } = newLayer(width, height);
    context.putImageData(pixels, 0, 0);
    this.cover = { state, picture };
    return picture;
  }

  /** A copy of a picture without what lies where another one is opaque. */
  without(cover: Picture, picture: Picture): Picture {
    const { width, height } = cover;
    if (this.copy?.canvas.width !== width || this.copy.canvas.height !== height)
      this.copy = newLayer(width, height).context;
    const { copy } = this;
    copy.globalCompositeOperation = 'copy';
    copy.drawImage(picture, 0, 0, width, height);
    copy.globalCompositeOperation = 'destination-out';
    copy.drawImage(cover, 0, 0);
    return copy.canvas;
  }

  nameInks(): boolean {
    return namesInks(this.shownDocument());
  }

  /** The document gets new colours of many objects only when the user has chosen them. */
  private shownDocument(): DocumentView {
    const { doc, repaint } = this.editor;
    if (repaint !== this.repaint) {
      this.repaint = repaint;
      this.repainted = repaint && repaintedDocument(doc, repaint);
      this.forget();
    }
    const shown = this.repainted ?? doc;
    if (!this.asProcess || !spotInks(shown).length) return shown;
    if (this.inProcess?.base !== shown) this.inProcess = new MappedDocument(shown, printSpotsAsProcess);
    return this.inProcess;
  }
}

/** The name of the plate of light. */
const LIGHT = 'light';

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
