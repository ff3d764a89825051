import { seededRandom } from '../../../base/random';
import type { RasterImage } from '../../../base/raster-image';
import type { Sides } from '../../../core/document/node';
import { mirrorIndex } from './extend-pixels';

/** The distance between the center and the edge of a patch. */
const REACH = 3;
const ROUNDS = 6;
const SEED = 23124;

/**
 * Finds, for each margin pixel of a small extended picture, the place in the old picture whose surroundings
 * match best. Starts from the mirrored margins and repaints them in each round, so that the next one has
 * better surroundings to compare. Yields the progress.
 */
export function* matchPatches(extended: RasterImage, margins: Sides): Generator<number, Int32Array> {
  const { width, height, data } = extended;
  const { left, top } = margins;
  const [old, oldHeight] = [width - left - margins.right, height - top - margins.bottom];
  const random = seededRandom(SEED);
  const places: number[] = [];
  /** The matching column and row in the old picture, in turn, for each pixel. */
  const found = new Int32Array(2 * width * height);
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i++) {
      found[2 * i] = mirrorIndex(x - left, old);
      found[2 * i + 1] = mirrorIndex(y - top, oldHeight);
      if (x < left || y < top || x >= left + old || y >= top + oldHeight) places.push(i);
    }
  // Starts next to the old picture, where the surroundings are known best.
  const away = (i: number) => {
    const [x, y] = [i % width, Math.floor(i / width)];
    return Math.max(left - x, x - left - old + 1, top - y, y - top - oldHeight + 1);
  };
  places.sort((a, b) => away(a) - away(b));
  const original = data.slice();
  const isRoomy = old > 2 * REACH + 1 && oldHeight > 2 * REACH + 1;
  const inside = (value: number, count: number) => Math.min(count - 1 - REACH, Math.max(REACH, value));
  const difference = (at: number, column: number, row: number, most: number): number => {
    const [x, y] = [at % width, Math.floor(at / width)];
    let sum = 0;
    for (let dy = -REACH; dy <= REACH; dy++) {
      if (y + dy < 0 || y + dy >= height) continue;
      for (let dx = -REACH; dx <= REACH; dx++) {
        if (x + dx < 0 || x + dx >= width) continue;
        const here = 4 * ((y + dy) * width + x + dx);
        const there = 4 * ((row + dy + top) * width + column + dx + left);
        for (let c = 0; c < 3; c++) sum += (data[here + c] - original[there + c]) ** 2;
      }
      if (sum >= most) return sum;
    }
    return sum;
  };
  for (let round = 0; isRoomy && round < ROUNDS; round++) {
    yield round / ROUNDS;
    const order = round % 2 ? places.toReversed() : places;
    for (const at of order) {
      let [column, row] = [inside(found[2 * at], old), inside(found[2 * at + 1], oldHeight)];
      let best = difference(at, column, row, Number.POSITIVE_INFINITY);
      const attempt = (x: number, y: number): void => {
        const [tryColumn, tryRow] = [inside(x, old), inside(y, oldHeight)];
        if (tryColumn === column && tryRow === row) return;
        const cost = difference(at, tryColumn, tryRow, best);
        if (cost < best) [best, column, row] = [cost, tryColumn, tryRow];
      };
      // The place next to a neighbor's match often continues it.
      for (const [dx, dy] of NEIGHBOURS) {
        const x = (at % width) + dx;
        const next = at + dy * width + dx;
        if (x < 0 || x >= width || next < 0 || next >= width * height) continue;
        attempt(found[2 * next] - dx, found[2 * next + 1] - dy);
      }
      for (let reach = Math.max(old, oldHeight); reach >= 1; reach /= 3)
        attempt(
          Math.round(column + reach * (2 * random() - 1)),
          Math.round(row + reach * (2 * random() - 1)),
        );
      found[2 * at] = column;
      found[2 * at + 1] = row;
    }
    for (const at of places) {
      const from = 4 * ((found[2 * at + 1] + top) * width + found[2 * at] + left);
      for (let c = 0; c < 4; c++) data[4 * at + c] = original[from + c];
    }
  }
  return found;
}

const NEIGHBOURS = [
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
] as const;
