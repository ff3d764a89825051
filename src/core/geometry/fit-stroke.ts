import { distance } from './cubic';
import { directionBetween, type Samples, samplesOf } from './fit-cubic';
import { type Cutting, fitCubics, joinCubics, reversed } from './fit-curves';
import type { Anchor, Point, Segment } from './types';

/** Angle in radians from which a sudden change of direction is a corner. */
const CORNER = (40 * Math.PI) / 180;
/** Share of the turn that must happen at once. In a smooth bend it is a third. */
const SUDDEN = 0.62;
/** Maximum bend of one segment. Larger bends are hard to edit, and a circle would have only two anchors. */
const MOST_BEND = (110 * Math.PI) / 180;

export interface StrokeFit {
  /** Maximum distance of the path from the line. */
  tolerance: number;
  /** Precision of the pointer's positions: one screen pixel. */
  grain: number;
  /** The line ends where it started, so return the anchors of a closed path. */
  isLoop?: boolean;
}

/**
 * Returns the anchors of a path along a line drawn by hand. Uses few anchors, keeps drawn corners and removes
 * tremor. The line must have at least two different points.
 */
export function fitStroke(
  drawn: readonly Point[],
  { tolerance, grain, isLoop = false }: StrokeFit,
): Anchor[] {
  const points = spaceOut(drawn, tolerance / 4);
  const last = points.length - 1;
  // Repeat the line at both ends of a loop, so that its ends are treated like any other point.
  const around = isLoop ? last >> 1 : 0;
  const met = isLoop ? meetEnds(points) : points;
  const samples = samplesOf([...met.slice(last - around, last), ...met, ...met.slice(1, 1 + around)]);
  unround(samples, grain / 2);
  const line = new DrawnLine(
    samples,
    Math.max(1.5 * tolerance, 4 * grain),
    Math.max(tolerance / 2, 3 * grain),
  );
  const anchors = joinCubics(line.fit(around, around + last, tolerance ** 2));
  if (!isLoop) return anchors;
  const { ix, iy } = anchors.pop()!;
  return anchors.with(0, { ...anchors[0], ix, iy });
}

/** The samples of a drawn line, with its direction before and after each of them. */
class DrawnLine {
  private readonly samples: Samples;
  /** For each sample, the nearest ones on both sides that are far enough away to determine a direction. */
  private readonly before: Int32Array;
  private readonly after: Int32Array;
  private readonly bends: Float64Array;
  /** Like `bends`, but only counts clockwise turns. */
  private readonly clockwise: Float64Array;
  private readonly blunt: number;

  /**
   * `reach` is the distance at which the direction of a point is measured. `blunt` is how much the tip of a
   * corner may be cut off.
   */
  constructor(samples: Samples, reach: number, blunt: number) {
    const { x, y } = samples;
    const count = x.length;
    const run = new Float64Array(count);
    for (let i = 1; i < count; i++) run[i] = run[i - 1] + distance(x[i - 1], y[i - 1], x[i], y[i]);
    this.samples = samples;
    this.blunt = blunt;
    this.before = new Int32Array(count);
    this.after = new Int32Array(count).fill(count - 1);
    for (let i = 1, k = 0; i < count; i++) {
      while (k + 1 < i && run[i] - run[k + 1] >= reach) k++;
      this.before[i] = k;
    }
    for (let i = count - 2, k = count - 1; i >= 0; i--) {
      while (k - 1 > i && run[k - 1] - run[i] >= reach) k--;
      this.after[i] = k;
    }
    this.bends = this.bendsBetween(0, count - 1);
    this.clockwise = new Float64Array(count);
    for (let i = 1; i < count; i++)
      this.clockwise[i] = this.clockwise[i - 1] + Math.max(0, this.bends[i] - this.bends[i - 1]);
  }

  /** Returns the curves from one sample to another, split at corners. */
  fit(first: number, last: number, tolerance: number): Segment[] {
    const corners: number[] = [];
    for (let i = first + 1; i < last; i++) if (this.isCorner(i)) corners.push(i);
    const cuts = [first, ...corners, last];
    const [from, to] = this.isCorner(first) ? [first, last] : [0, this.before.length - 1];
    return cuts.slice(1).flatMap((end, k) => {
      const start = cuts[k];
      // Samples beyond a corner would give a wrong direction.
      return this.fitBetween(start, end, k ? start : from, end < last ? end : to, tolerance);
    });
  }

  /**
   * Returns the curves between two corners. Directions are only measured from the samples between `from` and
   * `to`.
   */
  private fitBetween(first: number, last: number, from: number, to: number, tolerance: number): Segment[] {
    const directionAt = (i: number) => this.directionAt(i, from, to);
    const whole = {
      first,
      last,
      start: directionAt(first),
      end: reversed(directionAt(last)),
      looseStart: from === first,
      looseEnd: to === last,
    };
    const bends = this.bendsBetween(first, last, from, to);
    const neededCut: Cutting['neededCut'] = (start, end) => {
      const cut = middleOfBend(bends.subarray(start - first, end - first + 1));
      return cut && start + cut;
    };
    return fitCubics(this.samples, whole, tolerance, { directionAt, neededCut });
  }

  /**
   * Returns the direction of the line at a sample as a unit vector. Only uses the samples between `from` and
   * `to`.
   */
  private directionAt(i: number, from = 0, to = this.before.length - 1): Point {
    return directionBetween(this.samples, Math.max(from, this.before[i]), Math.min(to, this.after[i]));
  }

  /** Returns for each sample of a stretch how far the line has turned clockwise since the first one. */
  private bendsBetween(first: number, last: number, from?: number, to?: number): Float64Array {
    const bends = new Float64Array(last - first + 1);
    let direction = this.directionAt(first, from, to);
    for (let i = 1; i < bends.length; i++) {
      const next = this.directionAt(first + i, from, to);
      bends[i] = bends[i - 1] + turnBetween(direction, next);
      direction = next;
    }
    return bends;
  }

  /** Whether the line turns suddenly at a sample, not as part of a bend. */
  private isCorner(i: number): boolean {
    const { before, after, bends } = this;
    const turn = bends[after[i]] - bends[before[i]];
    if (Math.abs(turn) < CORNER) return false;
    // In a smooth bend, the line turns three times as much over three times the length. Opposite turns, as in
    // an S, don't count.
    const around = this.turnedAs(turn, before[before[before[i]]], after[after[after[i]]]);
    if (Math.abs(turn) < SUDDEN * around) return false;
    // If the hand was so fast that the next samples are far away, accept the tip as sharp.
    const isKnown = after[i] - before[i] > 2;
    if (isKnown && this.shortfall(i) > this.blunt) return false;
    const tip = this.pointedness(i);
    for (let k = before[i]; k <= after[i]; k++) {
      const other = this.pointedness(k);
      if (other > tip || (other === tip && k < i)) return false;
    }
    return true;
  }

  /** Returns how far the line turns between two samples in the same direction as `turn`. */
  private turnedAs(turn: number, from: number, to: number): number {
    const clockwise = this.clockwise[to] - this.clockwise[from];
    return turn > 0 ? clockwise : clockwise - (this.bends[to] - this.bends[from]);
  }

  /**
   * Returns the distance between a tip and the point where the lines on both sides would meet. It is large
   * for round tips.
   */
  private shortfall(i: number): number {
    const { x, y } = this.samples;
    const [back, ahead] = [this.before[i], this.after[i]];
    const arriving = this.directionAt(back);
    const leaving = this.directionAt(ahead);
    const [dx, dy] = [x[ahead] - x[back], y[ahead] - y[back]];
    const cross = arriving.x * leaving.y - arriving.y * leaving.x;
    // Almost parallel lines don't meet.
    if (Math.abs(cross) < 0.5) return Math.sqrt(dx * dx + dy * dy) / 2;
    const along = (dx * leaving.y - dy * leaving.x) / cross;
    return distance(x[back] + along * arriving.x, y[back] + along * arriving.y, x[i], y[i]);
  }

  /**
   * Returns the angle at a sample between the lines to its neighbors. It is largest at the tip of a corner.
   */
  private pointedness(i: number): number {
    const [back, ahead] = [this.before[i], this.after[i]];
    if (back === i || ahead === i) return 0;
    const { samples } = this;
    return Math.abs(turnBetween(directionBetween(samples, back, i), directionBetween(samples, i, ahead)));
  }
}

/**
 * Returns the sample at which half of the bend is reached, or null if the line bends little enough for one
 * segment.
 */
function middleOfBend(bends: Float64Array): number | null {
  let least = 0;
  let most = 0;
  for (const bend of bends) {
    const done = bend - bends[0];
    if (done < least) least = done;
    if (done > most) most = done;
  }
  if (most - least <= MOST_BEND || bends.length < 3) return null;
  const middle = bends[0] + (least + most) / 2;
  let nearest = 1;
  for (let i = 2; i < bends.length - 1; i++)
    if (Math.abs(bends[i] - middle) < Math.abs(bends[nearest] - middle)) nearest = i;
  return nearest;
}

/** Removes points that are too close together to matter. Keeps both ends. */
function spaceOut(points: readonly Point[], gap: number): Point[] {
  const kept = [points[0]];
  for (const point of points) {
    const last = kept[kept.length - 1];
    if (distance(last.x, last.y, point.x, point.y) > gap) kept.push(point);
  }
  const end = points[points.length - 1];
  if (kept.length > 1) kept.pop();
  // A dot that ends where it started still needs a length.
  const isDot = kept.length === 1 && end.x === kept[0].x && end.y === kept[0].y;
  kept.push(isDot ? points[1] : end);
  return kept;
}

/** Moves the last part of a loop so that it ends exactly at the start. */
function meetEnds(points: readonly Point[]): Point[] {
  const [start, end] = [points[0], points[points.length - 1]];
  const dx = start.x - end.x;
  const dy = start.y - end.y;
  const part = 8 * Math.hypot(dx, dy);
  const met = [...points];
  let left = 0;
  for (let i = points.length - 1; i > 0 && left < part; i--) {
    const { x, y } = points[i];
    const share = 1 - left / part;
    met[i] = { x: x + dx * share, y: y + dy * share };
    left += distance(x, y, points[i - 1].x, points[i - 1].y);
  }
  return met;
}

/** Smooths samples, but moves them no further than the rounding of their positions may have done. */
function unround({ x, y }: Samples, most: number): void {
  for (let round = 0; round < 2; round++) {
    let [beforeX, beforeY] = [x[0], y[0]];
    for (let i = 1; i < x.length - 1; i++) {
      const dx = (beforeX + x[i + 1] - 2 * x[i]) / 4;
      const dy = (beforeY + y[i + 1] - 2 * y[i]) / 4;
      beforeX = x[i];
      beforeY = y[i];
      if (Math.abs(dx) > most || Math.abs(dy) > most) continue;
      x[i] += dx;
      y[i] += dy;
    }
  }
}

function turnBetween(a: Point, b: Point): number {
  return Math.atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y);
}
