import { cubicControl } from '../../../core/geometry/cubic';
import type { GlyphCommand } from './glyph-pen';

export interface ContourPoint {
  x: number;
  y: number;
  /**
   * Whether the curve passes through the point. Other points are control points. Between two of these is a
   * point on the curve.
   */
  isOn: boolean;
}

/** Draws a closed outline of lines and quadratic curves. Converts quadratic curves to cubic ones. */
export function contourToPath(points: readonly ContourPoint[], path: GlyphCommand[]): void {
  const { length } = points;
  if (!length) return;
  const firstOn = points.findIndex(point => point.isOn);
  const start = firstOn < 0 ? middle(points[0], points[length - 1]) : points[firstOn];
  path.push(['M', start.x, start.y]);
  let at = start;
  let control: ContourPoint | null = null;
  const curveTo = (to: ContourPoint) => {
    if (control) path.push(['C', ...towards(at, control), ...towards(to, control), to.x, to.y]);
    else if (to !== start) path.push(['L', to.x, to.y]);
    at = to;
  };
  const from = firstOn < 0 ? 0 : firstOn + 1;
  for (let i = from; i < from + length - (firstOn < 0 ? 0 : 1); i++) {
    const point = points[i % length];
    if (point.isOn) {
      curveTo(point);
      control = null;
    } else {
      if (control) curveTo(middle(control, point));
      control = point;
    }
  }
  curveTo(start);
  path.push(['Z']);
}

const middle = (a: ContourPoint, b: ContourPoint): ContourPoint => ({
  x: (a.x + b.x) / 2,
  y: (a.y + b.y) / 2,
  isOn: true,
});

const towards = (end: ContourPoint, control: ContourPoint): [number, number] => [
  cubicControl(end.x, control.x),
  cubicControl(end.y, control.y),
];
