/** By how many degrees the line turns at each point, measured over `reach` points on both sides. */
export function turningAngles(
  xs: Float64Array,
  ys: Float64Array,
  closed: boolean,
  reach: number,
): Float64Array {
  const n = xs.length;
  /** From a point to the middle of its neighbours on one side. */
  const towards = (i: number, step: 1 | -1): [number, number] => {
    let [x, y, count] = [0, 0, 0];
    for (let s = 1; s <= reach; s++) {
      const at = i + s * step;
      if (!closed && (at < 0 || at >= n)) break;
      const wrapped = ((at % n) + n) % n;
      x += xs[wrapped];
      y += ys[wrapped];
      count++;
    }
    return count ? [x / count - xs[i], y / count - ys[i]] : [0, 0];
  };
  return Float64Array.from({ length: n }, (_, i) => {
    const [bx, by] = towards(i, -1);
    const [ax, ay] = towards(i, 1);
    const lengths = [Math.hypot(bx, by), Math.hypot(ax, ay)];
    if (Math.min(...lengths) < 1e-9) return 0;
    const cosine = -(bx * ax + by * ay) / (lengths[0] * lengths[1]);
    return (Math.acos(Math.min(1, Math.max(-1, cosine))) * 180) / Math.PI;
  });
}

/** The points where the line turns most within their neighbourhood, and by more than `angle`; forced ones in any case. */
export function findCorners(
  xs: Float64Array,
  ys: Float64Array,
  closed: boolean,
  angle: number,
  forced: ReadonlySet<number>,
  reach: number,
): number[] {
  const n = xs.length;
  if (n < 3) return [...forced].sort((a, b) => a - b);
  const near = Math.max(1, Math.min(reach, Math.floor(n / 4)));
  const angles = turningAngles(xs, ys, closed, near);
  const angleAt = (i: number) => (closed ? angles[((i % n) + n) % n] : (angles[i] ?? -1));
  const isCorner = (i: number): boolean => {
    if (forced.has(i)) return true;
    if ((!closed && (i === 0 || i === n - 1)) || angles[i] < angle) return false;
    for (let s = 1; s <= near; s++)
      if (angleAt(i - s) >= angles[i] || angleAt(i + s) > angles[i]) return false;
    return true;
  };
  return Array.from(xs.keys()).filter(isCorner);
}
