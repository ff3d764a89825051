/** A point in a drawing; y points up. */
export type DxfPoint = readonly [x: number, y: number];

/** A line to `p`, or a cubic curve with two control points. */
export interface DxfPiece {
  c1?: DxfPoint;
  c2?: DxfPoint;
  p: DxfPoint;
}

/** An outline in drawing units. The first item is its start. */
export class DxfPathBuilder {
  readonly items: DxfPiece[];
  closed = false;

  constructor(x: number, y: number) {
    this.items = [{ p: [x, y] }];
  }

  line(x: number, y: number): this {
    this.items.push({ p: [x, y] });
    return this;
  }

  curve(c1: DxfPoint, c2: DxfPoint, p: DxfPoint): this {
    this.items.push({ c1, c2, p });
    return this;
  }

  add(pieces: readonly DxfPiece[]): this {
    for (const piece of pieces) this.items.push(piece);
    return this;
  }

  close(closed = true): this {
    this.closed = closed;
    return this;
  }
}

const FULL_TURN = 2 * Math.PI;

/**
 * Returns an elliptical arc between two parameters in radians as cubic curves. It runs clockwise if the end
 * is less than the start. A negative radius mirrors the ellipse.
 */
export function ellipticalArcCubics(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  rotation: number,
  start: number,
  end: number,
): { start: DxfPoint; segments: DxfPiece[] } {
  const [cos, sin] = [Math.cos(rotation), Math.sin(rotation)];
  const place = (u: number, v: number): DxfPoint => [
    cx + rx * u * cos - ry * v * sin,
    cy + rx * u * sin + ry * v * cos,
  ];
  const at = (t: number) => place(Math.cos(t), Math.sin(t));
  const isFullTurn = Math.abs(Math.abs(end - start) - FULL_TURN) < 1e-9;
  // With 90° segments, an arc with a radius of one meter would be off by a quarter of a millimeter. Whole
  // ellipses still have four anchors, like drawn ones.
  const largest = isFullTurn ? Math.PI / 2 : Math.PI / 4;
  const count = Math.max(1, Math.ceil(Math.abs(end - start) / largest - 1e-9));
  const step = (end - start) / count;
  const reach = (4 / 3) * Math.tan(step / 4);
  const first = at(start);
  const segments = Array.from({ length: count }, (_, i): DxfPiece => {
    const [a, b] = [start + i * step, start + (i + 1) * step];
    const [cosA, sinA, cosB, sinB] = [Math.cos(a), Math.sin(a), Math.cos(b), Math.sin(b)];
    return {
      c1: place(cosA - reach * sinA, sinA + reach * cosA),
      c2: place(cosB + reach * sinB, sinB - reach * cosB),
      p: isFullTurn && i === count - 1 ? first : place(cosB, sinB),
    };
  });
  return { start: first, segments };
}

/**
 * Adds full turns to an end angle until it is greater than the start. Files may round the end of a full turn to a
 * few digits.
 */
export function raisedEnd(start: number, end: number): number {
  if (!Number.isFinite(start) || !Number.isFinite(end)) return start + FULL_TURN;
  const turns = (end - start) / FULL_TURN;
  if (turns > 0.5 && Math.abs(turns - Math.round(turns)) < 1e-5) return start + FULL_TURN;
  const sweep = (end - start) % FULL_TURN;
  return start + (sweep > 1e-12 ? sweep : sweep + FULL_TURN);
}

/**
 * A vertex of a polyline. The bulge describes the arc to the next vertex: it is the tangent of a quarter of
 * its angle, positive for arcs that turn left.
 */
export interface BulgeVertex {
  x: number;
  y: number;
  bulge: number;
}

/** Returns the segments between two points, which may be connected by an arc. */
function bulgeArc([x0, y0]: DxfPoint, [x1, y1]: DxfPoint, bulge: number): DxfPiece[] {
  const [dx, dy] = [x1 - x0, y1 - y0];
  const chord = Math.hypot(dx, dy);
  if (!chord || Math.abs(bulge) < 1e-9) return [{ p: [x1, y1] }];
  const sweep = 4 * Math.atan(bulge);
  // The distance from the center of the chord to that of the arc, to the left and in chord lengths.
  const away = (1 / bulge - bulge) / 4;
  const [cx, cy] = [(x0 + x1) / 2 - dy * away, (y0 + y1) / 2 + dx * away];
  const radius = Math.hypot(x0 - cx, y0 - cy);
  const start = Math.atan2(y0 - cy, x0 - cx);
  const { segments } = ellipticalArcCubics(cx, cy, radius, radius, 0, start, start + sweep);
  // The last point is set exactly, so that rounding leaves no gap.
  segments[segments.length - 1].p = [x1, y1];
  return segments;
}

/** Returns a polyline with its arcs; null if it has no vertices. */
export function bulgePolyline(vertices: readonly BulgeVertex[], closed: boolean): DxfPathBuilder | null {
  if (!vertices.length) return null;
  const [first] = vertices;
  const path = new DxfPathBuilder(first.x, first.y).close(closed);
  const last = closed ? vertices.length : vertices.length - 1;
  for (let i = 0; i < last; i++) {
    const [{ x, y, bulge }, next] = [vertices[i], vertices[(i + 1) % vertices.length]];
    path.add(bulgeArc([x, y], [next.x, next.y], bulge));
  }
  return path;
}
