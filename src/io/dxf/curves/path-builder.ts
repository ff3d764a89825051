/** A place in a drawing, whose y points up. */
export type DxfPoint = readonly [x: number, y: number];

/** A straight piece to `p`, or a cubic one with two control points. */
export interface DxfPiece {
  c1?: DxfPoint;
  c2?: DxfPoint;
  p: DxfPoint;
}

/** An outline in drawing units. The first item is where it begins. */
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
 * The arc of an ellipse between two parameters in radians, in cubic pieces. It runs clockwise where the end is lower. A
 * radius below 0 mirrors the ellipse.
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
  // Quarters would swell by a quarter of a millimetre in a metre. Whole ellipses have the four anchors of drawn ones.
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

/** Raises an end by full turns until it lies above the start. */
export function raisedEnd(start: number, end: number): number {
  if (!Number.isFinite(start) || !Number.isFinite(end)) return start + FULL_TURN;
  const sweep = (end - start) % FULL_TURN;
  return start + (sweep > 1e-12 ? sweep : sweep + FULL_TURN);
}

/** A corner of a polyline. The bulge is the tangent of a quarter of the arc to the next one, above 0 to the left. */
export interface BulgeVertex {
  x: number;
  y: number;
  bulge: number;
}

/** The pieces from one point to another, straight or along an arc. */
function bulgeArc([x0, y0]: DxfPoint, [x1, y1]: DxfPoint, bulge: number): DxfPiece[] {
  const [dx, dy] = [x1 - x0, y1 - y0];
  const chord = Math.hypot(dx, dy);
  if (!chord || Math.abs(bulge) < 1e-9) return [{ p: [x1, y1] }];
  const sweep = 4 * Math.atan(bulge);
  // How far the centre lies to the left of the chord's middle, in chords.
  const away = (1 / bulge - bulge) / 4;
  const [cx, cy] = [(x0 + x1) / 2 - dy * away, (y0 + y1) / 2 + dx * away];
  const radius = Math.hypot(x0 - cx, y0 - cy);
  const start = Math.atan2(y0 - cy, x0 - cx);
  const { segments } = ellipticalArcCubics(cx, cy, radius, radius, 0, start, start + sweep);
  // The last point is the given one, so that rounding leaves no gap.
  segments[segments.length - 1].p = [x1, y1];
  return segments;
}

/** A polyline with its arcs; nothing without vertices. */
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
