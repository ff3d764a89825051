import type { Components } from './merge-regions';

/** How far above its letter a dot stands, by its own height. */
const MOST_GAP = 2.5;
/** By how much a dot and the stem below it may differ in width, and how much wider than high a dot may be. */
const MOST_RATIO = 2.2;
/** Of the box around it, a dot fills more than a scratch. */
const LEAST_FILLED = 0.5;
/** How much larger than its dot a stem is. */
const LEAST_STEM = 1.5;
/** Of a picture, the paper between small letters is more than this: specks of photos lie on smaller areas. */
const LEAST_PAPER = 0.2;
/** Grain may touch a dot, but more of what lies above and below it is ground. */
const MOST_OTHERS = 0.3;
/** How far apart the two dots of an ö are, by their width. */
const MOST_APART = 4;

interface Speck {
  id: number;
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/**
 * The areas below a size that are no noise but belong to small lettering: a dot close above a stem of its own colour that is
 * about as wide, or below it as that of an exclamation mark, or two alike beside each other above one letter. So does the
 * stem, where it is as small itself.
 */
export function letterDots(
  components: Components,
  width: number,
  minArea: number,
  least: number,
): Set<number> {
  const { area } = components;
  const dots = new Set<number>();
  const pairs: { speck: Speck; letter: number }[] = [];
  for (const speck of specks(components, width, minArea, least))
    for (const step of [1, -1] as const) {
      const stem = stemBeside(components, width, speck, step);
      if (!stem || area[stem.id] < LEAST_STEM * area[speck.id]) continue;
      const wide = speck.x1 - speck.x0;
      if (stem.width <= MOST_RATIO * wide + 1 && wide <= MOST_RATIO * stem.width + 1)
        dots.add(speck.id).add(stem.id);
      else if (step > 0) pairs.push({ speck, letter: stem.id });
    }
  for (const [i, { speck, letter }] of pairs.entries())
    for (const other of pairs.slice(i + 1)) {
      if (other.speck.y0 > speck.y1) break;
      const apart = Math.abs(other.speck.x0 - speck.x0);
      if (other.letter === letter && apart <= MOST_APART * (speck.x1 - speck.x0))
        dots.add(speck.id).add(other.speck.id);
    }
  return dots;
}

/** What stands below a speck, or above it, on the same ground and in its colour, with its width there. */
function stemBeside(
  { comp, label, area }: Components,
  width: number,
  { id, x0, y0, x1, y1 }: Speck,
  step: 1 | -1,
): { id: number; width: number } | null {
  const height = comp.length / width;
  const [start, behind] = step > 0 ? [y1, y0 - 1] : [y0 - 1, y1];
  if (Math.min(start, behind) < 0 || Math.max(start, behind) >= height) return null;
  const middle = (x0 + x1) >> 1;
  const half = (x1 - x0) >> 1;
  const ground = comp[behind * width + middle];
  if (area[ground] < LEAST_PAPER * comp.length) return null;
  let others = 0;
  for (let x = x0; x < x1; x++)
    for (const row of [start, behind]) if (comp[row * width + x] !== ground) others++;
  if (others > MOST_OTHERS * 2 * (x1 - x0)) return null;
  const most = Math.ceil(MOST_GAP * (y1 - y0));
  // The dots of a U stand between its stems.
  for (const x of [middle, x0, x1 - 1, x0 - half, x1 - 1 + half]) {
    if (x < 0 || x >= width) continue;
    let y = start;
    while (y >= 0 && y < height && Math.abs(y - start) < most && comp[y * width + x] === ground) y += step;
    const found = comp[y * width + x];
    if (y === start || found === undefined || found === id || label[found] !== label[id]) continue;
    // The first row may be no more than the rounding of a corner.
    const row = comp[(y + step) * width + x] === found ? (y + step) * width : y * width;
    let [left, right] = [x, x + 1];
    while (left > 0 && comp[row + left - 1] === found) left--;
    while (right < width && comp[row + right] === found) right++;
    return { id: found, width: right - left };
  }
  return null;
}

/** The small areas that are about as wide as high, from the top. */
function specks({ comp, area, count }: Components, width: number, minArea: number, least: number): Speck[] {
  const places = new Int32Array(count).fill(-1);
  const found: Speck[] = [];
  for (let pixel = 0, x = 0, y = 0; pixel < comp.length; pixel++) {
    const id = comp[pixel];
    if (area[id] < minArea && area[id] >= least) {
      if (places[id] < 0) places[id] = found.push({ id, x0: x, y0: y, x1: x, y1: y }) - 1;
      const speck = found[places[id]];
      if (x < speck.x0) speck.x0 = x;
      if (x >= speck.x1) speck.x1 = x + 1;
      speck.y1 = y + 1;
    }
    if (++x === width) {
      x = 0;
      y++;
    }
  }
  return found.filter(({ id, x0, y0, x1, y1 }) => {
    const [w, h] = [x1 - x0, y1 - y0];
    return w <= MOST_RATIO * h && h <= MOST_RATIO * w && area[id] >= LEAST_FILLED * w * h;
  });
}
