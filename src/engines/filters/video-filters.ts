import { clamp } from '../../base/numbers';
import { clonePlanes, type PixelPlanes } from './pixel-planes';

export interface DeinterlaceOptions {
  /** The lines to replace, counted from the top of the object. */
  eliminate: 'odd' | 'even';
  create: 'duplication' | 'interpolation';
}

/** Limits of a broadcast signal: the maximum luminance, and the range of luminance and color combined. */
const WHITE = 1;
const [LOWEST, HIGHEST] = [-0.15, 1.1];

/** Desaturates colors that are too strong for a broadcast signal. */
export function limitToNtsc(planes: PixelPlanes): PixelPlanes {
  const result = clonePlanes(planes);
  const { r, g, b, a } = result;
  for (let p = 0; p < a.length; p++) {
    if (!a[p]) continue;
    const [red, green, blue] = [r[p], g[p], b[p]];
    const light = Math.min(WHITE, 0.299 * red + 0.587 * green + 0.114 * blue);
    let i = 0.596 * red - 0.274 * green - 0.322 * blue;
    let q = 0.211 * red - 0.523 * green + 0.312 * blue;
    const color = Math.hypot(i, q);
    const most = Math.max(0, Math.min(HIGHEST - light, light - LOWEST));
    if (color > most) {
      i *= most / color;
      q *= most / color;
    }
    r[p] = clamp(light + 0.956 * i + 0.621 * q, 0, 1);
    g[p] = clamp(light - 0.272 * i - 0.647 * q, 0, 1);
    b[p] = clamp(light - 1.106 * i + 1.703 * q, 0, 1);
  }
  return result;
}

/** Replaces every other line, based on the lines above and below. `oy` is the index of the first line. */
export function deinterlace(
  planes: PixelPlanes,
  { eliminate, create }: DeinterlaceOptions,
  { oy = 0 } = {},
): PixelPlanes {
  const { w, h } = planes;
  if (h < 2) return planes;
  const result = clonePlanes(planes);
  const isReplaced = (row: number) => ((row + oy) % 2 !== 0) === (eliminate === 'odd');
  for (let row = 0; row < h; row++) {
    if (!isReplaced(row)) continue;
    const above = (row ? row - 1 : row + 1) * w;
    const other = create === 'interpolation' && row + 1 < h ? (row + 1) * w : above;
    for (const channel of ['r', 'g', 'b', 'a'] as const) {
      const [from, to] = [planes[channel], result[channel]];
      for (let x = 0; x < w; x++) to[row * w + x] = (from[above + x] + from[other + x]) / 2;
    }
  }
  return result;
}
