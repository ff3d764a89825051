import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { drawNode } from '../../core/render/draw-node';

/**
 * The pause between two previews as a multiple of the time that the last one took. Keeps drawing responsive.
 */
const REST = 4;
/** Previews faster than this need no pause, in milliseconds. */
const SPARE = 4;

/** Previews a brush stroke while it is being drawn. The part drawn since the last preview is a plain line. */
export class StrokeUnderWay {
  private node: PathNode | null = null;
  private count = 0;
  private next = 0;

  /** Draws the preview in document coordinates. `strokeOf` returns the path for the current points. */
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
