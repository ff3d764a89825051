/** A bitmap to draw on before it is composited. */
export interface OffscreenLayer {
  canvas: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
}
