import { pointInRect, pointsBounds } from '../../core/bounds/rects';
import type { ImageNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyMatrix, invertMatrix } from '../../core/geometry/matrix';
import type { Point, Rect } from '../../core/geometry/types';
import { ARROW_DIRECTIONS } from '../../editing/gestures/arrow-directions';
import { reachOf } from '../../editing/gestures/gesture';
import { Tool } from '../../editing/gestures/tool';
import { cropBar } from './crop-bar';
import { CROP_HANDLES, type CropHandle, clampCropRect, cropHandlePoint, resizeCropRect } from './crop-box';
import { CROP_FAILED, cropImage } from './crop-image';
import { croppableImage } from './crop-session';
import { drawCropBox } from './draw-crop-box';

const CROP_HANDLE_CURSORS: Readonly<Record<CropHandle, string>> = {
  nw: 'nwse-resize',
  se: 'nwse-resize',
  n: 'ns-resize',
  s: 'ns-resize',
  ne: 'nesw-resize',
  sw: 'nesw-resize',
  e: 'ew-resize',
  w: 'ew-resize',
};
const HANDLE_REACH = 7;

interface BoxDrag {
  /** Null moves the whole box. */
  handle: CropHandle | null;
  from: Point;
  start: Rect;
  hasMoved: boolean;
}

/** Draws a crop box on the selected image. Applying it removes everything outside. */
export class CropImageTool extends Tool {
  private drag: BoxDrag | null = null;
  private endings: (() => void)[] = [];

  override activate(): void {
    const { app, editor } = this;
    const image = croppableImage(editor);
    if (image && image === this.image()) {
      // Another tool was only active for a moment, as during a keyboard shortcut, so the crop box is kept.
      this.setCursor('default');
      this.status();
      return;
    }
    this.end();
    if (!editor || !image) {
      // Deferred, since the tool is still being activated.
      queueMicrotask(() => app.tool === this && this.cancelCrop());
      return;
    }
    const { doc } = editor;
    app.cropSession = {
      doc,
      imageId: image.id,
      rect: initialCropRect(editor, image),
      ppi: null,
      busy: false,
    };
    const bar = cropBar(app, { cancel: () => this.cancelCrop(), apply: () => this.applyCrop() });
    this.endings = [
      () => bar.remove(),
      app.on('active-editor', now => now !== editor && this.cancelCrop()),
      doc.on('change', () => this.followImage()),
    ];
    super.activate();
    this.changed();
  }

  override deactivate(): void {
    this.end();
    this.changed();
  }

  /** Nothing may cover the canvas while cropping. */
  override isDrawing(): boolean {
    return !!this.app.cropSession;
  }

  /** Returns the image that is being cropped; null if it no longer exists. */
  image(): ImageNode | null {
    const { cropSession } = this.app;
    const node = cropSession?.doc.get(cropSession.imageId);
    return node?.type === 'image' ? node : null;
  }

  setRect(rect: Rect): void {
    const image = this.image();
    if (!image || !this.app.cropSession) return;
    const least = 0.002 * Math.min(image.width, image.height) || 0.01;
    this.app.cropSession.rect = clampCropRect(rect, image, least);
    this.changed();
  }

  cancelCrop(): void {
    this.app.setTool(this.app.lastSelectionTool);
  }

  async applyCrop(): Promise<void> {
    const { app, editor } = this;
    const session = app.cropSession;
    if (!session || session.busy) return;
    session.busy = true;
    const { doc, imageId, rect, ppi } = session;
    try {
      await cropImage(doc, imageId, rect, { ppi });
      if (app.cropSession === session) this.cancelCrop();
      if (doc.has(imageId)) editor?.select([imageId]);
    } catch (error) {
      app.notify((error as Error).message || CROP_FAILED, { error: true });
    } finally {
      session.busy = false;
    }
  }

  override onHover(event: ToolEvent): void {
    const handle = this.handleAt(event);
    this.setCursor(handle ? CROP_HANDLE_CURSORS[handle] : this.isInside(event) ? 'move' : 'default');
  }

  override onPointerDown(event: ToolEvent): void {
    const { cropSession } = this.app;
    if (!cropSession || cropSession.busy) return;
    const handle = this.handleAt(event);
    if (handle || this.isInside(event))
      this.drag = { handle, from: this.toImageLocal(event), start: cropSession.rect, hasMoved: false };
  }

  override onPointerMove(event: ToolEvent): void {
    const { drag } = this;
    const image = this.image();
    if (!drag || !image) return;
    drag.hasMoved = true;
    const { x, y } = this.toImageLocal(event);
    const { handle, start, from } = drag;
    if (!handle) {
      this.setRect({ ...start, x: start.x + x - from.x, y: start.y + y - from.y });
      return;
    }
    const at = { x: Math.min(image.width, Math.max(0, x)), y: Math.min(image.height, Math.max(0, y)) };
    this.setRect(resizeCropRect(start, handle, at, { keepRatio: event.shift, fromCenter: event.alt }));
  }

  override onPointerUp(): void {
    this.drag = null;
    this.overlay();
  }

  override onDoubleClick(): void {
    void this.applyCrop();
  }

  override cancel(): void {
    if (this.drag) this.setRect(this.drag.start);
    this.drag = null;
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    const image = this.image();
    const { cropSession } = this.app;
    if (!image || !cropSession) return false;
    const arrow = !event.metaKey && !event.ctrlKey && ARROW_DIRECTIONS[event.key];
    if (event.key === 'Escape') this.cancelCrop();
    else if (this.isEnterOnCanvas(event)) void this.applyCrop();
    else if (arrow) {
      const step = (Math.max(image.width, image.height) / 100) * (event.shiftKey ? 10 : 1);
      const { rect } = cropSession;
      if (!cropSession.busy)
        this.setRect({ ...rect, x: rect.x + arrow[0] * step, y: rect.y + arrow[1] * step });
    } else return false;
    return true;
  }

  override drawOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
    const image = this.image();
    const { cropSession } = this.app;
    if (!image || !cropSession || cropSession.doc !== editor.doc) return;
    const toScreen = (x: number, y: number) => {
      const at = applyMatrix(image.transform, x, y);
      return editor.view.toScreen(at.x, at.y);
    };
    drawCropBox(context, image, cropSession.rect, toScreen, !!this.drag?.hasMoved);
  }

  private handleAt(event: ToolEvent): CropHandle | null {
    const { editor, app } = this;
    const image = this.image();
    if (!editor || !image || !app.cropSession) return null;
    const { rect } = app.cropSession;
    const reach = reachOf(event, HANDLE_REACH);
    const isNear = (handle: CropHandle) => {
      const { x, y } = cropHandlePoint(rect, handle);
      const at = applyMatrix(image.transform, x, y);
      const { x: sx, y: sy } = editor.view.toScreen(at.x, at.y);
      return Math.abs(event.sx - sx) <= reach && Math.abs(event.sy - sy) <= reach;
    };
    return CROP_HANDLES.find(isNear) ?? null;
  }

  private isInside(event: ToolEvent): boolean {
    const rect = this.app.cropSession?.rect;
    return !!rect && pointInRect(this.toImageLocal(event), rect);
  }

  private toImageLocal({ x, y }: Point): Point {
    const image = this.image();
    return image ? applyMatrix(invertMatrix(image.transform), x, y) : { x, y };
  }

  /** Updates the crop box after an undo, which may resize or remove the image. */
  private followImage(): void {
    const { cropSession } = this.app;
    if (cropSession?.busy) return;
    if (this.image()) this.setRect(cropSession!.rect);
    else queueMicrotask(() => this.app.cropSession === cropSession && this.cancelCrop());
  }

  private end(): void {
    for (const end of this.endings.splice(0)) end();
    this.app.cropSession = null;
    this.drag = null;
  }

  private changed(): void {
    this.app.emit('crop', undefined);
    this.overlay();
  }
}

/** Returns the initial crop box: the whole image, or its part on the artboard if it extends beyond that. */
function initialCropRect(editor: Editor, { width, height, transform }: ImageNode): Rect {
  const whole = { x: 0, y: 0, w: width, h: height };
  const board = editor.artboard();
  if (!board) return whole;
  const toLocal = invertMatrix(transform);
  const corners = [board.x, board.x + board.w].flatMap(x =>
    [board.y, board.y + board.h].map(y => applyMatrix(toLocal, x, y)),
  );
  const bounds = pointsBounds(corners);
  const [x, y] = [Math.max(0, bounds.x), Math.max(0, bounds.y)];
  const w = Math.min(width, bounds.x + bounds.w) - x;
  const h = Math.min(height, bounds.y + bounds.h) - y;
  return w > 1 && h > 1 ? { x, y, w, h } : whole;
}
