import { sameItems } from '../../../base/equal';
import { leftOut } from '../../document/edited-in-place';
import type { Editor } from '../../editor/editor';
import { IDENTITY_MATRIX, invertMatrix, multiplyMatrix } from '../../geometry/matrix';
import type { Matrix } from '../../geometry/types';
import { onPathEffectCachesCleared } from '../../live/path-effects';
import { canvasRenderHooks, type ThemeColors } from '../canvas-hooks';
import { imageLoadHook } from '../decoded-images';
import { pictureHook } from '../node-pictures';
import { ScratchBitmaps } from '../scratch-bitmaps';
import { forgetArtboardLabels } from './canvas-marks';
import { drawInteraction, type Interaction, interactionBasis, takeSurroundings } from './interaction';
import { paintOverlay } from './overlay';
import {
  changedParts,
  drawPatches,
  forgetPatches,
  type PatchedScene,
  patchable,
  shareOf,
} from './patched-scene';
import { drawPixelPreview, showsPixels } from './pixel-preview';
import { onPixelRatioChange } from './pixel-ratio';
import { deviceMatrix, dimsIsolation, drawIsolated, drawScene, drawVeil, type Scene } from './scene';
import { readThemeColors } from './theme-colors';

/** Milliseconds without a change of the view after which slow artwork is redrawn sharply. */
export const RENDER_SETTLE_MS = 140;
/** If a frame of a drag or an open transaction takes longer to draw, it is drawn from pictures. */
const SLOW_SCENE_MS = 8;
/** If a panned or zoomed view takes longer to draw, a picture moves first. */
const SLOW_VIEW_MS = 14;
const FRAME_MS = 17;
/** If a larger share of the canvas has changed, redrawing all of it is faster. */
const LARGEST_SHARE = 0.6;

/**
 * Shows the document of an editor: artwork on one canvas, handles and guides on another one above it. Both
 * are redrawn on demand, at most once per display frame.
 *
 * A frame draws only what the last finished drawing lacks: places that have changed and strips that have come
 * into sight. If that takes too long, pictures stand in while something moves: the last frame if the view
 * does, everything below and above the changed objects if these do.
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
  /** How many milliseconds drawing everything takes, including the browser's painting. */
  lastRenderMs = 0;
  slowScene = false;

  /** The host is hidden. Nothing is drawn, and the canvases have released their memory. */
  private asleep = false;
  private frame = 0;
  private settleTimer = 0;
  private paintWatch = 0;
  private viewDirty = false;
  private colorCache: ThemeColors | null = null;
  /** The view of the last frame. */
  private shownMatrix: Readonly<Matrix> = IDENTITY_MATRIX;
  /** A picture of the last frame, while it moves with the view. */
  private snapshot: { canvas: HTMLCanvasElement; matrix: Readonly<Matrix> } | null = null;
  private interaction: Interaction | null = null;
  /** Null while the canvas doesn't show the document as it is. */
  private patched: PatchedScene | null = null;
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
    this.invalidate();
    editor.viewChanged();
  }

  private sleep(): void {
    if (this.asleep) return;
    this.asleep = true;
    this.endFastMode();
    for (const canvas of [this.art, this.overlay]) canvas.width = canvas.height = 1;
    this.bitmaps.clear();
    this.redraw();
  }

  /** The canvas shows a moved picture until the view rests. */
  get fastMode(): boolean {
    return !!this.snapshot;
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
    this.invalidateArt();
    this.invalidateOverlay();
  }

  invalidateArt(): void {
    this.forgetPatches();
    this.artDirty = true;
    this.schedule();
  }

  private documentChanged(): void {
    this.artDirty = true;
    this.invalidateOverlay();
  }

  invalidateOverlay(): void {
    this.overlayDirty = true;
    this.schedule();
  }

  /** Handles a panned, zoomed or rotated view. */
  viewChanged(): void {
    this.viewDirty = true;
    this.invalidateOverlay();
  }

  /** Draws everything at once that was waiting for the next display frame. */
  renderNow(): void {
    const { artDirty, viewDirty, overlayDirty } = this;
    this.artDirty = this.viewDirty = this.overlayDirty = false;
    if (this.fastMode) {
      if (viewDirty) this.moveSnapshot();
    } else if (artDirty || viewDirty) this.renderArt(!artDirty);
    if (overlayDirty) this.renderOverlay();
  }

  /**
   * Redraws everything after a change of the look of unchanged artwork, which makes cached pictures invalid.
   */
  private redraw(): void {
    this.interaction = null;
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

  /** Draws a frame in the way that takes least. `onlyView` tells that only the view has changed. */
  private renderArt(onlyView: boolean): void {
    const start = performance.now();
    const { actx, art, editor, scene, patched, lastRenderMs } = this;
    const isKnown = patched && this.slowScene && !editor.dragPreview;
    const parts = isKnown ? changedParts(actx, scene, patched) : null;
    const share = parts ? shareOf(art, parts) : 1;
    if (onlyView && share > SLOW_VIEW_MS / lastRenderMs) {
      this.moveSnapshot();
      return;
    }
    const isFromPictures = this.renderInteraction(scene, share);
    const isPatched = !isFromPictures && !!parts && share <= LARGEST_SHARE;
    if (isPatched) drawPatches(actx, scene, patched!, parts, drawWhole);
    else if (!isFromPictures) this.renderScene(scene);
    let isFinal = true;
    for (const hook of canvasRenderHooks.postArt) {
      actx.save();
      if (hook(actx, editor, editor.view)) isFinal = false;
      actx.restore();
    }
    this.shownMatrix = [...editor.view.matrix];
    if (!isFinal) this.forgetPatches();
    const ms = performance.now() - start;
    // Some places take longer than others, for example due to shadows and glows.
    if (isPatched && ms > FRAME_MS) this.lastRenderMs += Math.max(0, ms - share * lastRenderMs);
    if (isFromPictures || isPatched) return;
    this.lastRenderMs = ms;
    this.forgetPatches();
    if (isFinal && this.showsDocument) this.patched = patchable(actx, scene);
    this.slowScene = ms > SLOW_SCENE_MS;
    // Bitmaps of the size of the canvas are only kept where they help.
    if (!this.slowScene && !editor.doc.tx) this.bitmaps.clear();
    this.watchPainting();
  }

  /**
   * Draws a frame of a drag or an open transaction between pictures of everything that it doesn't change.
   * Returns false if drawing the changed share of the canvas takes less.
   */
  private renderInteraction(scene: Scene, share: number): boolean {
    const { editor, bitmaps, slowScene, patched } = this;
    const { dragPreview, doc } = editor;
    if (!dragPreview && !(doc.tx && slowScene && !showsPixels(editor))) {
      this.interaction = null;
      return false;
    }
    if (!dragPreview && share <= SLOW_SCENE_MS / this.lastRenderMs) return false;
    const basis = interactionBasis(editor);
    const isRepeated = sameItems(this.interaction?.basis ?? null, basis);
    if (!isRepeated) this.interaction = { basis };
    // Taking the pictures only pays off if the same objects change again.
    if (!isRepeated && !dragPreview) return false;
    const interaction = this.interaction!;
    if (interaction.surroundings === undefined)
      interaction.surroundings = takeSurroundings(scene, bitmaps, share);
    const { surroundings } = interaction;
    if (!surroundings) return false;
    if (patched) patched.picture ??= bitmaps.copy('patched');
    drawInteraction(this.actx, scene, bitmaps, surroundings, slowScene);
    const { moving } = surroundings;
    if (moving && !moving.whole && moving.matrix !== dragPreview?.matrix) this.awaitRest();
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

  /** Shows the last frame where the view has moved it, until the view rests. */
  private moveSnapshot(): void {
    const { actx, art, editor, bitmaps } = this;
    this.snapshot ??= { canvas: bitmaps.copy('snapshot'), matrix: this.shownMatrix };
    this.awaitRest();
    const { canvas, matrix } = this.snapshot;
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
  }

  /** Draws everything sharply once nothing has moved for a moment. */
  private awaitRest(): void {
    window.clearTimeout(this.settleTimer);
    this.settleTimer = window.setTimeout(() => {
      const surroundings = this.interaction?.surroundings;
      if (this.fastMode) {
        this.endFastMode();
        this.invalidate();
      } else if (surroundings) {
        // More of the dragged artwork may be visible by now.
        surroundings.moving = null;
        this.documentChanged();
      }
    }, RENDER_SETTLE_MS);
  }

  private endFastMode(): void {
    window.clearTimeout(this.settleTimer);
    this.settleTimer = 0;
    this.snapshot = null;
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
