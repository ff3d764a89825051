/*
 * Draws a straight line, either between the ends of a drag or from a clicked point with an entered
 * length and angle. `build` and `exact` each work out two end points in document coordinates and
 * pass them to `line`, which creates the item with the current fill option.
 */
import type { Editor } from '../../core/editor/editor';
import { constrainAngle, constrainTo45, formatDocLength } from '../../core/editor/measures';
import { cosDegrees, sinDegrees } from '../../core/geometry/matrix';
import { lineAnchors } from '../../core/geometry/shapes';
import type { Point } from '../../core/geometry/types';
import { formatAngle } from '../../editing/gestures/gesture';
import type { FormField } from '../../shell/ui/dialog-types';
import type { PathItem } from './shape-items';
import type { ShapeDrag } from './shape-tool';
import { ShapeToolWithOptions } from './shape-tool-with-options';

interface LineOptions {
  len: number;
  /** In degrees, counterclockwise on screen. */
  angle: number;
  fill: boolean;
}

export class LineSegmentTool extends ShapeToolWithOptions<LineOptions> {
  static override readonly defaults: LineOptions = { len: 100, angle: 0, fill: false };

  get optionFields(): FormField[] {
    const { len, angle, fill } = this.options;
    return [
      { key: 'len', label: 'Length', type: 'length', value: len, min: 0 },
      { key: 'angle', label: 'Angle', type: 'angle', value: angle },
      { key: 'fill', label: 'Fill Line', type: 'checkbox', value: fill },
    ];
  }

  build({ x0, y0, x, y, shift, alt }: ShapeDrag): PathItem {
    const end = shift ? constrainTo45(x0, y0, x, y, constrainAngle(this.app)) : { x, y };
    // With Alt the pressed point is the middle, so the start mirrors the end, after Shift has
    // constrained it. Pressing at (10, 10) and dragging to (30, 10) gives a line from (-10, 10).
    return this.line(alt ? { x: 2 * x0 - end.x, y: 2 * y0 - end.y } : { x: x0, y: y0 }, end);
  }

  exact(x: number, y: number, { len, angle }: LineOptions): PathItem | null {
    if (!(len > 0)) return null;
    // The sine is subtracted because y grows downward: from (0, 0), length 100 at 90° ends at (0,
    // -100).
    return this.line({ x, y }, { x: x + cosDegrees(angle) * len, y: y - sinDegrees(angle) * len });
  }

  protected override measure(editor: Editor, { x0, y0, x, y }: ShapeDrag): string {
    const [dx, dy] = [x - x0, y - y0];
    const direction = formatAngle((Math.atan2(dy, dx) * 180) / Math.PI);
    return `D: ${formatDocLength(editor, Math.hypot(dx, dy))}\n${direction}`;
  }

  private line(start: Point, end: Point): PathItem {
    const [x1, y1, x2, y2] = [start.x, start.y, end.x, end.y];
    return {
      anchors: lineAnchors(x1, y1, x2, y2),
      closed: false,
      shape: { kind: 'line', x1, y1, x2, y2 },
      style: this.fillStyle(this.options.fill),
    };
  }
}
