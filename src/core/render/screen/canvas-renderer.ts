import { leftOut } from '../../document/edited-in-place';
import type { Editor } from '../../editor/editor';
import { invertMatrix, multiplyMatrix } from '../../geometry/matrix';
import type { Matrix } from '../../geometry/types';
import { onPathEffectCachesCleared } from '../../live/path-effects';
import { canvasRenderHooks, type ThemeColors } from '../canvas-hooks';
import { CanvasPool } from '../canvas-pool';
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

/** After this time without a change of the view, artwork that takes long is drawn sharply again. */
export const RENDER_SETTLE_MS = 140;
/** From here on, a transaction's frames are put together from pictures of what it doesn't change. */
const SLOW_SCENE_MS = 8;
/** From here on, moving the view first moves the picture. */
const SLOW_VIEW_MS = 14;
const FRAME_MS = 17;
/** With more of the canvas to draw anew, keeping the rest costs more than it saves. */
const LARGEST_SHARE = 0.6;

/**
 * Shows one editor's document in its host element: the artwork on one canvas, handles and guides on another above it.
 * Both are drawn on demand, at most once a display frame.
 */
export class CanvasRenderer {
  readonly host: HTMLElement;
  readonly editor: Editor;
  readonly theme: string;
  readonly art: HTMLCanvasElement;
  readonly actx: CanvasRenderingContext2D;
  readonly overlay: HTMLCanvasElement;
  readonly octx: CanvasRenderingContext2D;
  readonly layerPool = new CanvasPool(1, 1);
  artDirty = true;
  overlayDirty = true;
  /** How long the last art pass took: the script, and the painting where that held up the next display frame. */
  lastRenderMs = 0;
  slowScene = false;
  fastMode = false;

  /** The host is out of sight: nothing is drawn, and the canvases have given their memory back. */
  private asleep = false;
  private frame = 0;
  private settleTimer = 0;
  private dragTimer = 0;
  private dragRests = false;
  private paintWatch = 0;
  private colorCache: ThemeColors | null = null;
  /** The view that the art canvas shows, while it shows the document as it is. */
  private shownMatrix: Matrix | null = null;
  private snapshot: { canvas: HTMLCanvasElement; matrix: Matrix } | null = null;
  private previewCache: PreviewCache | null = null;
  private interaction: Interaction | null = null;
  private patched: PatchedScene | null = null;
  /** The document may have changed since the last pass, and nothing else. */
  private isPatchable = false;
  /** The view has moved a little since the last pass: what comes into sight is drawn beside what was there. */
  private isPanned = false;
  /** That took longer than a frame, as it may with shadows and glows, which reach far. */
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
      // A canvas is empty once it was sized, and the browser paints before the next display frame.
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
      // The grid counts from the active artboard.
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

  /** Fits the canvases to their host; the document point in the middle stays there. */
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
    this.layerPool.resize(this.art.width, this.art.height);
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
    this.layerPool.resize(1, 1);
    this.bitmaps.clear();
    this.snapshot = this.shownMatrix = null;
    this.forgetPatches();
    this.redraw();
  }

  /** The canvas colours as the page has them now. */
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
   * The view was panned, zoomed or turned. Artwork that takes long follows as a picture until the view settles, unless
   * little more of it has come into sight.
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

  /** Whether the view was only panned, by so little that the strips along the edges are drawn within a frame. */
  private showsLittleMore(): boolean {
    const { patched, editor, actx } = this;
    if (!patched || !this.slowScene || this.pansSlowly || editor.doc.tx || editor.dragPreview) return false;
    const shift = shiftSince(patched, shownState(actx, editor), editor.view.dpr);
    return !!shift && shareOf(actx.canvas, exposedStrips(actx.canvas, shift)) * this.lastRenderMs <= FRAME_MS;
  }

  /** Draws at once what is waiting for the next display frame. */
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

  /** Artwork that didn't change looks different: pictures of it are worth nothing. */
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
    const { editor, colorCache: colors, layerPool } = this;
    const skip = leftOut(editor.doc);
    return { editor, colors, layerPool, skip: skip.size ? skip : null };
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
    // Bitmaps as large as the canvas are only kept where they help.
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

  /** Draws only where the document has changed since the last pass, if that is no more than a share of the canvas. */
  private renderPatches(scene: Scene, most = LARGEST_SHARE): boolean {
    const { actx, patched } = this;
    const parts = patched && this.slowScene ? changedParts(actx, scene, patched) : null;
    if (!parts || shareOf(actx.canvas, parts) > most) return false;
    drawPatches(actx, scene, patched!, parts, drawWhole);
    return true;
  }

  /** Whether a full pass shows the artwork as it is, each object within its box. */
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
   * The browser paints only after the script, so that a quick pass may still be slow to see. That shows in the next
   * display frame, which comes late.
   */
  private watchPainting(): void {
    cancelAnimationFrame(this.paintWatch);
    const done = performance.now();
    this.paintWatch = requestAnimationFrame(() => {
      const late = performance.now() - done - FRAME_MS;
      // A page in the background gets no frames at all.
      if (late <= 0 || late > 1000) return;
      this.lastRenderMs += late;
      this.slowScene ||= this.lastRenderMs > SLOW_SCENE_MS;
    });
  }

  /** Keeps what the art canvas shows; answers false when that isn't the document as it is. */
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
    // The canvas shows a moved picture now, which is no source for the next one.
    this.shownMatrix = null;
  }

  private endFastMode(): void {
    window.clearTimeout(this.settleTimer);
    this.settleTimer = 0;
    this.fastMode = false;
  }
}

/** Draws everything that the canvas shows, with what surrounds an isolated object dimmed. */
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
