/** Two control points and the end point of a curve that starts at the end of the previous one. */
export type CubicPiece = [c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number];

/** Converts an elliptical arc of SVG path data to curves. `degrees` is the rotation of the ellipse. */
export function arcToCubics(
  x1: number,
  y1: number,
  rx: number,
  ry: number,
  degrees: number,
  large: boolean,
  sweep: boolean,
  x2: number,
  y2: number,
): CubicPiece[] {
  if (x1 === x2 && y1 === y2) return [];
  if (!rx || !ry) return [[x1, y1, x2, y2, x2, y2]];
  const angle = (degrees * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];

  // Half the vector between the ends, in the space where the ellipse is a unit circle.
  const [dx, dy] = [(x1 - x2) / 2, (y1 - y2) / 2];
  let [a, b] = [Math.abs(rx), Math.abs(ry)];
  let u = (cos * dx + sin * dy) / a;
  let v = (cos * dy - sin * dx) / b;
  const reach = Math.hypot(u, v);
  if (reach > 1) {
    // Radii that are too small for the distance are scaled up, as SVG requires.
    a *= reach;
    b *= reach;
    u /= reach;
    v /= reach;
  }
  const d2 = u * u + v * v;
  const side = (large === sweep ? -1 : 1) * Math.sqrt(Math.max(0, 1 / d2 - 1));
  const [cu, cv] = [side * v, -side * u];
  const start = Math.atan2(v - cv, u - cu);
  let turn = Math.atan2(-v - cv, -u - cu) - start;
  if (sweep && turn < 0) turn += 2 * Math.PI;
  if (!sweep && turn > 0) turn -= 2 * Math.PI;

  const toUser = (pu: number, pv: number): [number, number] => [
    cos * a * (pu + cu) - sin * b * (pv + cv) + (x1 + x2) / 2,
    sin * a * (pu + cu) + cos * b * (pv + cv) + (y1 + y2) / 2,
  ];
  const count = Math.max(1, Math.ceil(Math.abs(turn) / (Math.PI / 2) - 1e-9));
  const step = turn / count;
  const handle = (4 / 3) * Math.tan(step / 4);
  return Array.from({ length: count }, (_, i) => {
    const [t0, t1] = [start + i * step, start + (i + 1) * step];
    const [c0, s0, c1, s1] = [Math.cos(t0), Math.sin(t0), Math.cos(t1), Math.sin(t1)];
    const end = i === count - 1 ? ([x2, y2] as const) : toUser(c1, s1);
    return [
      ...toUser(c0 - handle * s0, s0 + handle * c0),
      ...toUser(c1 + handle * s1, s1 - handle * c1),
      ...end,
    ];
  });
}
