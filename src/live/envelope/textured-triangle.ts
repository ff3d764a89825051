import type { RasterImage } from '../../base/raster-image';
import type { Texture } from './image-texture';

/** A corner: its place in the target and the place in the texture that belongs there, both in pixels. */
export type TexturedCorner = readonly [x: number, y: number, u: number, v: number];

/**
 * Fills a triangle with a part of a picture. Triangles with a common edge share no pixel and leave none out, so that
 * transparent pictures show no seams. Places beyond the picture have the colour of its border.
 */
export function fillTexturedTriangle(
  { width, height, data }: RasterImage,
  texture: Texture,
  smooth: boolean,
  a: TexturedCorner,
  b: TexturedCorner,
  c: TexturedCorner,
): void {
  const [abx, aby, abu, abv] = [b[0] - a[0], b[1] - a[1], b[2] - a[2], b[3] - a[3]];
  const [acx, acy, acu, acv] = [c[0] - a[0], c[1] - a[1], c[2] - a[2], c[3] - a[3]];
  const area = abx * acy - acx * aby;
  if (!(Math.abs(area) > 1e-12)) return;
  // By how much the place in the texture changes from one column, and one row, to the next.
  const [ux, vx] = [(abu * acy - acu * aby) / area, (abv * acy - acv * aby) / area];
  const [uy, vy] = [(acu * abx - abu * acx) / area, (acv * abx - abv * acx) / area];
  const top = Math.max(0, Math.ceil(Math.min(a[1], b[1], c[1]) - 0.5));
  const bottom = Math.min(height, Math.ceil(Math.max(a[1], b[1], c[1]) - 0.5));
  const [lastU, lastV] = [texture.width - 1, texture.height - 1];
  const { data: texels } = texture;
  const line = 4 * texture.width;
  // A pixel is looked up by its centre, and lies between the centres of four pixels of the picture.
  const shift = smooth ? 0.5 : 0;

  for (let row = top; row < bottom; row++) {
    const y = row + 0.5;
    let from = Number.POSITIVE_INFINITY;
    let to = Number.NEGATIVE_INFINITY;
    for (const x of [crossing(a, b, y), crossing(b, c, y), crossing(c, a, y)]) {
      if (x < from) from = x;
      if (x > to) to = x;
    }
    const start = Math.max(0, Math.ceil(from - 0.5));
    const end = Math.min(width, Math.ceil(to - 0.5));
    let u = a[2] + (start + 0.5 - a[0]) * ux + (y - a[1]) * uy - shift;
    let v = a[3] + (start + 0.5 - a[0]) * vx + (y - a[1]) * vy - shift;
    let at = 4 * (row * width + start);
    for (let column = start; column < end; column++, u += ux, v += vx, at += 4) {
      const inU = u > 0 ? (u < lastU ? u : lastU) : 0;
      const inV = v > 0 ? (v < lastV ? v : lastV) : 0;
      const left = inU | 0;
      const above = inV | 0;
      const k = above * line + 4 * left;
      const right = smooth && left < lastU ? 4 : 0;
      const below = smooth && above < lastV ? line : 0;
      const s = inU - left;
      const t = inV - above;
      const [w1, w2, w3, w4] = [(1 - s) * (1 - t), s * (1 - t), (1 - s) * t, s * t];
      const mix = (channel: number) =>
        texels[k + channel] * w1 +
        texels[k + right + channel] * w2 +
        texels[k + below + channel] * w3 +
        texels[k + below + right + channel] * w4;
      const alpha = mix(3);
      const factor = alpha > 0 ? 255 / alpha : 0;
      data[at] = mix(0) * factor;
      data[at + 1] = mix(1) * factor;
      data[at + 2] = mix(2) * factor;
      data[at + 3] = alpha;
    }
  }
}

/** Where an edge crosses a line of pixels; NaN where it doesn't. From both ends the answer is the very same. */
function crossing(p: TexturedCorner, q: TexturedCorner, y: number): number {
  const [upper, lower] = p[1] < q[1] ? [p, q] : [q, p];
  if (!(upper[1] <= y && y < lower[1])) return Number.NaN;
  return upper[0] + ((y - upper[1]) * (lower[0] - upper[0])) / (lower[1] - upper[1]);
}
