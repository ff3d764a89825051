import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { drawNode } from '../../core/render/draw-node';

/** How much longer than it took to draw the stroke it is left as it is, so that the hand never waits for it. */
const REST = 4;
/** A frame can spare so many milliseconds each time. */
const SPARE = 4;

/**
 * A stroke that its brush paints while it is still being drawn. What was drawn since the last picture of it is a line
 * of the given width.
 */
export class StrokeUnderWay {
  private node: PathNode | null = null;
  private count = 0;
  private next = 0;

  /** Paints into a context in document units. `strokeOf` answers the path that the points would become. */
  paint(
    context: CanvasRenderingContext2D,
    { doc, view }: Editor,
    points: readonly Point[],
    strokeOf: () => PathNode,
    width: number,
  ): void {
    const start = performance.now();
    const isNew = this.count < points.length && start >= this.next;
    if (isNew) {
      this.node = strokeOf();
      this.count = points.length;
    }
    drawNode(context, doc, this.node, { scale: view.zoom * devicePixelRatio });
    const took = performance.now() - start;
    if (isNew && took > SPARE) this.next = start + (1 + REST) * took;
    if (this.count === points.length) return;
    context.lineWidth = width;
    context.beginPath();
    for (const { x, y } of points.slice(Math.max(0, this.count - 1))) context.lineTo(x, y);
    context.stroke();
  }
}
