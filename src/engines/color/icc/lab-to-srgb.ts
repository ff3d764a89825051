/** Converts D50 Lab to sRGB with channels from 0 to 255. */
export function labToSrgb(l: number, a: number, b: number): [r: number, g: number, b: number] {
  const fy = (l + 16) / 116;
  const x = 0.9642 * unfold(fy + a / 500);
  const y = unfold(fy);
  const z = 0.8249 * unfold(fy - b / 200);
  return [
    encode(3.1339 * x - 1.6169 * y - 0.4906 * z),
    encode(-0.9788 * x + 1.9161 * y + 0.0335 * z),
    encode(0.0719 * x - 0.229 * y + 1.4052 * z),
  ];
}

/**
 * Both branches give 216/24389 at t = 6/29, so they join without a jump. L = 0 gives t = 4/29 and
 * thus 0.
 */
const unfold = (t: number): number => (t > 6 / 29 ? t ** 3 : 3 * (6 / 29) ** 2 * (t - 4 / 29));

function encode(light: number): number {
  // Negative light, from colors outside sRGB, takes the linear branch, since a fractional power of
  // it would be NaN. The clamp then makes it 0.
  const value = light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;
  return Math.round(Math.min(1, Math.max(0, value)) * 255);
}
