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
 * better surroundings to compare. Yields the progress. The result has the column and row for each pixel.
 */
export function* matchPatches(extended: RasterImage, margins: Sides): Generator<number, Int32Array> {
  const search = new PatchSearch(extended, margins);
  for (let round = 0; search.isRoomy && round < ROUNDS; round++) {
    yield round / ROUNDS;
    const { places } = search;
    for (const pixel of round % 2 ? places.toReversed() : places) search.improve(pixel);
    search.repaint();
  }
  return search.found;
}

const NEIGHBOURS = [
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
] as const;

class PatchSearch {
  /** The matching column and row in the old picture, in turn, for each pixel. */
  readonly found: Int32Array;
  /** The margin pixels. Those next to the old picture come first, since their surroundings are known best. */
  readonly places: readonly number[];
  /** Whether the old picture is large enough for a patch. */
  readonly isRoomy: boolean;
  private readonly extended: RasterImage;
  /** The pixels before the margins were repainted. */
  private readonly original: RasterImage['data'];
  /** The old picture within the extended one. */
  private readonly old: { left: number; top: number; width: number; height: number };
  private readonly random = seededRandom(SEED);

  constructor(extended: RasterImage, { left, right, top, bottom }: Sides) {
    const { width, height, data } = extended;
    const old = { left, top, width: width - left - right, height: height - top - bottom };
    this.extended = extended;
    this.original = data.slice();
    this.old = old;
    this.isRoomy = Math.min(old.width, old.height) > 2 * REACH + 1;
    this.found = new Int32Array(2 * width * height);
    const distances = new Map<number, number>();
    for (let y = 0, i = 0; y < height; y++)
      for (let x = 0; x < width; x++, i++) {
        this.found[2 * i] = mirrorIndex(x - left, old.width);
        this.found[2 * i + 1] = mirrorIndex(y - top, old.height);
        const away = Math.max(left - x, x - left - old.width + 1, top - y, y - top - old.height + 1);
        if (away > 0) distances.set(i, away);
      }
    this.places = [...distances.keys()].sort((a, b) => distances.get(a)! - distances.get(b)!);
  }

  /** Looks for a better match near those of the neighbors, and at random places. */
  improve(pixel: number): void {
    const { found, old, random } = this;
    const { width, height } = this.extended;
    const inside = (value: number, count: number) => Math.min(count - 1 - REACH, Math.max(REACH, value));
    let column = inside(found[2 * pixel], old.width);
    let row = inside(found[2 * pixel + 1], old.height);
    let least = this.difference(pixel, column, row, Number.POSITIVE_INFINITY);
    const attempt = (x: number, y: number): void => {
      const [otherColumn, otherRow] = [inside(x, old.width), inside(y, old.height)];
      if (otherColumn === column && otherRow === row) return;
      const difference = this.difference(pixel, otherColumn, otherRow, least);
      if (difference < least) [least, column, row] = [difference, otherColumn, otherRow];
    };
    // The place next to a neighbor's match often continues it.
    for (const [dx, dy] of NEIGHBOURS) {
      const x = (pixel % width) + dx;
      const next = pixel + dy * width + dx;
      if (x < 0 || x >= width || next < 0 || next >= width * height) continue;
      attempt(found[2 * next] - dx, found[2 * next + 1] - dy);
    }
    for (let reach = Math.max(old.width, old.height); reach >= 1; reach /= 3)
      attempt(Math.round(column + reach * (2 * random() - 1)), Math.round(row + reach * (2 * random() - 1)));
    found[2 * pixel] = column;
    found[2 * pixel + 1] = row;
  }

  /** Gives all margin pixels the colors of their matches. */
  repaint(): void {
    const { found, original, old } = this;
    const { width, data } = this.extended;
    for (const pixel of this.places) {
      const from = 4 * ((found[2 * pixel + 1] + old.top) * width + found[2 * pixel] + old.left);
      for (let c = 0; c < 4; c++) data[4 * pixel + c] = original[from + c];
    }
  }

  /** Compares the surroundings of a pixel with those of a place in the old picture. Stops at `most`. */
  private difference(pixel: number, column: number, row: number, most: number): number {
    const { original, old } = this;
    const { width, height, data } = this.extended;
    const [x, y] = [pixel % width, Math.floor(pixel / width)];
    let sum = 0;
    for (let dy = -REACH; dy <= REACH; dy++) {
      if (y + dy < 0 || y + dy >= height) continue;
      for (let dx = -REACH; dx <= REACH; dx++) {
        if (x + dx < 0 || x + dx >= width) continue;
        const here = 4 * ((y + dy) * width + x + dx);
        const there = 4 * ((row + dy + old.top) * width + column + dx + old.left);
        for (let c = 0; c < 3; c++) sum += (data[here + c] - original[there + c]) ** 2;
      }
      if (sum >= most) return sum;
    }
    return sum;
  }
}
