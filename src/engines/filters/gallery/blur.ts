/*
 * Defines two blurs that need more than one fixed kernel. The radial blur repeatedly averages two
 * slightly turned or scaled copies of the picture, on colors multiplied by alpha, and divides by
 * alpha at the end. The smart blur averages similar pixels along rows and then along columns, or
 * draws the edges it finds. Both must give the same result for a band of rows as for the whole
 * picture, so centers and distances are taken from the whole one, and `reach` states how many rows
 * around a band are needed.
 */
import { clamp } from '../../../base/numbers';
import { wholePicture } from '../filter-context';
import { blurReach } from '../gaussian-blur';
import { mapChannels, mapPlane, multiplyPlanes, smoothstep } from '../mix-colors';
import { createPlanes, type PixelPlanes } from '../pixel-planes';
import { unwrittenPlane } from '../plane-memory';
import { edgesOf, outlined } from '../relief';
import { sampleZero } from '../sampling';
import { blurColor } from '../soften';
import { defineFilter, length, number, select, type WholePicture } from './gallery-filter';

/** Number of passes. Each one doubles the number of samples. */
const ROUNDS = { draft: 3, good: 4, best: 5 };
/** Distance between samples, in pixels. */
const STEPS = { low: 3, medium: 2, high: 1 };

export const BLUR = {
  radialBlur: defineFilter({
    label: 'Radial Blur',
    params: {
      amount: number('Amount', 1, 100, 10),
      method: select('Blur Method', { spin: 'Spin', zoom: 'Zoom' }, 'spin'),
      quality: select('Quality', { draft: 'Draft', good: 'Good', best: 'Best' }, 'good'),
      cx: number('Center X', 0, 100, 50, { unit: '%' }),
      cy: number('Center Y', 0, 100, 50, { unit: '%' }),
    },
    grow({ amount, method }, bounds) {
      if (!bounds) return 0;
      const { w, h } = bounds;
      // Turned corners can get as far out as half the diagonal. For 300 by 400 points this is 250,
      // which is 100 beyond the nearer sides, and an amount of 10 takes a quarter of it. Zooming
      // by a share of 0.06 adds 250 * 0.06 / 0.94, or about 16.
      const half = Math.hypot(w, h) / 2;
      if (method === 'spin') return Math.max(0, half - Math.min(w, h) / 2) * Math.min(1, amount / 40);
      const share = (amount / 100) * 0.6;
      return Math.min(4 * half, (half * share) / (1 - share));
    },
    reach(values, _, picture) {
      // Finds how many rows the farthest pixel can move: up to half the angle to either side, or
      // the whole scale inwards. For an amount of 10, with 500 pixels to the right and 300 down,
      // spinning gives 27 rows, plus 6 for interpolation.
      const { span, right, down } = turnOf(values, picture);
      const [c, s] =
        values.method === 'spin' ? [Math.cos(span / 2), Math.sin(span / 2)] : [Math.exp(-span), 0];
      // Interpolation can read one more row in each pass.
      return Math.ceil(right * s + down * (1 - c)) + ROUNDS.best + 1;
    },
    run(planes, values, context) {
      const { method, quality } = values;
      const { top, height } = wholePicture(planes, context);
      // The height of the whole picture must be used here, not that of the band, because otherwise
      // the center and the number of passes would differ between bands.
      const { x, y, span, right, down } = turnOf(values, { ...context, w: planes.w, h: height });
      const farthest = Math.hypot(right, down);
      // `farthest * span` is the longest path in pixels, and the passes double the samples until
      // there is about one per pixel or the quality's limit is reached. A path of 5 pixels takes 3
      // passes, or 8 samples.
      const rounds = clamp(Math.ceil(Math.log2(farthest * span + 1)), 1, ROUNDS[quality]);
      let current = multiplied(planes);
      for (let round = 1; round <= rounds; round++) {
        // Halving the offset in each pass spreads the samples evenly. Two passes, with 1/4 and 1/8
        // of the span, give -3/8, -1/8, 1/8 and 3/8 of it.
        const part = span / 2 ** (round + 1);
        // Zooming only goes inwards. The first pass includes the whole offset.
        const shift = method === 'zoom' && round === 1 ? span / 2 : 0;
        const turns = [shift - part, shift + part].map(step =>
          method === 'spin' ? [Math.cos(step), Math.sin(step)] : [Math.exp(-step), 0],
        );
        current = averageOfTurned(current, top, x, y, turns);
      }
      // Where nothing opaque has arrived, the colors of the original are kept.
      return divided(current, planes);
    },
  }),

  smartBlur: defineFilter({
    label: 'Smart Blur',
    params: {
      radius: length('Radius', 0.1, 100, 3, 0.1),
      threshold: number('Threshold', 0.1, 100, 25, { step: 0.1 }),
      quality: select('Quality', { low: 'Low', medium: 'Medium', high: 'High' }, 'medium'),
      mode: select('Mode', { normal: 'Normal', edgeOnly: 'Edge Only', overlay: 'Overlay Edge' }, 'normal'),
    },
    reach: ({ radius, mode }, k) =>
      mode === 'normal' ? Math.max(1, Math.round(radius * k)) : blurReach(0.4 * k) + 1,
    run(planes, { radius, threshold, quality, mode }, context) {
      const { w, h } = planes;
      const { k } = context;
      const most = (threshold / 100) * 0.6;
      if (mode !== 'normal') {
        const edges = edgesOf(outlined(blurColor(planes, 0.4 * k), context), w, h, k);
        // Edges begin to show at a quarter of the tolerance and are complete at 1.6 times that:
        // from 0.0375 to 0.06 at the default threshold.
        const least = Math.max(0.004, most / 4);
        const drawn = mapPlane(edges, edge => smoothstep(least, 1.6 * least, edge));
        return mapChannels(planes, (value, i) =>
          mode === 'edgeOnly' ? drawn[i] : value + (1 - value) * drawn[i],
        );
      }
      // Has to match `reach` above, since the pass along columns reads this many rows up and down.
      const reach = Math.max(1, Math.round(radius * k));
      // Large radii skip pixels, so that there are at most 24 samples on each side. A reach of 100
      // gives steps of 5 and 20 samples.
      const step = Math.max(STEPS[quality], Math.ceil(reach / 24));
      const rows = averageOfAlike(planes, reach, step, most, true);
      return averageOfAlike(rows, reach, step, most, false);
    },
  }),
};

/**
 * Returns the center of a radial blur, its angle (or the logarithm of its scale for Zoom), and the maximum
 * distances from the center to the borders.
 */
function turnOf(
  { amount, method, cx, cy }: { amount: number; method: 'spin' | 'zoom'; cx: number; cy: number },
  { w, h, bounds }: WholePicture,
) {
  const x = bounds.x + (bounds.w * cx) / 100;
  const y = bounds.y + (bounds.h * cy) / 100;
  // An amount of 100 is a turn of 60 degrees, or a zoom to 0.4 of the distance from the center.
  // Logarithms let the passes add up scales just like angles.
  const span = method === 'spin' ? ((amount / 100) * Math.PI) / 3 : -Math.log(1 - (amount / 100) * 0.6);
  return { x, y, span, right: Math.max(x, w - x), down: Math.max(y, h - y) };
}

/**
 * Returns the average of two transformed copies of an image with premultiplied alpha. Each transform is the
 * first column of a matrix. The center is in pixels of the whole image, and `top` is the first row of these
 * pixels.
 */
function averageOfTurned(
  planes: PixelPlanes,
  top: number,
  cx: number,
  cy: number,
  turns: readonly number[][],
): PixelPlanes {
  const { w, h, r, g, b, a } = planes;
  // Both copies are added to these planes, so they have to start with zeros.
  const result = createPlanes(w, h);
  for (const [c, s] of turns) {
    for (let y = 0, i = 0; y < h; y++) {
      const dy = top + y - cy;
      // Finds the source of the first pixel in the row. Each further pixel adds the first column
      // of the matrix. Starting anew in every row keeps rounding errors the same in all bands.
      let sx = cx - cx * c - dy * s;
      let sy = cy - cx * s + dy * c;
      for (let x = 0; x < w; x++, i++, sx += c, sy += s) {
        const column = Math.floor(sx);
        const line = Math.floor(sy);
        // `top` is subtracted only after rounding down, so the fractions are calculated from the
        // same numbers in every band.
        const row = line - top;
        if (column >= 0 && row >= 0 && column < w - 1 && row < h - 1) {
          const fx = sx - column;
          const fy = sy - line;
          const at = row * w + column;
          // The four weights add up to 0.5, as each copy is half of the average. Fractions of 0.5
          // and 0.25 give 0.1875, 0.1875, 0.0625 and 0.0625. Positions without all four neighbors
          // are read below with `sampleZero`, which fades out at the border.
          const w11 = (fx * fy) / 2;
          const w10 = fx / 2 - w11;
          const w01 = fy / 2 - w11;
          const w00 = 0.5 - w10 - fy / 2;
          const below = at + w;
          result.r[i] += r[at] * w00 + r[at + 1] * w10 + r[below] * w01 + r[below + 1] * w11;
          result.g[i] += g[at] * w00 + g[at + 1] * w10 + g[below] * w01 + g[below + 1] * w11;
          result.b[i] += b[at] * w00 + b[at + 1] * w10 + b[below] * w01 + b[below + 1] * w11;
          result.a[i] += a[at] * w00 + a[at + 1] * w10 + a[below] * w01 + a[below + 1] * w11;
        } else if (column >= -1 && row >= -1 && column < w && row < h)
          for (const channel of ['r', 'g', 'b', 'a'] as const)
            result[channel][i] += sampleZero(planes[channel], w, h, sx, sy - top) / 2;
      }
    }
  }
  return result;
}

/** Multiplies colors by alpha. */
function multiplied({ w, h, r, g, b, a }: PixelPlanes): PixelPlanes {
  // Keeps transparent pixels from lending their color to the average. Alpha itself is shared with
  // the input, not copied.
  const times = (plane: Float32Array) => multiplyPlanes(plane, a);
  return { w, h, r: times(r), g: times(g), b: times(b), a };
}

/** Divides colors by alpha. Transparent pixels get the colors of another image. */
function divided({ w, h, r, g, b, a }: PixelPlanes, other: PixelPlanes): PixelPlanes {
  const by = (plane: Float32Array, missing: Float32Array) =>
    mapPlane(plane, (value, i) => (a[i] > 1e-6 ? value / a[i] : missing[i]));
  return { w, h, r: by(r, other.r), g: by(g, other.g), b: by(b, other.b), a };
}

/**
 * Replaces each pixel with the average of those in its row or column that differ from it by at most `most`.
 */
function averageOfAlike(
  { w, h, r, g, b, a }: PixelPlanes,
  reach: number,
  step: number,
  most: number,
  inRow: boolean,
): PixelPlanes {
  // The color planes come with leftover content, which is fine because the loop writes each of
  // their pixels. Alpha is the input's own plane and stays unblurred.
  const result = { ...createPlanes(w, h, unwrittenPlane), a };
  const [size, stride] = inRow ? [w, 1] : [h, w];
  const steps = Math.floor(reach / step);
  for (let y = 0, i = 0; y < h; y++) {
    for (let x = 0; x < w; x++, i++) {
      const place = inRow ? x : y;
      const [red, green, blue] = [r[i], g[i], b[i]];
      let [sr, sg, sb, sum] = [0, 0, 0, 0];
      const last = Math.min(steps, Math.floor((size - 1 - place) / step));
      // Both ends are cut off at the borders of the picture. At place 5 with a step of 2, at most
      // two samples fit before the pixel, the first at place 1.
      for (let n = -Math.min(steps, Math.floor(place / step)); n <= last; n++) {
        const at = i + n * step * stride;
        // One channel that differs too much is enough to leave a pixel out. All are compared with
        // the center, which therefore is always included.
        if (Math.abs(r[at] - red) > most || Math.abs(g[at] - green) > most || Math.abs(b[at] - blue) > most)
          continue;
        // The small addition lets transparent pixels count a little, so that `sum` is never 0,
        // even where alpha is 0 everywhere.
        const weight = a[at] + 0.001;
        sr += r[at] * weight;
        sg += g[at] * weight;
        sb += b[at] * weight;
        sum += weight;
      }
      result.r[i] = sr / sum;
      result.g[i] = sg / sum;
      result.b[i] = sb / sum;
    }
  }
  return result;
}
