import { leftOut } from '../../document/edited-in-place';
import type { Editor } from '../../editor/editor';
import { invertMatrix, multiplyMatrix } from '../../geometry/matrix';
import type { Matrix } from '../../geometry/types';
import { onPathEffectCachesCleared } from '../../live/path-effects';
import { canvasRenderHooks, type ThemeColors } from '../canvas-hooks';
import { imageLoadHook } from '../decoded-images';
import { pictureHook } from '../node-pictures';
import { newLayer } from '../offscreen-layers';
import { ScratchBitmaps } from '../scratch-bitmaps';
import { forgetArtboardLabels } from './canvas-marks';
import { drawDragPreview, type PreviewCache } from './drag-preview';
import { drawInteraction, type Interaction } from './interaction';
import { paintOverlay } from './overlay';
import {
  changedParts,
  drawPatches,
  exposedStrips,
  forgetPatches,
  keepPicture,
  type PatchedScene,
  patchable,
  shareOf,
  shiftSince,
} from './patched-scene';
import { drawPixelPreview, showsPixels } from './pixel-preview';
import { onPixelRatioChange } from './pixel-ratio';
import { deviceMatrix, dimsIsolation, drawIsolated, drawScene, drawVeil, type Scene } from './scene';
import { shownState } from './split-scene';
import { readThemeColors } from './theme-colors';

/** Milliseconds without a change of the view after which slow artwork is redrawn sharply. */
export const RENDER_SETTLE_MS = 140;
/**
 * If drawing takes longer, in milliseconds, frames of a transaction reuse pictures of everything that it
 * doesn't change.
 */
const SLOW_SCENE_MS = 8;
/** If drawing takes longer, in milliseconds, panning and zooming move a picture first. */
const SLOW_VIEW_MS = 14;
const FRAME_MS = 17;
/** If a larger share of the canvas has changed, redrawing all of it is faster. */
const LARGEST_SHARE = 0.6;

/**
 * Shows the document of an editor: artwork on one canvas, handles and guides on another one above it. Both
 * are redrawn on demand, at most once per display frame.
 */
export class CanvasRenderer {
  readonly host: HTMLElement;
  readonly editor: Editor;
  readonly theme: string;
  readonly art: HTMLCanvasElement;
  readonly actx: CanvasRenderingContext2D;
  readonly overlay: HTMLCanvasElement;
  readonly octx: CanvasRenderingContext2D;
  artDirty = true;
  overlayDirty = true;
  /**
   * Duration of the last full drawing pass, including the browser's painting if that delayed the next frame.
   */
  lastRenderMs = 0;
  slowScene = false;
  fastMode = false;

  /** The host is hidden. Nothing is drawn, and the canvases have released their memory. */
  private asleep = false;
  private frame = 0;
  private settleTimer = 0;
  private dragTimer = 0;
  private dragRests = false;
  private paintWatch = 0;
  private colorCache: ThemeColors | null = null;
  /** The view that the artwork canvas shows, or null while it doesn't show the current document. */
  private shownMatrix: Matrix | null = null;
  private snapshot: { canvas: HTMLCanvasElement; matrix: Matrix } | null = null;
  private previewCache: PreviewCache | null = null;
  private interaction: Interaction | null = null;
  private patched: PatchedScene | null = null;
  /** Only the document may have changed since the last pass. */
  private isPatchable = false;
  /** The view was panned slightly since the last pass, so only newly visible strips are drawn. */
  private isPanned = false;
  /** The last such pan took longer than a frame, for example due to shadows and glows. */
  private pansSlowly = false;
  private readonly bitmaps: ScratchBitmaps;
  private readonly sizeObserver: ResizeObserver;
  private readonly unsubscribe: (() => void)[];

  constructor(host: HTMLElement, editor: Editor, options: { theme?: string } = {}) {
    this.host = host;
    this.editor = editor;
    this.theme = options.theme ?? '';
    this.art = appendCanvas(host, 'canvas-art');
    this.actx = this.art.getContext('2d', { alpha: false })!;
    this.overlay = appendCanvas(host, 'canvas-overlay');
    this.octx = this.overlay.getContext('2d')!;
    this.bitmaps = new ScratchBitmaps(this.art);
    this.sizeObserver = new ResizeObserver(() => {
      this.resize();
      // Resizing clears a canvas, and the browser paints before the next display frame.
      if (!this.asleep) this.renderNow();
    });
    this.sizeObserver.observe(host);
    this.unsubscribe = [
      editor.on('doc-change', () => this.documentChanged()),
      editor.on('drag-preview', () => this.documentChanged()),
      editor.on('invalidate', () => this.invalidate()),
      editor.on('repaint', () => this.invalidateArt()),
      editor.on('view', () => this.viewChanged()),
      editor.on('selection', () => this.invalidateOverlay()),
      editor.on('overlay', () => this.invalidateOverlay()),
      editor.on('isolation', () => this.redraw()),
      // The grid starts at the active artboard.
      editor.on('artboard', () => editor.viewOptions.grid && this.redraw()),
      editor.on('view-options', () => this.redraw()),
      imageLoadHook.on('ready', () => this.redraw()),
      pictureHook.on('done', () => this.redraw()),
      onPathEffectCachesCleared(() => this.redraw()),
      onPixelRatioChange(() => this.resize()),
      () => document.fonts.removeEventListener('loadingdone', this.fontsLoaded),
    ];
    document.fonts.addEventListener('loadingdone', this.fontsLoaded);
    this.resize();
  }

  destroy(): void {
    this.sizeObserver.disconnect();
    for (const end of this.unsubscribe.splice(0)) end();
    this.forgetPatches();
    cancelAnimationFrame(this.frame);
    cancelAnimationFrame(this.paintWatch);
    window.clearTimeout(this.settleTimer);
    window.clearTimeout(this.dragTimer);
    this.frame = this.settleTimer = this.paintWatch = 0;
    this.bitmaps.clear();
    this.art.remove();
    this.overlay.remove();
  }

  /** Resizes the canvases to their host. The document point at the center stays there. */
  resize(): void {
    const { editor } = this;
    const { view } = editor;
    const rect = this.host.getBoundingClientRect();
    if (editor.viewInitialized && !rect.width && !rect.height) {
      this.sleep();
      return;
    }
    this.asleep = false;
    const dpr = Math.min(window.devicePixelRatio || 1, 3);
    const width = Math.max(1, Math.round(rect.width));
    const height = Math.max(1, Math.round(rect.height));
    const sized = this.art.width === Math.round(width * dpr) && this.art.height === Math.round(height * dpr);
    if (sized && view.width === width && view.height === height && view.dpr === dpr && editor.viewInitialized)
      return;
    const center = view.width > 1 ? view.center : null;
    view.set({ width, height, dpr });
    for (const canvas of [this.art, this.overlay]) {
      canvas.width = Math.round(width * dpr);
      canvas.height = Math.round(height * dpr);
      canvas.style.width = `${width}px`;
      canvas.style.height = `${height}px`;
    }
    if (!editor.viewInitialized && width > 10 && height > 10) {
      editor.viewInitialized = true;
      editor.fitArtboard();
    } else if (center) view.centerOn(center.x, center.y);
    this.endFastMode();
    this.shownMatrix = null;
    this.invalidate();
    editor.viewChanged();
  }

  private sleep(): void {
    if (this.asleep) return;
    this.asleep = true;
    this.endFastMode();
    window.clearTimeout(this.dragTimer);
    for (const canvas of [this.art, this.overlay]) canvas.width = canvas.height = 1;
    this.bitmaps.clear();
    this.snapshot = this.shownMatrix = null;
    this.forgetPatches();
    this.redraw();
  }

  /** Returns the current canvas colors of the page. */
  colors(): ThemeColors {
    return readThemeColors(this.host);
  }

  refreshColors(): void {
    this.colorCache = null;
    this.redraw();
  }

  invalidate(): void {
    this.artDirty = true;
    this.isPatchable = false;
    this.invalidateOverlay();
  }

  invalidateArt(): void {
    this.artDirty = true;
    this.isPatchable = false;
    this.schedule();
  }

  private documentChanged(): void {
    this.isPatchable ||= !this.artDirty;
    this.artDirty = true;
    this.invalidateOverlay();
  }

  invalidateOverlay(): void {
    this.overlayDirty = true;
    this.schedule();
  }

  /**
   * Handles a panned, zoomed or rotated view. Slow artwork moves as a picture until the view settles, unless
   * only little more has become visible.
   */
  viewChanged(): void {
    if (!this.fastMode && this.showsLittleMore()) this.isPanned = true;
    else if (this.fastMode || (this.lastRenderMs > SLOW_VIEW_MS && this.takeSnapshot())) {
      this.fastMode = true;
      window.clearTimeout(this.settleTimer);
      this.settleTimer = window.setTimeout(() => {
        this.endFastMode();
        this.invalidate();
      }, RENDER_SETTLE_MS);
    } else {
      this.artDirty = true;
      this.isPatchable = false;
    }
    this.invalidateOverlay();
  }

  /** Whether the view was panned by so little that the strips at the edges can be drawn within a frame. */
  private showsLittleMore(): boolean {
    const { patched, editor, actx } = this;
    if (!patched || !this.slowScene || this.pansSlowly || editor.doc.tx || editor.dragPreview) return false;
    const shift = shiftSince(patched, shownState(actx, editor), editor.view.dpr);
    return !!shift && shareOf(actx.canvas, exposedStrips(actx.canvas, shift)) * this.lastRenderMs <= FRAME_MS;
  }

  /** Draws everything at once that was waiting for the next display frame. */
  renderNow(): void {
    const { artDirty, overlayDirty, isPanned } = this;
    this.artDirty = this.overlayDirty = this.isPanned = false;
    if (this.fastMode && this.snapshot) this.drawSnapshot(this.snapshot);
    else if (artDirty || isPanned) {
      this.isPatchable ||= !artDirty;
      const start = performance.now();
      this.renderArt();
      this.pansSlowly = isPanned && !artDirty && performance.now() - start > FRAME_MS;
    }
    if (overlayDirty || this.fastMode) this.renderOverlay();
  }

  /**
   * Redraws everything after a change of the look of unchanged artwork, which makes cached pictures invalid.
   */
  private redraw(): void {
    this.interaction = null;
    this.previewCache = null;
    this.invalidate();
  }

  private readonly fontsLoaded = () => {
    forgetArtboardLabels();
    this.invalidateOverlay();
  };

  private schedule(): void {
    if (this.frame || this.asleep) return;
    this.frame = requestAnimationFrame(() => {
      this.frame = 0;
      if (!this.asleep) this.renderNow();
    });
  }

  private get scene(): Scene {
    this.colorCache ??= this.colors();
    const { editor, colorCache: colors } = this;
    const skip = leftOut(editor.doc);
    return { editor, colors, skip: skip.size ? skip : null };
  }

  private renderArt(): void {
    const start = performance.now();
    const { actx, editor, scene } = this;
    if (!this.isPatchable) this.forgetPatches();
    this.isPatchable = false;
    const full = !this.renderPreview(scene) && !this.renderInteraction(scene) && !this.renderPatches(scene);
    if (full) this.renderScene(scene);
    let isFinal = true;
    for (const hook of canvasRenderHooks.postArt) {
      actx.save();
      if (hook(actx, editor, editor.view)) isFinal = false;
      actx.restore();
    }
    this.shownMatrix = [...editor.view.matrix];
    if (!isFinal) this.forgetPatches();
    if (!full) return;
    this.lastRenderMs = performance.now() - start;
    this.forgetPatches();
    if (isFinal && this.showsDocument) this.patched = patchable(actx, scene);
    this.slowScene = this.lastRenderMs > SLOW_SCENE_MS;
    // Bitmaps of the size of the canvas are only kept where they help.
    if (!this.slowScene && !editor.doc.tx) this.bitmaps.clear();
    if (this.lastRenderMs <= SLOW_VIEW_MS) this.snapshot = null;
    this.watchPainting();
  }

  private renderPreview(scene: Scene): boolean {
    const { editor, bitmaps, slowScene: slow, dragRests: resting } = this;
    const { dragPreview } = editor;
    if (dragPreview && this.patched) keepPicture(this.patched, this.art, bitmaps);
    window.clearTimeout(this.dragTimer);
    this.dragRests = false;
    this.previewCache = dragPreview
      ? drawDragPreview(this.actx, scene, bitmaps, dragPreview, this.previewCache, { slow, resting })
      : null;
    if (this.previewCache?.moving?.whole === false && !resting) {
      this.dragTimer = window.setTimeout(() => {
        this.dragRests = true;
        this.documentChanged();
      }, RENDER_SETTLE_MS);
    }
    return !!this.previewCache;
  }

  private renderInteraction(scene: Scene): boolean {
    const { editor, bitmaps, interaction } = this;
    const { tx } = editor.doc;
    const helps = tx && this.slowScene && !showsPixels(editor);
    if (!helps) {
      this.interaction = null;
      return false;
    }
    const known = interaction?.transaction === tx ? interaction : null;
    const goesOn = known && known.changes !== tx.changed.size;
    const quick = SLOW_SCENE_MS / this.lastRenderMs;
    if (this.renderPatches(scene, goesOn ? LARGEST_SHARE / 2 : Math.max(quick, known ? known.share : 0)))
      return true;
    if (this.patched) keepPicture(this.patched, this.art, bitmaps);
    this.interaction = drawInteraction(this.actx, scene, bitmaps, known);
    return !!this.interaction;
  }

  /**
   * Redraws only where the document has changed since the last pass. Returns false if that is more than a
   * share of the canvas.
   */
  private renderPatches(scene: Scene, most = LARGEST_SHARE): boolean {
    const { actx, patched } = this;
    const parts = patched && this.slowScene ? changedParts(actx, scene, patched) : null;
    if (!parts || shareOf(actx.canvas, parts) > most) return false;
    drawPatches(actx, scene, patched!, parts, drawWhole);
    return true;
  }

  /** Whether a full pass draws the artwork as it is in the document, each object within its box. */
  private get showsDocument(): boolean {
    const { repaint, viewOptions } = this.editor;
    return !repaint && !showsPixels(this.editor) && viewOptions.mode !== 'outline';
  }

  private forgetPatches(): void {
    forgetPatches(this, this.patched);
    this.patched = null;
  }

  private renderScene(scene: Scene): void {
    const { actx, editor } = this;
    if (showsPixels(editor)) drawPixelPreview(actx, scene);
    else drawWhole(actx, scene);
  }

  private renderOverlay(): void {
    const { octx, overlay, editor } = this;
    octx.reset();
    octx.clearRect(0, 0, overlay.width, overlay.height);
    octx.scale(editor.view.dpr, editor.view.dpr);
    paintOverlay(octx, editor, this.scene.colors);
  }

  /**
   * Adds the browser's painting time to `lastRenderMs`. It paints after the script, so the next display frame
   * is late if that takes long.
   */
  private watchPainting(): void {
    cancelAnimationFrame(this.paintWatch);
    const done = performance.now();
    this.paintWatch = requestAnimationFrame(() => {
      const late = performance.now() - done - FRAME_MS;
      // A page in the background gets no frames.
      if (late <= 0 || late > 1000) return;
      this.lastRenderMs += late;
      this.slowScene ||= this.lastRenderMs > SLOW_SCENE_MS;
    });
  }

  /** Copies the artwork canvas. Returns false if it doesn't show the current document. */
  private takeSnapshot(): boolean {
    if (this.artDirty || !this.shownMatrix) return false;
    const { width, height } = this.art;
    let canvas = this.snapshot?.canvas;
    if (canvas?.width !== width || canvas.height !== height) canvas = newLayer(width, height).canvas;
    const context = canvas.getContext('2d')!;
    context.globalCompositeOperation = 'copy';
    context.drawImage(this.art, 0, 0);
    this.snapshot = { canvas, matrix: this.shownMatrix };
    return true;
  }

  private drawSnapshot({ canvas, matrix }: { canvas: HTMLCanvasElement; matrix: Matrix }): void {
    const { actx, art, editor } = this;
    const now = deviceMatrix(editor);
    const then = multiplyMatrix([editor.view.dpr, 0, 0, editor.view.dpr, 0, 0], matrix);
    actx.save();
    actx.resetTransform();
    actx.fillStyle = this.scene.colors.pasteboard;
    actx.fillRect(0, 0, art.width, art.height);
    actx.setTransform(...multiplyMatrix(now, invertMatrix(then)));
    actx.imageSmoothingQuality = 'low';
    actx.drawImage(canvas, 0, 0);
    actx.restore();
    // The canvas now shows a moved picture, which can't be the source of the next one.
    this.shownMatrix = null;
  }

  private endFastMode(): void {
    window.clearTimeout(this.settleTimer);
    this.settleTimer = 0;
    this.fastMode = false;
  }
}

/** Draws everything on the canvas. Dims what is outside the isolated object. */
function drawWhole(context: CanvasRenderingContext2D, scene: Scene): void {
  drawScene(context, scene, { background: true, borders: true });
  if (!dimsIsolation(scene.editor)) return;
  drawVeil(context);
  drawIsolated(context, scene);
}

function appendCanvas(host: HTMLElement, className: string): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.className = className;
  canvas.setAttribute('aria-hidden', 'true');
  host.append(canvas);
  return canvas;
}
