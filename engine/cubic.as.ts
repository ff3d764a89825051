/** The value at t of the cubic with these four coordinates. */
export function at(p0: f64, p1: f64, p2: f64, p3: f64, t: f64): f64 {
  const s = 1 - t;
  return s * s * (s * p0 + 3 * t * p1) + t * t * (3 * s * p2 + t * p3);
}

/** The derivative at t. */
export function slopeAt(p0: f64, p1: f64, p2: f64, p3: f64, t: f64): f64 {
  const s = 1 - t;
  return 3 * (s * s * (p1 - p0) + 2 * s * t * (p2 - p1) + t * t * (p3 - p2));
}

/** The second derivative at t. */
export function bendAt(p0: f64, p1: f64, p2: f64, p3: f64, t: f64): f64 {
  return 6 * ((1 - t) * (p2 - 2 * p1 + p0) + t * (p3 - 2 * p2 + p1));
}

/**
 * The polar form of a cubic. `blossom(a, a, b)` and similar calls return the control values of the part
 * between a and b. All are computed in the same way, so that adjacent parts have exactly equal end values.
 */
export function blossom(p0: f64, p1: f64, p2: f64, p3: f64, a: f64, b: f64, c: f64): f64 {
  const a1 = 1 - a;
  const b1 = 1 - b;
  const q0 = a1 * p0 + a * p1;
  const q1 = a1 * p1 + a * p2;
  const q2 = a1 * p2 + a * p3;
  return (1 - c) * (b1 * q0 + b * q1) + c * (b1 * q1 + b * q2);
}

/** Returns the parameter where a monotonic cubic reaches `value`, or 0 or 1 if it never does. */
export function solve(p0: f64, p1: f64, p2: f64, p3: f64, value: f64): f64 {
  const rises = p3 > p0;
  if (rises ? value <= p0 : value >= p0) return 0;
  if (rises ? value >= p3 : value <= p3) return 1;
  return approach(p0, p1, p2, p3, value, rises, 0, 1, (value - p0) / (p3 - p0));
}

/** The same for a cubic that is monotonic only between two parameters. */
export function solveBetween(p0: f64, p1: f64, p2: f64, p3: f64, value: f64, low: f64, high: f64): f64 {
  const first = at(p0, p1, p2, p3, low);
  const last = at(p0, p1, p2, p3, high);
  const rises = last > first;
  if (rises ? value <= first : value >= first) return low;
  if (rises ? value >= last : value <= last) return high;
  const start = low + ((high - low) * (value - first)) / (last - first);
  return approach(p0, p1, p2, p3, value, rises, low, high, start);
}

/** Finds the parameter with steps by the slope, and by halving where these would diverge. */
function approach(
  p0: f64,
  p1: f64,
  p2: f64,
  p3: f64,
  value: f64,
  rises: bool,
  low: f64,
  high: f64,
  start: f64,
): f64 {
  // The power form takes half as long as the Bernstein form.
  const a0 = p0 - value;
  const a1 = 3 * (p1 - p0);
  const a2 = 3 * (p2 - p1) - a1;
  const a3 = p3 - p0 - a1 - a2;
  const b2 = 2 * a2;
  const b3 = 3 * a3;
  let t = start;
  let before: f64 = 1;
  for (let step = 0; step < 80; step++) {
    const off = a0 + t * (a1 + t * (a2 + t * a3));
    if (off == 0) return t;
    if (off < 0 == rises) low = t;
    else high = t;
    let next = t - off / (a1 + t * (b2 + t * b3));
    if (!(next > low && next < high)) next = (low + high) * 0.5;
    // Each step is about the square of the previous one, so another one would change nothing. This doesn't
    // hold where the curve is steep.
    const size = abs(next - t);
    if (size < 1e-15 || (size < 1e-9 && size < before * 1e-3)) return next;
    before = size;
    t = next;
  }
  return t;
}

/** Returns the exact signed area between a cubic and the origin: its share of a closed outline's area. */
export function sweepArea(x0: f64, y0: f64, x1: f64, y1: f64, x2: f64, y2: f64, x3: f64, y3: f64): f64 {
  return (
    (x0 * (6 * y1 + 3 * y2 + y3) +
      3 * x1 * (-2 * y0 + y2 + y3) +
      3 * x2 * (-y0 - y1 + 2 * y3) -
      x3 * (y0 + 3 * y1 + 6 * y2)) *
    0.05
  );
}
