/** Pixels that are being drawn. */
export interface RasterTarget {
  width: number;
  height: number;
  /** One number per pixel, in the byte order of `ImageData`. */
  pixels: Uint32Array;
  /** 0: untouched, 1: drawn, 2: filled from a neighbor. */
  mask: Uint8Array;
}

/** Number of values per vertex: x, y, red, green, blue and alpha. Color values go from 0 to 255. */
export const VERTEX = 6;

/**
 * Fills a triangle with colors interpolated between its corners, given by their indexes in `v`. Pixels are
 * inside if their center is, with a tiny overlap, so that there are no gaps between adjacent triangles.
 */
export function fillGouraudTriangle(
  { width, height, pixels, mask }: RasterTarget,
  v: Float64Array,
  first: number,
  second: number,
  third: number,
): void {
  const x1 = v[first];
  const y1 = v[first + 1];
  let area = (v[second] - x1) * (v[third + 1] - y1) - (v[third] - x1) * (v[second + 1] - y1);
  if (!(Math.abs(area) > 1e-12)) return;
  const i2 = area < 0 ? third : second;
  const i3 = area < 0 ? second : third;
  area = Math.abs(area);
  const x2 = v[i2];
  const y2 = v[i2 + 1];
  const x3 = v[i3];
  const y3 = v[i3 + 1];

  const top = Math.max(0, Math.floor(Math.min(y1, y2, y3) - 0.5));
  const bottom = Math.min(height - 1, Math.ceil(Math.max(y1, y2, y3) - 0.5));
  const left = Math.max(0, Math.floor(Math.min(x1, x2, x3) - 0.5));
  const right = Math.min(width - 1, Math.ceil(Math.max(x1, x2, x3) - 0.5));
  if (left > right) return;

  // The weight of each corner at a pixel, and its change from one column to the next.
  const step1 = y2 - y3;
  const step2 = y3 - y1;
  const step3 = y1 - y2;
  const hair = 1e-7 * area;
  const r = v[i3 + 2];
  const g = v[i3 + 3];
  const b = v[i3 + 4];
  const a = v[i3 + 5];
  const r1 = (v[first + 2] - r) / area;
  const g1 = (v[first + 3] - g) / area;
  const b1 = (v[first + 4] - b) / area;
  const a1 = (v[first + 5] - a) / area;
  const r2 = (v[i2 + 2] - r) / area;
  const g2 = (v[i2 + 3] - g) / area;
  const b2 = (v[i2 + 4] - b) / area;
  const a2 = (v[i2 + 5] - a) / area;
  const stepR = r1 * step1 + r2 * step2;
  const stepG = g1 * step1 + g2 * step2;
  const stepB = b1 * step1 + b2 * step2;
  const stepA = a1 * step1 + a2 * step2;

  for (let row = top; row <= bottom; row++) {
    const py = row + 0.5;
    const px = left + 0.5;
    const w1 = (x3 - x2) * (py - y2) - (y3 - y2) * (px - x2);
    const w2 = (x1 - x3) * (py - y3) - (y1 - y3) * (px - x3);
    const w3 = (x2 - x1) * (py - y1) - (y2 - y1) * (px - x1);
    // The range of columns inside all three edges, relative to `left`.
    let from = 0;
    let to = right - left;
    if (step1 > 0) from = Math.max(from, (-hair - w1) / step1);
    else if (step1 < 0) to = Math.min(to, (-hair - w1) / step1);
    else if (w1 < -hair) continue;
    if (step2 > 0) from = Math.max(from, (-hair - w2) / step2);
    else if (step2 < 0) to = Math.min(to, (-hair - w2) / step2);
    else if (w2 < -hair) continue;
    if (step3 > 0) from = Math.max(from, (-hair - w3) / step3);
    else if (step3 < 0) to = Math.min(to, (-hair - w3) / step3);
    else if (w3 < -hair) continue;
    if (!(from <= to)) continue;
    from = Math.ceil(from);
    // Adding 0.5 makes the later truncation round to the nearest integer.
    let red = r + r1 * w1 + r2 * w2 + stepR * from + 0.5;
    let green = g + g1 * w1 + g2 * w2 + stepG * from + 0.5;
    let blue = b + b1 * w1 + b2 * w2 + stepB * from + 0.5;
    let alpha = a + a1 * w1 + a2 * w2 + stepA * from + 0.5;
    const start = row * width + left;
    // `| 0` tells the engine to use integers in the loop.
    const end = (start + to) | 0;
    for (let at = (start + from) | 0; at <= end; at++) {
      pixels[at] = (alpha << 24) | (blue << 16) | (green << 8) | red;
      mask[at] = 1;
      red += stepR;
      green += stepG;
      blue += stepB;
      alpha += stepA;
    }
  }
}
