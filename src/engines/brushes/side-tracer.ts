import type { Point } from '../../core/geometry/types';
import type { SidePoint, SideSign } from './offset-loops';
import { OFFSET_CORNER_COSINE, pointBetween, type Spine, type SpinePoint } from './spine';
import type { OutlinePoint, StrokeOutlineOptions } from './stroke-outline';

/** The initial angle between points of round corners and caps, before they are refined. */
const ROUND_STEP = Math.PI / 18;
const MOST_REFINEMENTS = 6;

/** Computes the edges of a stroke on both sides of its path, and its caps. */
export class SideTracer {
  private readonly spine: Spine;
  private readonly options: StrokeOutlineOptions;
  private readonly flatness: number;

  constructor(spine: Spine, options: StrokeOutlineOptions) {
    this.spine = spine;
    this.options = options;
    this.flatness = Math.min(0.02, (options.maxWidth ?? 1) / 200);
  }

  /** Returns the edge on one side of the path, including corners. */
  trace(runs: readonly SpinePoint[][], sign: SideSign): SidePoint[] {
    const points: SidePoint[] = [];
    const stretches = runs.map(run => this.withStops(run));
    stretches.forEach((run, i) => {
      const before = stretches[i - 1]?.at(-1);
      if (before && before.tx * run[0].tx + before.ty * run[0].ty < OFFSET_CORNER_COSINE)
        this.join(points, before, run[0], sign);
      const first = points.length;
      this.follow(points, run, sign);
      if (points[first - 1]?.corner) points[first].corner = true;
    });
    return points;
  }

  /** Returns the points of a cap. `way` is 1 at the end of the path and -1 at its start. */
  capPoints(at: SpinePoint, way: 1 | -1): OutlinePoint[] {
    const { cap = 'butt' } = this.options;
    if (cap === 'butt') return [];
    const { x, y, s, tx, ty } = at;
    const sides: readonly [SideSign, SideSign] = way > 0 ? [1, -1] : [-1, 1];
    const [ox, oy] = [tx * way, ty * way];
    const [nx, ny] = [ty * sides[0], -tx * sides[0]];
    if (cap === 'square')
      return sides.map((side, i) => {
        const edge = this.offset(side, s, i ? -nx : nx, i ? -ny : ny);
        const reach = Math.hypot(edge.x, edge.y);
        return { x: x + edge.x + ox * reach, y: y + edge.y + oy * reach, s, corner: true };
      });
    // Interpolates between the widths of both sides.
    const edgeAt = (angle: number): OutlinePoint => {
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
      const [dx, dy] = [nx * cos + ox * sin, ny * cos + oy * sin];
      const a = this.offset(sides[0], s, dx, dy);
      const b = this.offset(sides[1], s, dx, dy);
      const u = angle / Math.PI;
      return { x: x + a.x + (b.x - a.x) * u, y: y + a.y + (b.y - a.y) * u, s, corner: false };
    };
    return this.refined(edgeAt, 0, Math.PI);
  }

  /** Whether the stroke has a visible width on both sides. */
  isOnBothSides(place: SpinePoint): boolean {
    const least = (this.options.maxWidth ?? 1) / 50;
    return ([1, -1] as const).every(sign => this.edge(place, sign).reach > least);
  }

  private offset(sign: SideSign, place: number, nx: number, ny: number): Point {
    const { length, closed } = this.spine;
    const s = closed && place > length ? place - length : place;
    return this.options.offset(sign > 0 ? 'l' : 'r', s, nx, ny);
  }

  private edge(at: SpinePoint, sign: SideSign): SidePoint {
    const { x, y, s, tx, ty } = at;
    const [nx, ny] = [ty * sign, -tx * sign];
    const { x: dx, y: dy } = this.offset(sign, s, nx, ny);
    return { x: x + dx, y: y + dy, s, corner: false, px: x, py: y, tx, ty, reach: dx * nx + dy * ny };
  }

  /** Follows a smooth part and adds points where the edge bends more than the path. */
  private follow(points: SidePoint[], run: readonly SpinePoint[], sign: SideSign): void {
    let last = this.edge(run[0], sign);
    points.push(last);
    for (let i = 1; i < run.length; i++) {
      const next = this.edge(run[i], sign);
      if (run[i].s - run[i - 1].s <= STEP) {
        last.corner = next.corner = true;
        points.push(next);
      } else this.refine(points, run[i - 1], last, run[i], next, sign, 0);
      last = next;
    }
  }

  private refine(
    points: SidePoint[],
    a: SpinePoint,
    from: SidePoint,
    b: SpinePoint,
    to: SidePoint,
    sign: SideSign,
    depth: number,
  ): void {
    const middle = pointBetween(a, b, (a.s + b.s) / 2);
    const between = this.edge(middle, sign);
    const away = distanceToChord(between, from, to);
    if (depth < MOST_REFINEMENTS && away > this.flatness) {
      this.refine(points, a, from, middle, between, sign, depth + 1);
      this.refine(points, middle, between, b, to, sign, depth + 1);
      return;
    }
    const straight = 1e-7 * (b.s - a.s);
    if (away < straight) {
      // Marks the ends of straight parts as corners, so that no curve is fitted across them.
      const quarter = this.edge(pointBetween(a, b, a.s + (b.s - a.s) / 4), sign);
      if (distanceToChord(quarter, from, to) < straight) from.corner = to.corner = true;
    }
    points.push(to);
  }

  /** Adds points where the width can change, and two points for an abrupt change. */
  private withStops(run: readonly SpinePoint[]): readonly SpinePoint[] {
    const { stops } = this.options;
    if (!stops?.length) return run;
    const { length, closed } = this.spine;
    // The end of a closed path can be wider than its start.
    const places = closed ? [...stops, ...[0, ...stops].map(s => s + length)] : stops;
    const isStep = (i: number) => i > 0 && places[i] - places[i - 1] < STEP;
    const startsAtStep = places.some((s, i) => isStep(i) && Math.abs(s - run[0].s) < STEP);
    const result: SpinePoint[] = [startsAtStep ? { ...run[0], s: run[0].s + STEP } : run[0]];
    let next = 0;
    for (let i = 1; i < run.length; i++) {
      const [from, to] = [run[i - 1], run[i]];
      while (places[next] <= from.s + STEP) next++;
      for (; places[next] < to.s - STEP; next++) {
        const step = isStep(next);
        // Points too close to each other would make the edge uneven.
        const near = Math.min(places[next] - from.s, to.s - places[next]) < length / 1e4;
        if (step || !near || isStep(next + 1))
          result.push(pointBetween(from, to, places[next] + (step ? STEP : 0)));
      }
      result.push(run[i]);
    }
    return result;
  }

  private join(points: SidePoint[], before: SpinePoint, after: SpinePoint, sign: SideSign): void {
    const turn = before.tx * after.ty - before.ty * after.tx;
    const { x, y, s, tx, ty } = before;
    if (turn * sign < 0) {
      // The inner edges of both parts usually cross. If they are too short for that, the corner itself is
      // used.
      points.at(-1)!.corner = true;
      points.push({ x, y, s, corner: true, px: x, py: y, tx, ty, reach: 0, pivot: true });
      return;
    }
    const { join = 'round', miterLimit = 4 } = this.options;
    const from = points.at(-1)!;
    const to = this.edge(after, sign);
    if (join === 'round') {
      const start = Math.atan2(-tx * sign, ty * sign);
      const angle = Math.atan2(turn, tx * after.tx + ty * after.ty);
      const edgeAt = (turned: number): SidePoint => {
        const [nx, ny] = [Math.cos(start + turned), Math.sin(start + turned)];
        const { x: dx, y: dy } = this.offset(sign, s, nx, ny);
        return {
          x: x + dx,
          y: y + dy,
          s,
          corner: false,
          px: x,
          py: y,
          tx: -ny * sign,
          ty: nx * sign,
          reach: dx * nx + dy * ny,
        };
      };
      points.push(...this.refined(edgeAt, 0, angle));
      return;
    }
    from.corner = true;
    const tip = join === 'miter' ? miterTip(from, before, to, after) : null;
    const reach = Math.max(1e-9, Math.hypot(from.x - x, from.y - y));
    if (tip && Math.hypot(tip.x - x, tip.y - y) <= miterLimit * reach)
      points.push({ ...from, ...tip, reach });
  }

  /** Returns the points between two angles, with a maximum deviation of `flatness` from the curve. */
  private refined<P extends Point>(edgeAt: (angle: number) => P, from: number, to: number): P[] {
    const steps = Math.ceil(Math.abs(to - from) / ROUND_STEP - 1e-9);
    const points: P[] = [];
    const refine = (a: number, start: P, b: number, end: P, depth: number) => {
      const middle = (a + b) / 2;
      const between = edgeAt(middle);
      if (depth >= MOST_REFINEMENTS || distanceToChord(between, start, end) <= this.flatness) return;
      refine(a, start, middle, between, depth + 1);
      points.push(between);
      refine(middle, between, b, end, depth + 1);
    };
    let start = edgeAt(from);
    for (let i = 1; i <= steps; i++) {
      const [a, b] = [from + ((to - from) * (i - 1)) / steps, from + ((to - from) * i) / steps];
      const end = edgeAt(b);
      refine(a, start, b, end, 0);
      if (i < steps) points.push(end);
      start = end;
    }
    return points;
  }
}

/** The distance between the two points of an abrupt change in width. */
const STEP = 1e-6;

/** Returns the intersection of two extended edges, or null if there is none. */
function miterTip(from: Point, before: SpinePoint, to: Point, after: SpinePoint): Point | null {
  const cross = before.tx * after.ty - before.ty * after.tx;
  if (Math.abs(cross) < 1e-12) return null;
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const ahead = (dx * after.ty - dy * after.tx) / cross;
  const back = (dx * before.ty - dy * before.tx) / cross;
  return ahead >= 0 && back <= 0 ? { x: from.x + before.tx * ahead, y: from.y + before.ty * ahead } : null;
}

function distanceToChord({ x, y }: Point, a: Point, b: Point): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const length = Math.sqrt(dx * dx + dy * dy);
  if (length < 1e-9) return Math.hypot(x - a.x, y - a.y);
  return Math.abs((x - a.x) * dy - (y - a.y) * dx) / length;
}
