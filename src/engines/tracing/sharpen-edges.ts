import type { RasterImage } from '../../base/raster-image';
import { luma709 } from './oklab';

/** Edges that take more pixels of the picture come from a blurred scan: what is mixed along them is no colour of its own. */
const SOFT = 4;
/** Of drawings and lettering, unlike photos, most is as flat as paper. */
const LEAST_FLAT = 0.45;
/** By how much paper and ink vary beside each other. */
const GRAIN = 28;

/**
 * Gives the pixels along the edges of a blurred scan the colour at their side of it, so that it can be traced as a sharp one;
 * answers any other picture as it is. `scale` is how many pixels there are for each of the scan.
 */
export function sharpened(image: RasterImage, scale: number): RasterImage {
  const softness = edgeWidth(image);
  if (softness <= SOFT * Math.max(1, scale) || flatShare(image) < LEAST_FLAT) return image;
  const reach = Math.ceil(softness / 2);
  // What lies beyond the first reach comes nearer by it.
  return towardsSides(towardsSides({ ...image, data: smoothed(image) }, reach), reach);
}

/** A rise in brightness that is surely an edge. */
const LEAST_RISE = 60;
const LEAST_EDGES = 20;
/** What rises over more pixels is a soft shade, and no edge. */
const SOFTEST = 40;
const LOOKED_AT = 200;

/** How many pixels most edges take, if each were as steep all along as it is in its middle; 0 where there are hardly any. */
function edgeWidth({ data, width, height }: RasterImage): number {
  const widths: number[] = [];
  for (let y = 0; y < height; y += Math.ceil(height / LOOKED_AT)) {
    let [from, last, direction, steepest] = [0, 0, 0, 0];
    for (let x = 0; x <= width; x++) {
      const at = 4 * (y * width + x);
      const value = x < width ? luma709(data[at], data[at + 1], data[at + 2]) : last;
      const step = x ? value - last : 0;
      if (!x) from = value;
      if (x === width || (Math.abs(step) > 2 && Math.sign(step) !== direction)) {
        const rise = Math.abs(last - from);
        if (rise >= LEAST_RISE && rise < SOFTEST * steepest) widths.push(rise / steepest);
        [from, direction, steepest] = [last, Math.sign(step), 0];
      }
      steepest = Math.max(steepest, Math.abs(step));
      last = value;
    }
  }
  return widths.length < LEAST_EDGES ? 0 : widths.sort((a, b) => a - b)[widths.length >> 1];
}

const BLOCK = 16;
/** Grain, of which a block has the mean, and uneven light make no more of a difference between two blocks. */
const ALIKE = 1.5;

/** The share of a picture that is one colour over some distance. */
function flatShare({ data, width, height }: RasterImage): number {
  const [columns, rows] = [Math.floor(width / BLOCK), Math.floor(height / BLOCK)];
  const means = new Float64Array(3 * columns * rows);
  for (let y = 0; y < rows * BLOCK; y++)
    for (let x = 0; x < columns * BLOCK; x++) {
      const block = 3 * (Math.floor(y / BLOCK) * columns + Math.floor(x / BLOCK));
      for (let c = 0; c < 3; c++) means[block + c] += data[4 * (y * width + x) + c] / BLOCK ** 2;
    }
  const areAlike = (a: number, b: number) =>
    [0, 1, 2].every(c => Math.abs(means[3 * a + c] - means[3 * b + c]) < ALIKE);
  let flat = 0;
  for (let y = 0; y + 1 < rows; y++)
    for (let x = 0; x + 1 < columns; x++) {
      const block = y * columns + x;
      if (areAlike(block, block + 1) && areAlike(block, block + columns)) flat++;
    }
  return flat / (Math.max(1, columns - 1) * Math.max(1, rows - 1));
}

/** Gives each pixel at an edge the colour of the darkest or the lightest one around it, whichever it is nearer to. */
function towardsSides({ data, width, height }: RasterImage, reach: number): RasterImage {
  const brightness = new Float32Array(width * height);
  for (let i = 0, at = 0; i < brightness.length; i++, at += 4)
    brightness[i] = luma709(data[at], data[at + 1], data[at + 2]);
  const darkest = extremes(brightness, width, reach, -1);
  const lightest = extremes(brightness, width, reach, 1);
  const result = new Uint8ClampedArray(data.length);
  const [from, to] = [new Uint32Array(data.buffer), new Uint32Array(result.buffer)];
  for (let i = 0; i < to.length; i++) {
    const [below, above] = [brightness[i] - brightness[darkest[i]], brightness[lightest[i]] - brightness[i]];
    to[i] = from[below + above < GRAIN ? i : below < above ? darkest[i] : lightest[i]];
  }
  return { width, height, data: result };
}

/** For each pixel the one with the least value around it, or for the sign 1 the greatest. */
function extremes(values: Float32Array, width: number, reach: number, sign: 1 | -1): Int32Array {
  const inRow = new Int32Array(values.length);
  for (let i = 0, x = 0; i < values.length; i++, x = x + 1 === width ? 0 : x + 1) {
    let best = i;
    const end = i + Math.min(reach, width - 1 - x);
    for (let k = i - Math.min(reach, x); k <= end; k++) if (sign * (values[k] - values[best]) > 0) best = k;
    inRow[i] = best;
  }
  const all = new Int32Array(values.length);
  const far = reach * width;
  for (let i = 0; i < values.length; i++) {
    let best = inRow[i];
    const end = Math.min(i + far, values.length - 1);
    for (let k = i < far ? i % width : i - far; k <= end; k += width)
      if (sign * (values[inRow[k]] - values[best]) > 0) best = inRow[k];
    all[i] = best;
  }
  return all;
}

/** Without the grain that would make edges ragged. */
function smoothed({ data, width }: RasterImage): RasterImage['data'] {
  const blurred = (from: RasterImage['data'], step: number) => {
    const to = from.slice();
    for (let i = step; i < from.length - step; i++)
      to[i] = (from[i - step] + 2 * from[i] + from[i + step]) / 4;
    return to;
  };
  return blurred(blurred(data, 4), 4 * width);
}
