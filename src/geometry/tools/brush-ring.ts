import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';

/** Shows the position and size of a brush on the canvas, instead of a cursor. */
export class BrushRing {
  /** In document coordinates. Null while the pointer is elsewhere. */
  private center: Point | null = null;

  moveTo({ x, y }: Point): void {
    this.center = { x, y };
  }

  hide(): void {
    this.center = null;
  }

  /** Hides the ring after a touch has ended. */
  release({ pointerType }: ToolEvent): void {
    if (pointerType === 'touch') this.hide();
  }

  /** Draws the ring. Sizes are in points, the angle is in degrees counterclockwise. */
  draw(
    context: CanvasRenderingContext2D,
    { view }: Editor,
    { w, h = w, angle = 0, least, cross = false }: RingShape,
  ): void {
    if (!this.center) return;
    const { x, y } = view.toScreen(this.center.x, this.center.y);
    const [a, b] = [w, h].map(size => Math.max(least, (size * view.zoom) / 2));
    const turn = ((view.rotation - angle) * Math.PI) / 180;
    context.save();
    context.lineWidth = 1;
    // A white ring around a black one is visible on any artwork.
    for (const [color, more] of [
      ['#ffffff', 1],
      ['#000000', 0],
    ] as const) {
      context.strokeStyle = color;
      context.beginPath();
      context.ellipse(x, y, a + more, b + more, turn, 0, 2 * Math.PI);
      context.stroke();
    }
    if (cross) {
      context.beginPath();
      context.moveTo(x - 3, y);
      context.lineTo(x + 3, y);
      context.moveTo(x, y - 3);
      context.lineTo(x, y + 3);
      context.stroke();
    }
    context.restore();
  }
}

interface RingShape {
  w: number;
  h?: number;
  angle?: number;
  /** The minimum radius in screen pixels. */
  least: number;
  /** Marks the center. */
  cross?: boolean;
}
