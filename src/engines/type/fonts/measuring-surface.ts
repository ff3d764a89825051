export type MeasuringSurface = OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D;

/** Creates a canvas for measuring text, or returns null where there is none, such as in Node. */
export function makeMeasuringSurface(): MeasuringSurface | null {
  if (typeof OffscreenCanvas !== 'undefined') return new OffscreenCanvas(1, 1).getContext('2d');
  return typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d');
}
