/*
 * Computes the filter steps that work on one pixel at a time: compositing, blending, color
 * matrices and transfer curves. Pixels are premultiplied, and results go into a new image, so the
 * inputs stay unchanged. Steps with two images pass a formula to `eachPixel`, which runs it on the
 * four channels and clamps the outcome. Color matrices and transfer curves apply to plain colors,
 * so they divide by the old alpha first and multiply by the new one last. The two images of a pair
 * must already have the same size and color space, as nothing here converts them.
 */
import type { BlendMode } from '../../../core/document/node';
import { CHANNEL_BLENDS } from '../../paint/composite-color';
import { clamp01 } from '../mix-colors';
import { emptyImage, type FilterPlanes } from './filter-planes';
import { type FilterPart, type FilterPrimitive, filterNumber, filterNumberList } from './svg-filter';

/** Draws an image over another one. */
export function over(above: FilterPlanes, below: FilterPlanes): FilterPlanes {
  // Premultiplied values let one formula serve colors and alpha: alpha 0.5 over alpha 0.5 gives
  // 0.5 + 0.5 * 0.5 = 0.75.
  return eachPixel(above, below, (a, b, alpha) => a + b * (1 - alpha));
}

/** Combines two images with the operator of a step. */
export function composite(
  { attrs }: FilterPrimitive,
  first: FilterPlanes,
  second: FilterPlanes,
): FilterPlanes {
  switch (attrs.operator) {
    case 'in':
      return eachPixel(first, second, (a, _b, _aa, ab) => a * ab);
    case 'out':
      return eachPixel(first, second, (a, _b, _aa, ab) => a * (1 - ab));
    case 'atop':
      // For the alpha channel this comes out as `ab`, so the result keeps the shape of the second
      // image.
      return eachPixel(first, second, (a, b, aa, ab) => a * ab + b * (1 - aa));
    case 'xor':
      return eachPixel(first, second, (a, b, aa, ab) => a * (1 - ab) + b * (1 - aa));
    case 'lighter':
      return eachPixel(first, second, (a, b) => a + b);
    case 'arithmetic': {
      const [k1, k2, k3, k4] = ['k1', 'k2', 'k3', 'k4'].map(name => filterNumber(attrs[name]));
      const mixed = eachPixel(first, second, (a, b) => k1 * a * b + k2 * a + k3 * b + k4);
      // The formula runs on colors and alpha separately, so a color can end up above its alpha,
      // which premultiplied pixels don't allow. With k2 = -1 and k3 = 1, opaque black and opaque
      // white give color 1 but alpha 0, and the color is lowered to 0.
      const [r, g, b, alpha] = mixed.planes;
      for (const plane of [r, g, b])
        for (let i = 0; i < plane.length; i++) plane[i] = Math.min(plane[i], alpha[i]);
      return mixed;
    }
    // Also taken for a missing or unknown operator.
    default:
      return over(first, second);
  }
}

/** Blends two images with a CSS blend mode. Those that mix all channels, such as `hue`, count as normal. */
export function blend(mode: string | undefined, above: FilterPlanes, below: FilterPlanes): FilterPlanes {
  // Turns a CSS name into a key of the table, such as `color-dodge` into `colorDodge`. Only the
  // first hyphen is replaced.
  const name = (mode ?? '').replace(/-[a-z]/, letter => letter[1].toUpperCase());
  // The name comes from an attribute, so inherited keys such as `constructor` must not count as
  // blend modes.
  const mix = Object.hasOwn(CHANNEL_BLENDS, name) ? CHANNEL_BLENDS[name as BlendMode] : null;
  if (!mix) return over(above, below);
  return eachPixel(above, below, (s, b, as, ab, channel) => {
    if (channel === 3) return as + ab - as * ab;
    // One of the images is transparent here, so the sum is just the other one. This also keeps the
    // divisions below from dividing by zero.
    if (!as || !ab) return s + b;
    // The first two terms are the parts where only one image covers the pixel, and the last is the
    // overlap, mixed from plain colors with the lower image first. With s = 0.5, b = 0.25 and both
    // alphas 0.5, a mix that multiplies gives 0.25 + 0.125 + 0.25 * 0.5 = 0.5. The limit of 1
    // catches colors slightly above their alpha.
    return (1 - ab) * s + (1 - as) * b + as * ab * mix(Math.min(1, b / ab), Math.min(1, s / as));
  });
}

function eachPixel(
  first: FilterPlanes,
  second: FilterPlanes,
  mix: (a: number, b: number, alphaA: number, alphaB: number, channel: number) => number,
): FilterPlanes {
  // A null color space fits either one, so the other image decides. `??` keeps an explicit false.
  const result = emptyImage(first.w, first.h, first.isLinear ?? second.isLinear);
  const [alphaA, alphaB] = [first.planes[3], second.planes[3]];
  result.planes.forEach((plane, channel) => {
    const [a, b] = [first.planes[channel], second.planes[channel]];
    for (let i = 0; i < plane.length; i++) plane[i] = clamp01(mix(a[i], b[i], alphaA[i], alphaB[i], channel));
  });
  return result;
}

/** Applies a color matrix. */
export function colorMatrix({ attrs }: FilterPrimitive, image: FilterPlanes): FilterPlanes {
  const rows = matrixOf(attrs.type ?? 'matrix', attrs.values);
  const result = emptyImage(image.w, image.h, image.isLinear);
  const [r, g, b, a] = image.planes;
  const [tr, tg, tb, ta] = result.planes;
  const mix = (
    [fr, fg, fb, fa, more]: readonly number[],
    red: number,
    green: number,
    blue: number,
    alpha: number,
  ) => clamp01(fr * red + fg * green + fb * blue + fa * alpha + more);
  for (let i = 0; i < a.length; i++) {
    const alpha = a[i];
    // Transparent pixels count as black but aren't skipped, because the constant of the alpha row
    // can make them visible.
    const part = alpha ? 1 / alpha : 0;
    const [red, green, blue] = [r[i] * part, g[i] * part, b[i] * part];
    const shown = mix(rows[3], red, green, blue, alpha);
    // Relies on new planes being filled with zeros.
    if (!shown) continue;
    ta[i] = shown;
    tr[i] = mix(rows[0], red, green, blue, alpha) * shown;
    tg[i] = mix(rows[1], red, green, blue, alpha) * shown;
    tb[i] = mix(rows[2], red, green, blue, alpha) * shown;
  }
  return result;
}

const ALPHA = [0, 0, 0, 1, 0];
const LIGHT = [0.213, 0.715, 0.072];
/**
 * The identity matrix minus `LIGHT`. Its rows add up to 0 and `LIGHT` adds up to 1, so grays stay
 * the same whatever factor is applied.
 */
const SAME = [0, 1, 2].map(row => [0, 1, 2].map(column => (row === column ? 1 : 0) - LIGHT[column]));
/** The matrix for the sine component of a hue rotation. */
const TURNED = [
  [-0.213, -0.715, 0.928],
  [0.143, 0.14, -0.283],
  [-0.787, 0.715, 0.072],
];

function matrixOf(type: string, values: string | undefined): readonly (readonly number[])[] {
  const colors = (of: (row: number, column: number) => number) => [
    ...[0, 1, 2].map(row => [...[0, 1, 2].map(column => of(row, column)), 0, 0]),
    ALPHA,
  ];
  if (type === 'luminanceToAlpha') {
    const none = [0, 0, 0, 0, 0];
    return [none, none, none, [0.2125, 0.7154, 0.0721, 0, 0]];
  }
  if (type === 'saturate') {
    const s = filterNumber(values, 1);
    // A factor of 1 restores the identity matrix, and 0 leaves `LIGHT` in each row, which gives
    // gray.
    return colors((row, column) => LIGHT[column] + SAME[row][column] * s);
  }
  if (type === 'hueRotate') {
    const angle = (filterNumber(values) * Math.PI) / 180;
    const [c, s] = [Math.cos(angle), Math.sin(angle)];
    return colors((row, column) => LIGHT[column] + SAME[row][column] * c + TURNED[row][column] * s);
  }
  const given = filterNumberList(values);
  // A list of any other length, including a missing one, leaves the image unchanged.
  if (given.length !== 20) return colors((row, column) => (row === column ? 1 : 0));
  return [0, 5, 10, 15].map(start => given.slice(start, start + 5));
}

/** Applies a transfer function to each channel. */
export function transfer({ children }: FilterPrimitive, image: FilterPlanes): FilterPlanes {
  // If a channel has several functions, the last one counts.
  const [changeR, changeG, changeB, changeA] = ['feFuncR', 'feFuncG', 'feFuncB', 'feFuncA'].map(name =>
    transferCurve(children.findLast(({ type }) => type === name)),
  );
  const result = emptyImage(image.w, image.h, image.isLinear);
  const alpha = image.planes[3];
  const shown = result.planes[3];
  // Alpha has to be finished first, as the colors below are multiplied by the new value.
  for (let i = 0; i < alpha.length; i++) shown[i] = changeA ? clamp01(changeA(alpha[i])) : alpha[i];
  [changeR, changeG, changeB].forEach((change, channel) => {
    const [from, to] = [image.planes[channel], result.planes[channel]];
    for (let i = 0; i < to.length; i++) {
      if (!shown[i]) continue;
      const value = alpha[i] ? from[i] / alpha[i] : 0;
      // Even a channel without a curve needs this, since its alpha may have changed.
      to[i] = (change ? clamp01(change(value)) : value) * shown[i];
    }
  });
  return result;
}

/** Returns the transfer function of a channel, or null if the channel doesn't change. */
function transferCurve(part: FilterPart | undefined): ((value: number) => number) | null {
  if (!part) return null;
  const { attrs } = part;
  // Browsers don't accept units here.
  const number = (name: string, missing: number) => filterNumberList(attrs[name])[0] ?? missing;
  const table = filterNumberList(attrs.tableValues);
  const last = table.length - 1;
  switch (attrs.type) {
    case 'table':
      if (last < 1) return last < 0 ? null : () => table[0];
      return value => {
        // The limit puts a value of 1 at the end of the last segment instead of past the table.
        // For the table 0 1 0, 0.75 is at place 1.5, so i = 1 and the result is 1 - 0.5 = 0.5.
        const i = Math.min(last - 1, Math.floor(clamp01(value) * last));
        return table[i] + (table[i + 1] - table[i]) * (clamp01(value) * last - i);
      };
    case 'discrete':
      // Each entry covers an equal share of the range: with two entries, 0.49 gives the first and
      // 0.5 the second. The limit is for a value of exactly 1.
      return last < 0 ? null : value => table[Math.min(last, Math.floor(clamp01(value) * table.length))];
    case 'linear':
      return value => value * number('slope', 1) + number('intercept', 0);
    case 'gamma':
      return value => number('amplitude', 1) * value ** number('exponent', 1) + number('offset', 0);
    default:
      return null;
  }
}
