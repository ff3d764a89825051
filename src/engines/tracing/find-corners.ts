import type { Polyline } from './polyline';

/** Tolerance for rounding errors between equal angles. */
const SAME = 1e-9;
/** Half the turn is enough between straight edges, such as those of a hexagon. */
const BETWEEN_EDGES = 0.5;
/** The length of such edges, relative to the reach. In shorter ones, small circles would look straight. */
const EDGE = 8;

/** Maximum distance of the pixels of a straight edge from the line between its ends. */
const UNEVEN = 1.5;

/**
 * Returns the points where the line turns by at least `angle` degrees and more than at nearby points, or by
 * half the angle where long straight edges meet. Always includes forced corners.
 */
export function findCorners(
  line: Polyline,
  closed: boolean,
  angle: number,
  forced: ReadonlySet<number>,
  reach: number,
): number[] {
  const n = line.xs.length;
  if (n < 3) return [...forced].sort((a, b) => a - b);
  const near = Math.max(1, Math.min(reach, Math.floor(n / 4)));
  const corners = [...new Set([...forced, ...sharpestPoints(line, closed, angle, near)])];
  if (n > 2 * EDGE * near)
    for (const i of sharpestPoints(line, closed, BETWEEN_EDGES * angle, (EDGE / 2) * near)) {
      const isKnown = corners.some(
        corner => Math.abs(corner - i) <= near || n - Math.abs(corner - i) <= near,
      );
      const isEdge = (from: number) => isStraight(line, closed, from, from + (EDGE - 1) * near);
      if (!isKnown && isEdge(i + near) && isEdge(i - EDGE * near)) corners.push(i);
    }
  return corners.sort((a, b) => a - b);
}

/** Returns the points where the line turns by at least `angle` degrees and more than within `near` points. */
function sharpestPoints(line: Polyline, closed: boolean, angle: number, near: number): number[] {
  const n = line.xs.length;
  const turns = turnCosines(line, closed, near);
  const limit = Math.cos((angle * Math.PI) / 180) + SAME;
  const isSharpest = (i: number): boolean => {
    const own = turns[i];
    for (let s = 1; s <= near; s++) {
      const before = closed && i < s ? i - s + n : i - s;
      const after = closed && i + s >= n ? i + s - n : i + s;
      if (turns[before] <= own + SAME || turns[after] < own - SAME) return false;
    }
    return true;
  };
  const points: number[] = [];
  for (let i = 0; i < n; i++) if (turns[i] <= limit && isSharpest(i)) points.push(i);
  return points;
}

/** Returns whether the line is straight between two points, apart from pixel steps. */
function isStraight({ xs, ys }: Polyline, closed: boolean, from: number, to: number): boolean {
  const n = xs.length;
  if (!closed && (from < 0 || to >= n)) return false;
  const [start, end] = [(from + n) % n, (to + n) % n];
  const [dx, dy] = [xs[end] - xs[start], ys[end] - ys[start]];
  const most = UNEVEN * Math.hypot(dx, dy);
  for (let i = from; i < to; i++) {
    const at = (i + n) % n;
    if (Math.abs((xs[at] - xs[start]) * dy - (ys[at] - ys[start]) * dx) > most) return false;
  }
  return true;
}

/**
 * Returns the cosine of the turn at each point: 1 for straight lines, −1 for reversals. Measures the turn
 * between the averages of `reach` points on both sides. Closer to the ends of an open line, where a turn
 * can't be told from a pixel step, the line counts as straight.
 */
function turnCosines({ xs, ys }: Polyline, closed: boolean, reach: number): number[] {
  const n = xs.length;
  const beyond = closed ? reach : 0;
  /** Prefix sums of the points. For closed lines, they include points beyond the seam. */
  const sumsX = [0];
  const sumsY = [0];
  for (let i = -beyond, x = 0, y = 0; i < n + beyond; i++) {
    const at = i < 0 ? i + n : i >= n ? i - n : i;
    x += xs[at];
    y += ys[at];
    sumsX.push(x);
    sumsY.push(y);
  }
  const cosines = new Array<number>(n).fill(1);
  const first = reach - beyond;
  for (let i = first; i < n - first; i++) {
    const at = i + beyond;
    const px = xs[i] - (sumsX[at] - sumsX[at - reach]) / reach;
    const py = ys[i] - (sumsY[at] - sumsY[at - reach]) / reach;
    const qx = (sumsX[at + 1 + reach] - sumsX[at + 1]) / reach - xs[i];
    const qy = (sumsY[at + 1 + reach] - sumsY[at + 1]) / reach - ys[i];
    const lengths = Math.sqrt((px * px + py * py) * (qx * qx + qy * qy));
    if (lengths > 1e-9) cosines[i] = (px * qx + py * qy) / lengths;
  }
  return cosines;
}
