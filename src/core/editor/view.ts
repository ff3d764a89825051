import { clamp, isFiniteNumber, roundTo, wholeTurn } from '../../base/numbers';
import { transformRectBounds } from '../bounds/rects';
import {
  applyMatrix,
  invertMatrix,
  multiplyMatrix,
  rotateMatrix,
  scaleMatrix,
  translateMatrix,
} from '../geometry/matrix';
import type { Matrix, Point, Rect } from '../geometry/types';

/** The levels of the zoom commands. The first and the last one limit every zoom. */
export const ZOOM_STEPS: readonly number[] = Object.freeze([
  0.0313, 0.0625, 0.0833, 0.125, 0.1667, 0.25, 0.3333, 0.5, 0.6667, 1, 1.5, 2, 3, 4, 6, 8, 12, 16, 24, 32, 48,
  64, 96, 128, 192, 256, 384, 512, 640,
]);

const MIN_ZOOM = ZOOM_STEPS[0];
const MAX_ZOOM = ZOOM_STEPS[ZOOM_STEPS.length - 1];

/**
 * Maximum distance from the origin in points. Beyond it, numbers are too imprecise for the steps of rulers
 * and grids.
 */
const FARTHEST = 1e9;

/** Zoom, position and rotation of a view, without the size of its canvas. */
export interface ViewSnapshot {
  /** Screen pixels per document point. */
  zoom: number;
  /** Screen position of the document's origin. */
  panX: number;
  panY: number;
  /** Degrees clockwise on screen. */
  rotation: number;
}

export interface ViewState extends ViewSnapshot {
  width: number;
  height: number;
  /** Device pixels per screen pixel. */
  dpr: number;
}

/**
 * Maps document points to screen pixels of one canvas and back. Emits no events: after a change, call
 * `viewChanged` of the editor.
 */
export class View {
  private readonly state: ViewState = {
    zoom: 1,
    panX: 0,
    panY: 0,
    rotation: 0,
    width: 1,
    height: 1,
    dpr: 1,
  };
  private toScreenMatrix: Matrix | null = null;
  private toDocMatrix: Matrix | null = null;

  get zoom(): number {
    return this.state.zoom;
  }

  get panX(): number {
    return this.state.panX;
  }

  get panY(): number {
    return this.state.panY;
  }

  get rotation(): number {
    return this.state.rotation;
  }

  get width(): number {
    return this.state.width;
  }

  get height(): number {
    return this.state.height;
  }

  get dpr(): number {
    return this.state.dpr;
  }

  /** Changes any of the values. Ignores those that aren't finite numbers, since the drawing would be lost. */
  set(values: Partial<ViewState>): void {
    for (const key of Object.keys(this.state) as (keyof ViewState)[]) {
      const value = values[key];
      if (isFiniteNumber(value)) this.state[key] = value;
    }
    const zoom = clampZoom(this.state.zoom);
    const pan = (value: number) => clamp(value, -FARTHEST * zoom, FARTHEST * zoom);
    Object.assign(this.state, { zoom, panX: pan(this.state.panX), panY: pan(this.state.panY) });
    this.toScreenMatrix = this.toDocMatrix = null;
  }

  /**
   * Maps document points to screen pixels. The origin is rounded to a whole device pixel, so that edges at
   * whole points are sharp at Actual Size. The pan itself isn't rounded, or many small steps would add up to
   * a drift.
   */
  get matrix(): Matrix {
    if (!this.toScreenMatrix) {
      const { zoom, panX, panY, rotation, dpr } = this.state;
      const upright = rotation % 90 === 0;
      const place = (pan: number) => (upright ? Math.round(pan * dpr) / dpr + 0 : pan);
      const turned = multiplyMatrix(rotateMatrix(rotation), scaleMatrix(zoom));
      this.toScreenMatrix = multiplyMatrix(translateMatrix(place(panX), place(panY)), turned);
    }
    return this.toScreenMatrix;
  }

  /** Maps screen pixels to document points. */
  get inverse(): Matrix {
    this.toDocMatrix ??= invertMatrix(this.matrix);
    return this.toDocMatrix;
  }

  toScreen(x: number, y: number): Point {
    return applyMatrix(this.matrix, x, y);
  }

  toDoc(x: number, y: number): Point {
    return applyMatrix(this.inverse, x, y);
  }

  /**
   * The document point at the center of the canvas. Computed from the unrounded pan, so that after `fit` it
   * is exactly the center of the artboard in every window.
   */
  get center(): Point {
    const { zoom, panX, panY, rotation, width, height } = this.state;
    const unturned = multiplyMatrix(scaleMatrix(1 / zoom), rotateMatrix(-rotation));
    const { x, y } = applyMatrix(unturned, width / 2 - panX, height / 2 - panY);
    return { x: roundTo(x, 9), y: roundTo(y, 9) };
  }

  /** The document length of one screen pixel. */
  get unit(): number {
    return 1 / this.state.zoom;
  }

  /**
   * Returns the unrotated document rectangle around the canvas, extended by `margin` screen pixels on every
   * side.
   */
  visibleRect(margin = 0): Rect {
    const { width, height } = this.state;
    const canvas = { x: -margin, y: -margin, w: width + 2 * margin, h: height + 2 * margin };
    return transformRectBounds(canvas, this.inverse);
  }

  /** Zooms, but keeps the document point under the given screen point in place. */
  zoomAt(zoom: number, sx: number, sy: number): void {
    const fixed = this.toDoc(sx, sy);
    this.set({ zoom });
    const moved = this.toScreen(fixed.x, fixed.y);
    this.set({ panX: this.panX + sx - moved.x, panY: this.panY + sy - moved.y });
  }

  /** Zooms around the center of the canvas. */
  zoomTo(zoom: number): void {
    const { x, y } = this.center;
    this.set({ zoom });
    this.centerOn(x, y);
  }

  /**
   * Zooms to the next level around a screen point, or around the center. Zooms in if `direction` is positive.
   */
  stepZoom(direction: number, at?: Point): void {
    // The factor skips a level that is practically the current zoom.
    const next =
      direction > 0
        ? (ZOOM_STEPS.find(step => step > this.zoom * 1.001) ?? MAX_ZOOM)
        : (ZOOM_STEPS.findLast(step => step < this.zoom / 1.001) ?? MIN_ZOOM);
    if (at) this.zoomAt(next, at.x, at.y);
    else this.zoomTo(next);
  }

  /**
   * Centers a rectangle so that all of it is visible, unrotated and with `padding` screen pixels around it.
   */
  fit(rect: Rect | null | undefined, padding = 40): void {
    if (!rect || !(rect.w > 0) || !(rect.h > 0)) return;
    const { width, height } = this.state;
    const zoom = clampZoom(
      Math.min(Math.max(1, width - 2 * padding) / rect.w, Math.max(1, height - 2 * padding) / rect.h),
    );
    this.set({
      zoom,
      rotation: 0,
      panX: width / 2 - (rect.x + rect.w / 2) * zoom,
      panY: height / 2 - (rect.y + rect.h / 2) * zoom,
    });
  }

  centerOn(x: number, y: number): void {
    const { zoom, rotation, width, height } = this.state;
    const fromOrigin = applyMatrix(rotateMatrix(rotation), x * zoom, y * zoom);
    this.set({ panX: width / 2 - fromOrigin.x, panY: height / 2 - fromOrigin.y });
  }

  /** Rotates the canvas to an angle around its center. */
  rotateView(degrees: number): void {
    const { center } = this;
    this.set({ rotation: wholeTurn(degrees) });
    this.centerOn(center.x, center.y);
  }

  snapshot(): ViewSnapshot {
    const { zoom, panX, panY, rotation } = this.state;
    return { zoom, panX, panY, rotation };
  }
}

function clampZoom(zoom: number): number {
  return clamp(zoom, MIN_ZOOM, MAX_ZOOM);
}
