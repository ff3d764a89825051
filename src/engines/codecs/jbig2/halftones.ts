import { Jbig2ArithState, type Offset } from './arithmetic';
import type { Bitmaps, Jbig2Bitmap } from './bitmaps';
import { damaged, type Jbig2BitReader } from './reader';

/** The default positions of all movable pixels but the first. Only the first template has them. */
const OTHERS: readonly Offset[] = [
  [-3, -1],
  [2, -2],
  [-2, -2],
];

/** Decodes the patterns of a dictionary, one for each level of gray. */
export function decodePatterns(bitmaps: Bitmaps, reader: Jbig2BitReader): Jbig2Bitmap[] {
  const flags = reader.bits(8);
  const width = reader.bits(8);
  const height = reader.bits(8);
  const count = reader.bits(32) + 1;
  if (!width || !height) throw damaged('Empty patterns');
  const template = (flags >> 1) & 3;
  const all =
    flags & 1
      ? bitmaps.fax(reader, count * width, height)
      : Jbig2ArithState.begin(bitmaps, reader).generic(count * width, height, {
          template,
          moved: [[-width, 0], ...OTHERS],
        });
  return bitmaps.cutApart(all, Array(count).fill(width));
}

/** How many times as long it takes to draw a pattern as to decode a pixel. */
const CELL_WORK = 128;

/** The positions of the patterns: the first one, and the step to the next, in 1/256 pixels. */
interface Grid {
  width: number;
  height: number;
  x: number;
  y: number;
  stepX: number;
  stepY: number;
}

const placeOf = (grid: Grid, column: number, row: number): Offset => [
  Math.floor((grid.x + row * grid.stepY + column * grid.stepX) / 256),
  Math.floor((grid.y + row * grid.stepX - column * grid.stepY) / 256),
];

/** Decodes a halftone region, which is a picture of gray values. Each value is drawn as its pattern. */
export function decodeHalftone(
  bitmaps: Bitmaps,
  reader: Jbig2BitReader,
  patterns: readonly Jbig2Bitmap[],
  makeTarget: (isBlack: boolean) => Jbig2Bitmap,
): Jbig2Bitmap {
  const flags = reader.bits(8);
  const grid: Grid = {
    width: reader.bits(32),
    height: reader.bits(32),
    x: reader.bits(32) | 0,
    y: reader.bits(32) | 0,
    stepX: reader.bits(16),
    stepY: reader.bits(16),
  };
  bitmaps.spend(grid.width * grid.height * CELL_WORK);
  const target = makeTarget((flags & 128) > 0);
  if (!patterns.length) return target;
  const [{ width, height }] = patterns;
  const skip = flags & 8 ? outside(bitmaps, grid, target, width, height) : undefined;
  const planes = readPlanes(bitmaps, reader, flags, grid, patterns.length, skip);
  const views = planes.map(plane => bitmaps.rows(plane));
  const skipped = skip && bitmaps.rows(skip);
  const operator = (flags >> 4) & 7;
  for (let row = 0; row < grid.height; row++)
    for (let column = 0; column < grid.width; column++) {
      const byte = column >> 3;
      const bit = 7 - (column & 7);
      if (skipped && (skipped.bytes[row * skipped.stride + byte] >> bit) & 1) continue;
      // Each bit tells whether the value's bit differs from the next higher one.
      let gray = 0;
      for (const { bytes, stride } of views)
        gray = gray * 2 + (((bytes[row * stride + byte] >> bit) & 1) ^ (gray & 1));
      const [x, y] = placeOf(grid, column, row);
      bitmaps.put(target, patterns[Math.min(gray, patterns.length - 1)], x, y, operator);
    }
  return target;
}

/** Decodes a bitmap for each bit of the gray values, highest bit first. */
function readPlanes(
  bitmaps: Bitmaps,
  reader: Jbig2BitReader,
  flags: number,
  { width, height }: Grid,
  patterns: number,
  skip: Jbig2Bitmap | undefined,
): Jbig2Bitmap[] {
  const length = Math.max(1, Math.ceil(Math.log2(patterns)));
  if (flags & 1) return Array.from({ length }, () => bitmaps.fax(reader, width, height));
  const template = (flags >> 1) & 3;
  const first: Offset = template < 2 ? [3, -1] : [2, -1];
  const arithmetic = Jbig2ArithState.begin(bitmaps, reader);
  const options = { template, moved: [first, ...OTHERS], skip };
  return Array.from({ length }, () => arithmetic.generic(width, height, options));
}

/** Returns a bitmap that is black where a pattern would be entirely outside the region. */
function outside(
  bitmaps: Bitmaps,
  grid: Grid,
  target: Jbig2Bitmap,
  width: number,
  height: number,
): Jbig2Bitmap {
  const skip = bitmaps.create(grid.width, grid.height);
  const { bytes, stride } = bitmaps.rows(skip);
  for (let row = 0; row < grid.height; row++)
    for (let column = 0; column < grid.width; column++) {
      const [x, y] = placeOf(grid, column, row);
      const isOutside = x + width <= 0 || x >= target.width || y + height <= 0 || y >= target.height;
      if (isOutside) bytes[row * stride + (column >> 3)] |= 0x80 >> (column & 7);
    }
  return skip;
}
