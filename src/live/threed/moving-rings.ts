import { type Point2, pointInRings, polygonArea2D, type Ring, turnOf } from './rings';

/** Outlines that move inwards or outwards, with all edges at the same speed. */
export interface MovingRings {
  /** The largest distance without self-intersections, at most the requested one. */
  readonly reach: number;
  /** Returns the outlines at a distance. The number of points stays the same, but some may coincide. */
  at(distance: number): Ring[];
}

/** Stops just short of a collision, where the outline would cross itself. */
const SAFETY = 0.98;
const STEPS = 6;
const HALVINGS = 8;

/**
 * Offsets the outlines of a shape and its holes: inwards, or outwards for a negative distance. Edges that
 * shrink to nothing become a single point.
 */
export function moveRings(rings: readonly Ring[], wanted: number): MovingRings {
  const far = Math.abs(wanted);
  const moving = rings.map(ring => new MovingRing(ring, Math.sign(wanted), far));
  const at = (distance: number) => moving.map(ring => ring.at(Math.abs(distance)));
  let sound = 0;
  for (let step = 1; step <= STEPS; step++) {
    let broken = (far * step) / STEPS;
    if (isSimpleShape(at(broken))) {
      sound = broken;
      continue;
    }
    for (let i = 0; i < HALVINGS; i++) {
      const middle = (sound + broken) / 2;
      if (isSimpleShape(at(middle))) sound = middle;
      else broken = middle;
    }
    return { reach: Math.sign(wanted) * sound * SAFETY, at };
  }
  return { reach: wanted, at };
}

/** Limits how far sharp corners move, as a multiple of the distance. */
const LONGEST_MITER = 3;

/**
 * One moving outline. Each corner moves in a straight line until an adjacent edge has shrunk to nothing. The
 * two corners of that edge then continue as one.
 */
class MovingRing {
  private readonly count: number;
  private readonly sign: number;
  private readonly directions: Point2[];
  private readonly corners: Corner[];

  constructor(ring: Ring, sign: number, far: number) {
    this.count = ring.length;
    this.sign = sign;
    this.directions = ring.map(([x, y], i) => {
      const next = ring[(i + 1) % ring.length];
      const length = Math.hypot(next[0] - x, next[1] - y) || 1;
      return [(next[0] - x) / length, (next[1] - y) / length];
    });
    this.corners = ring.map(([x, y], i) => {
      const before = (i + ring.length - 1) % ring.length;
      return this.corner(x, y, 0, before, i, before, (i + 1) % ring.length);
    });
    for (const corner of [...this.corners]) corner.end = this.edgeEnd(corner);
    this.move(far);
  }

  at(distance: number): Ring {
    return Array.from({ length: this.count }, (_, i) => {
      let corner = this.corners[i];
      while (corner.joined && corner.joined.since <= distance) corner = corner.joined;
      return placeOf(corner, distance);
    });
  }

  private move(far: number): void {
    const alive = new Set(this.corners);
    while (alive.size > 2) {
      let first: Corner | null = null;
      for (const corner of alive) if (!first || corner.end < first.end) first = corner;
      if (!first || first.end > far) return;
      const other = this.corners[first.next];
      const [ax, ay] = placeOf(first, first.end);
      const [bx, by] = placeOf(other, first.end);
      const joined = this.corner(
        (ax + bx) / 2,
        (ay + by) / 2,
        first.end,
        first.into,
        other.out,
        first.previous,
        other.next,
      );
      const index = this.corners.push(joined) - 1;
      this.corners[first.previous].next = index;
      this.corners[other.next].previous = index;
      first.joined = joined;
      other.joined = joined;
      alive.delete(first);
      alive.delete(other);
      alive.add(joined);
      joined.end = this.edgeEnd(joined);
      const previous = this.corners[joined.previous];
      previous.end = this.edgeEnd(previous);
    }
    // The outline has collapsed.
    for (const corner of alive) {
      const [x, y] = placeOf(corner, corner.since);
      Object.assign(corner, { x, y, vx: 0, vy: 0 });
    }
  }

  private corner(
    x: number,
    y: number,
    since: number,
    into: number,
    out: number,
    previous: number,
    next: number,
  ): Corner {
    const [ax, ay] = this.directions[into];
    const [bx, by] = this.directions[out];
    const both = 1 + ax * bx + ay * by;
    const isNotch = (ax * by - ay * bx) * this.sign < 0;
    let [vx, vy] = [0, 0];
    if (both > 1e-9) {
      const length = Math.sqrt(2 / both);
      const by_ = (this.sign * (isNotch ? Math.min(1, LONGEST_MITER / length) : 1)) / both;
      [vx, vy] = [-(ay + by) * by_, (ax + bx) * by_];
    }
    return { x, y, since, vx, vy, into, out, previous, next, end: Number.POSITIVE_INFINITY, joined: null };
  }

  /** Returns the distance at which the edge after a corner has shrunk to nothing. */
  private edgeEnd(corner: Corner): number {
    const other = this.corners[corner.next];
    const [dx, dy] = this.directions[corner.out];
    const now = Math.max(corner.since, other.since);
    const [ax, ay] = placeOf(corner, now);
    const [bx, by] = placeOf(other, now);
    const length = (bx - ax) * dx + (by - ay) * dy;
    const growth = (other.vx - corner.vx) * dx + (other.vy - corner.vy) * dy;
    return growth < -1e-9 ? now + Math.max(0, length) / -growth : Number.POSITIVE_INFINITY;
  }
}

interface Corner {
  /** Start point, the distance at which the corner started, and its velocity. */
  x: number;
  y: number;
  readonly since: number;
  vx: number;
  vy: number;
  /** The edges before and after the corner, then the corners at their other ends. */
  readonly into: number;
  readonly out: number;
  previous: number;
  next: number;
  /** The distance at which the edge after the corner has shrunk to nothing. */
  end: number;
  joined: Corner | null;
}

function placeOf({ x, y, since, vx, vy }: Corner, distance: number): Point2 {
  return [x + vx * (distance - since), y + vy * (distance - since)];
}

/** Returns whether an outline and its holes don't intersect and haven't turned inside out. */
export function isSimpleShape(rings: readonly Ring[]): boolean {
  const distinct = rings.map(distinctPoints);
  if (distinct.some(ring => ring.length < 3)) return false;
  const areas = distinct.map(polygonArea2D);
  if (areas.some((area, i) => (i ? area >= 0 : area <= 0))) return false;
  if (areas.reduce((sum, area) => sum + area) <= 0) return false;
  const [outer, ...holes] = distinct;
  if (holes.some(([point]) => !pointInRings([outer], ...point))) return false;
  return !haveCrossings(distinct);
}

function distinctPoints(ring: Ring): Ring {
  return ring.filter(([x, y], i) => {
    const [bx, by] = ring.at(i - 1)!;
    return Math.abs(x - bx) > 1e-7 || Math.abs(y - by) > 1e-7;
  });
}

interface Edge {
  a: Point2;
  b: Point2;
  left: number;
  right: number;
}

function haveCrossings(rings: readonly Ring[]): boolean {
  const edges: Edge[] = rings.flatMap(ring =>
    ring.map((a, i) => {
      const b = ring[(i + 1) % ring.length];
      return { a, b, left: Math.min(a[0], b[0]), right: Math.max(a[0], b[0]) };
    }),
  );
  edges.sort((a, b) => a.left - b.left);
  for (let i = 0; i < edges.length; i++) {
    const edge = edges[i];
    for (let j = i + 1; j < edges.length && edges[j].left <= edge.right; j++)
      if (cross(edge, edges[j])) return true;
  }
  return false;
}

function cross({ a, b }: Edge, { a: c, b: d }: Edge): boolean {
  if (Math.max(a[1], b[1]) < Math.min(c[1], d[1]) || Math.max(c[1], d[1]) < Math.min(a[1], b[1]))
    return false;
  return sideOf(a, b, c) * sideOf(a, b, d) < 0 && sideOf(c, d, a) * sideOf(c, d, b) < 0;
}

/** Returns on which side of a line a point is, or 0 if it is on the line. */
function sideOf(a: Point2, b: Point2, c: Point2): number {
  const turn = turnOf(a, b, c);
  return Math.abs(turn) < 1e-9 ? 0 : Math.sign(turn);
}
