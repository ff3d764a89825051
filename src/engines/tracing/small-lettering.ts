import type { RasterImage } from '../../base/raster-image';
import { gaussianBlur } from '../filters/gaussian-blur';
import { isMixOf } from './dissolve-fringes';
import { type Components, labelComponents } from './merge-regions';
import { luma709, type Rgb8 } from './oklab';

/** The share of a page that is as bright as its paper, and how much brighter or darker that may be: photos have no paper. */
const LEAST_PAPER = 0.55;
const GRAIN = 10;
/** What differs from the paper by less is its grain. */
const FAINTEST = 24;
/** The highest words whose dots may be as small as noise, and the least that a word covers, in pixels of the picture. */
const HIGHEST = 60;
const LEAST_WORD = 60;
/** Of the small things on a page with lettering, more than this share are words: drawings have strokes that look like one. */
const LEAST_LETTERED = 0.25;
/** How far printers and lenses smear ink, in pixels of the picture. */
const SMEAR = 1.1;
/** Thin letters and dots show less of their ink than bold ones, and pictures keep more of their brightness than of their hue. */
const OF_WORDS = { share: 0.5, unlike: 0.045 };
const OF_DOTS = { share: 0.3, unlike: 0.12 };
/** What a pixel has of its ink at the edge of a letter: thin strokes and dots get less of it than bold ones. */
const HALF = 0.42;
/** The strokes of small letters with the blur around them are hardly wider than this on average, in pixels of the picture. */
const WIDEST_STROKE = 10;
/** How far a comma is from its word, and a dot above or below it, by the height of the word. */
const MOST_BESIDE = 0.5;
const MOST_ABOVE = 0.3;

/** A picture whose small lettering is as it was printed. */
export interface Lettering {
  image: RasterImage;
  /** Marks the pixels of words: nothing there is noise, however small. */
  words: Uint8Array;
}

/** Something on the paper with the blur around it. */
interface Word {
  pixels: Int32Array;
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

interface Ink {
  color: Rgb8;
  /** By how much its brightness differs from that of the paper: as the scan shows it, and as it was before it was blurred. */
  seen: number;
  printed: number;
}

/** How the brightness of each pixel differs from that of the paper: as the picture has it, and without blur. */
interface Depths {
  depth: Float32Array;
  sharp: Float32Array;
}

/**
 * Gives the small lettering on a page the one ink and the sharp edges with which it was printed: in a scan, its dots, counters
 * and thin strokes are hardly darker than the blurred edges around them. Answers nothing for pictures without any.
 */
export function restoreLettering(
  image: RasterImage,
  scale: number,
  /** Inks have the colour that the scan shows, or the deeper one that they had before they were blurred. */
  inkAs: 'seen' | 'printed' = 'seen',
): Lettering | null {
  const { width } = image;
  const depth = brightnessOf(image);
  const paper = paperOf(image, depth);
  if (!paper) return null;
  const brightness = luma709(paper.r, paper.g, paper.b);
  for (let i = 0; i < depth.length; i++) depth[i] = depth[i] < 0 ? 0 : Math.abs(depth[i] - brightness);
  if (!isBlurred(depth)) return null;
  const all = findWords(depth, width, HIGHEST * scale).filter(({ pixels }) => pixels.length >= scale * scale);
  const isLarge = ({ pixels }: Word) => pixels.length >= LEAST_WORD * scale * scale;
  const large = all.filter(word => isLarge(word) && hasThinStrokes(word, depth, width, scale));
  if (!large.length) return null;
  const depths = {
    depth,
    sharp: withoutSmear(depth, width, SMEAR * scale, Math.max(brightness, 255 - brightness)),
  };
  const data = image.data.slice();
  const words = new Uint8Array(depth.length);
  const inks: Ink[] = [];
  const restored: { word: Word; ink: Ink }[] = [];
  const restore = (word: Word, ink: Ink, own: Ink) => {
    restored.push({ word, ink });
    for (const i of word.pixels) words[i] = 1;
    const halo = Math.ceil(2 * scale);
    const ground = groundOf(word, image, depth, 2 * halo) ?? paper;
    clearAround(word, { ...image, data }, depth, halo, ground);
    const color = inkAs === 'seen' ? ink.color : mixed(paper, ink.color, ink.printed / ink.seen);
    for (const i of word.pixels) paint(data, i, depths.sharp[i] > HALF * own.printed ? color : ground);
  };
  for (const word of large) {
    const own = inkOf(word, image, depths);
    if (!hasOneInk(word, image, paper, own)) continue;
    let ink = inks.find(other => areOne(own, other, paper, OF_WORDS));
    if (!ink) {
      ink = own;
      inks.push(ink);
    }
    restore(word, ink, own);
  }
  for (const speck of all) {
    if (isLarge(speck)) continue;
    const beside = restored.find(({ word }) => belongsTo(speck, word));
    if (!beside) continue;
    const own = inkOf(speck, image, depths);
    if (areOne(own, beside.ink, paper, OF_DOTS)) restore(speck, beside.ink, own);
  }
  if (restored.length < LEAST_LETTERED * all.length) return null;
  return { image: { ...image, data }, words };
}

/** The small areas that belong to words: dots, commas, thin letters and the holes in others. */
export function partsOfWords(
  { comp, area }: Components,
  words: Uint8Array,
  minArea: number,
  least: number,
): Set<number> {
  const parts = new Set<number>();
  for (let i = 0; i < comp.length; i++)
    if (words[i] && area[comp[i]] < minArea && area[comp[i]] >= least) parts.add(comp[i]);
  return parts;
}

function hasThinStrokes({ pixels }: Word, depth: Float32Array, width: number, scale: number): boolean {
  let edges = 0;
  for (const i of pixels)
    for (const at of [i - width, i - 1, i + 1, i + width]) if (!(depth[at] > FAINTEST)) edges++;
  return 2 * pixels.length <= WIDEST_STROKE * scale * edges;
}

/** Whether all of a word is paper, ink or a mix of both, as some sixty of its pixels tell. */
function hasOneInk({ pixels }: Word, { data }: RasterImage, paper: Rgb8, { color }: Ink): boolean {
  let [asked, others] = [0, 0];
  for (let n = 0; n < pixels.length; n += Math.ceil(pixels.length / 60)) {
    const at = 4 * pixels[n];
    asked++;
    if (!isMixOf({ r: data[at], g: data[at + 1], b: data[at + 2] }, paper, color, OF_DOTS.unlike)) others++;
  }
  return others <= asked / 4;
}

/** Whether a speck is where words have dots, commas and the like. */
function belongsTo(speck: Word, word: Word): boolean {
  const height = word.y1 - word.y0;
  const beside = Math.max(speck.x0 - word.x1, word.x0 - speck.x1);
  const above = Math.max(speck.y0 - word.y1, word.y0 - speck.y1);
  return beside < MOST_BESIDE * height && above < MOST_ABOVE * height;
}

const mixed = (from: Rgb8, to: Rgb8, share: number): Rgb8 => ({
  r: from.r + share * (to.r - from.r),
  g: from.g + share * (to.g - from.g),
  b: from.b + share * (to.b - from.b),
});

function paint(data: Uint8ClampedArray, i: number, { r, g, b }: Rgb8): void {
  data[4 * i] = r;
  data[4 * i + 1] = g;
  data[4 * i + 2] = b;
}

/** Gives the paper around a word the colour that it has farther away: the last of the blur would else be a ring of its own. */
function clearAround(
  { pixels }: Word,
  { data, width }: RasterImage,
  depth: Float32Array,
  halo: number,
  ground: Rgb8,
): void {
  for (const i of pixels) {
    if ([i - 1, i + 1, i - width, i + width].every(at => depth[at] > FAINTEST)) continue;
    const x = i % width;
    const [left, right] = [Math.min(x, halo), Math.min(width - 1 - x, halo)];
    for (let row = i - halo * width; row <= i + halo * width; row += width)
      for (let at = row - left; at <= row + right; at++) if (depth[at] <= FAINTEST) paint(data, at, ground);
  }
}

/** What the paper around a word looks like, beyond the blur of its letters. */
function groundOf(
  { pixels }: Word,
  { data, width }: RasterImage,
  depth: Float32Array,
  reach: number,
): Rgb8 | null {
  const around: number[] = [];
  let sum = 0;
  for (const i of pixels)
    for (const at of [i - reach * width, i - reach, i + reach, i + reach * width]) {
      if (!(depth[at] <= FAINTEST)) continue;
      around.push(at);
      sum += depth[at];
    }
  let [r, g, b, count] = [0, 0, 0, 0];
  for (const i of around) {
    if (depth[i] * around.length > sum) continue;
    r += data[4 * i];
    g += data[4 * i + 1];
    b += data[4 * i + 2];
    count++;
  }
  return count ? { r: r / count, g: g / count, b: b / count } : null;
}

/** Whether two inks are one, of which the paler shows at least a share and may look a little unlike the other. */
function areOne(a: Ink, b: Ink, paper: Rgb8, { share, unlike }: typeof OF_WORDS): boolean {
  const [less, more] = a.seen < b.seen ? [a, b] : [b, a];
  return less.seen >= share * more.seen && isMixOf(less.color, paper, more.color, unlike);
}

/** The brightness of each pixel, −1 where nothing shows. */
function brightnessOf({ data }: RasterImage): Float32Array {
  const all = new Float32Array(data.length / 4);
  for (let i = 0, at = 0; i < all.length; i++, at += 4)
    all[i] = data[at + 3] < 128 ? -1 : luma709(data[at], data[at + 1], data[at + 2]);
  return all;
}

/** The colour of the ground that most of a page shows; nothing for other pictures. */
function paperOf({ data }: RasterImage, brightness: Float32Array): Rgb8 | null {
  const counts = new Int32Array(256 + 2 * GRAIN);
  for (let i = 0; i < brightness.length; i++)
    if (brightness[i] >= 0) counts[Math.round(brightness[i]) + GRAIN]++;
  let [most, commonest] = [0, 0];
  for (let value = 0; value < 256; value++) {
    let count = 0;
    for (let near = 0; near <= 2 * GRAIN; near++) count += counts[value + near];
    if (count > most) [most, commonest] = [count, value];
  }
  if (most < LEAST_PAPER * brightness.length) return null;
  let [r, g, b, count] = [0, 0, 0, 0];
  for (let i = 0; i < brightness.length; i++) {
    if (Math.abs(brightness[i] - commonest) > GRAIN) continue;
    r += data[4 * i];
    g += data[4 * i + 1];
    b += data[4 * i + 2];
    count++;
  }
  return { r: r / count, g: g / count, b: b / count };
}

/** Whether more than a few pixels lie between paper and ink: drawings without any are as sharp as they can be. */
function isBlurred(depth: Float32Array): boolean {
  let deepest = 0;
  for (let i = 0; i < depth.length; i++) if (depth[i] > deepest) deepest = depth[i];
  let [mixed, inked] = [0, 0];
  for (let i = 0; i < depth.length; i++) {
    if (depth[i] > 0.8 * deepest) inked++;
    else if (depth[i] > FAINTEST) mixed++;
  }
  return mixed > inked / 20;
}

/** Everything on the paper that is lower than `highest`; the largest first. */
function findWords(depth: Float32Array, width: number, highest: number): Word[] {
  const marks = new Int32Array(depth.length);
  for (let i = 0; i < depth.length; i++) marks[i] = Number(depth[i] > FAINTEST);
  const { comp, count, label, area } = labelComponents(marks, width, depth.length / width);
  const y0 = new Int32Array(count).fill(-1);
  const y1 = new Int32Array(count);
  const x0 = new Int32Array(count).fill(width);
  const x1 = new Int32Array(count);
  for (let i = 0, x = 0, y = 0; i < comp.length; i++) {
    const id = comp[i];
    if (y0[id] < 0) y0[id] = y;
    y1[id] = y + 1;
    if (x < x0[id]) x0[id] = x;
    if (x >= x1[id]) x1[id] = x + 1;
    if (++x === width) {
      x = 0;
      y++;
    }
  }
  const words: (Word | undefined)[] = Array.from(area, (size, id) =>
    label[id] && y1[id] - y0[id] < highest
      ? { pixels: new Int32Array(size), x0: x0[id], y0: y0[id], x1: x1[id], y1: y1[id] }
      : undefined,
  );
  const filled = new Int32Array(count);
  for (let i = 0; i < comp.length; i++) {
    const word = marks[i] ? words[comp[i]] : undefined;
    if (word) word.pixels[filled[comp[i]]++] = i;
  }
  return words.filter(word => word !== undefined).sort((a, b) => b.pixels.length - a.pixels.length);
}

/** Takes back most of a blur, as far as the grain allows. Nothing is deeper than black or white. */
function withoutSmear(depth: Float32Array, width: number, smear: number, deepest: number): Float32Array {
  const sharp = depth.slice();
  for (let round = 0; round < 3; round++) {
    const blurred = gaussianBlur(sharp, width, depth.length / width, smear);
    for (let i = 0; i < sharp.length; i++)
      sharp[i] = Math.min(deepest, Math.max(0, sharp[i] + 1.2 * (depth[i] - blurred[i])));
  }
  return sharp;
}

/** The ink that the deepest tenth of a word shows. */
function inkOf({ pixels }: Word, { data }: RasterImage, { depth, sharp }: Depths): Ink {
  const counts = new Int32Array(256);
  for (const i of pixels) counts[Math.round(depth[i])]++;
  let least = 255;
  for (let count = counts[least]; count < pixels.length / 10; count += counts[least]) least--;
  let [r, g, b, seen, printed, count] = [0, 0, 0, 0, 0, 0];
  for (const i of pixels) {
    if (Math.round(depth[i]) < least) continue;
    r += data[4 * i];
    g += data[4 * i + 1];
    b += data[4 * i + 2];
    seen += depth[i];
    printed += sharp[i];
    count++;
  }
  return {
    color: { r: r / count, g: g / count, b: b / count },
    seen: seen / count,
    printed: printed / count,
  };
}
