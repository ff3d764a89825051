import type { Matrix, Rect } from '../geometry/types';
import { contextMatrix, devicePixelRect } from './device-rect';
import { drawApart } from './draw-apart';
import type { DeviceRect } from './draw-hooks';
import { type OffscreenLayer, offscreenLayerPool } from './offscreen-layers';

/** An object that must be composited before it is drawn. `box` are its bounds in the document. */
interface SheetObject {
  box: Rect | null;
}

/** Maximum sides of a sheet, and of an object on it, in pixels. */
const SHEET = 1024;
const LARGEST = 400;

/** The position of an object on the sheet and on the canvas. */
interface Cell {
  x: number;
  y: number;
  at: DeviceRect;
}

/**
 * Composites objects on a separate bitmap before drawing them. Switching between bitmaps takes far longer
 * than painting most objects, so many are painted side by side at once.
 */
export class ObjectSheet<T extends SheetObject> {
  private readonly context: CanvasRenderingContext2D;
  private readonly painterOn: (target: CanvasRenderingContext2D) => (object: T) => void;
  private readonly cells = new Map<T, Cell>();
  private layer: OffscreenLayer | null = null;

  constructor(
    context: CanvasRenderingContext2D,
    painterOn: (target: CanvasRenderingContext2D) => (object: T) => void,
  ) {
    this.context = context;
    this.painterOn = painterOn;
  }

  /**
   * Draws an object with the current settings of the context. `upcoming` returns this object and those that
   * may follow, in order.
   */
  draw(object: T, upcoming: () => Iterable<T>): void {
    const { context, cells } = this;
    if (!cells.has(object) && this.cellSize(object)) this.fill(upcoming());
    const cell = cells.get(object);
    if (!cell) {
      drawApart(context, object.box, layer => this.painterOn(layer)(object));
      return;
    }
    cells.delete(object);
    const { x, y, w, h } = cell.at;
    const matrix = contextMatrix(context);
    context.resetTransform();
    context.drawImage(this.layer!.canvas, cell.x, cell.y, w, h, x, y, w, h);
    context.setTransform(...matrix);
  }

  /** Must be called when everything is drawn. */
  release(): void {
    offscreenLayerPool.release(this.layer);
    this.layer = null;
    this.cells.clear();
  }

  private fill(objects: Iterable<T>): void {
    this.release();
    let [x, y, row, width] = [0, 0, 0, 0];
    for (const object of objects) {
      const at = this.cellSize(object);
      if (!at) continue;
      if (x + at.w > SHEET) [x, y, row] = [0, y + row, 0];
      if (y + at.h > SHEET) break;
      this.cells.set(object, { x, y, at });
      x += at.w;
      row = Math.max(row, at.h);
      width = Math.max(width, x);
    }
    const { context } = (this.layer = offscreenLayerPool.acquire(width, y + row));
    const paint = this.painterOn(context);
    const [a, b, c, d, e, f]: Matrix = contextMatrix(this.context);
    for (const [object, cell] of this.cells) {
      context.setTransform(a, b, c, d, e - cell.at.x + cell.x, f - cell.at.y + cell.y);
      paint(object);
    }
  }

  /** Returns the pixels that an object covers, or null if it is too large for a sheet. */
  private cellSize({ box }: T): DeviceRect | null {
    const at = box && devicePixelRect(this.context, box, Number.POSITIVE_INFINITY);
    return at && at.w <= LARGEST && at.h <= LARGEST ? at : null;
  }
}
