import { encodeSrgb, unit } from '../../engines/color/icc/color-math';
import { type Overprints, printDots } from '../../engines/color/icc/overprints';
import { withoutBlack } from '../../engines/color/icc/press-inks';
import { dotArea } from '../../engines/color/icc/press-models';
import {
  BLACK_EDGE,
  completeLook,
  type OwnInks,
  type ProofLook,
  SHADOW_SLACK,
  type SpotLayer,
} from './plate-look';

/** Fills `out` with what the table has for a colour of bytes, 0 to 1. */
export type SampleLut = (r: number, g: number, b: number, out: number[]) => void;

/**
 * Shows pixels as they would be printed, in place. Does what the graphics card does elsewhere (`proof-gpu.ts`), and
 * quickly enough for a million and a half of them in a frame or two: 64 levels of each channel choose what was worked
 * out before, to which the eye sees no difference.
 */
export function separationsCpu(
  pixels: Uint8ClampedArray,
  look: ProofLook<Uint8ClampedArray>,
  sample: SampleLut,
  width = pixels.length / 4,
): Uint8ClampedArray {
  const { mode, single, own, spots, gain } = completeLook(look);
  const isPrint = mode === 'separations' && single < 0;
  if (mode === 'separations' && single >= 4) return showPlate(pixels, spots[single - 4]?.coverage);
  const inks = printedColors(look, sample);
  const printed = isPrint ? spots.filter(({ show }) => show) : [];
  if (isPrint && (printed.length || own.cmy || own.k))
    return printApart(pixels, inks, { own, spots: printed, width, showsBlack: completeLook(look).show[3] });
  lookUp(pixels, inks, mode === 'proof');
  const alone = single < 0 ? null : single < 3 ? own.cmy : own.k;
  return alone ? addToPlate(pixels, alone, { channel: single % 3, gain }) : pixels;
}

const ENTRIES = 1 << 18;

/**
 * What the process inks make of each colour, found when it first occurs. Colours are numbered in that order: those of a
 * picture then lie close together, and little memory has to be fetched for the first frame.
 */
interface PrintedColors {
  key: string;
  sample: SampleLut;
  overprints: Overprints;
  /** What areas of the four inks leave of the light. */
  print(areas: ArrayLike<number>, out: number[]): void;
  isByProfile: boolean;
  /** The number of each colour, from 1 on; 0 where it hasn't occurred. */
  numbers: Uint32Array;
  /** Which part of the paper each of the four inks covers; only for prints. */
  areas: Float32Array;
  /** The area of each amount of each ink, that of hidden ones being 0. */
  areaOf: Float32Array;
  /** Red, green and blue of the light that is left. */
  light: Float32Array;
  byteOf: Uint8Array;
  /** The bytes that are shown where no spot ink is. */
  shown: Uint32Array;
  /** Finds a colour that hasn't occurred before, and answers its number. */
  find(entry: number): number;
}

/** The same look is asked for in frame after frame, some by a proof and then by the plates over it. */
const last = new Map<ProofLook['mode'], PrintedColors>();

function printedColors(look: ProofLook<Uint8ClampedArray>, sample: SampleLut): PrintedColors {
  const { mode, show, overprints, profile, gain, blackRel, single } = completeLook(look);
  const press = profile?.transform.key ?? Array.from(overprints);
  const key = JSON.stringify([mode, show, press, gain, blackRel, single]);
  const known = last.get(mode);
  if (known?.key === key && known.sample === sample) return known;
  const numbers = new Uint32Array(ENTRIES);
  const light = new Float32Array(3 * (ENTRIES + 1));
  const shown = new Uint32Array(ENTRIES + 1);
  const isPrint = mode === 'separations' && single < 0;
  const areas = new Float32Array(isPrint ? 4 * (ENTRIES + 1) : 0);
  const print: PrintedColors['print'] = profile
    ? (dots, out) => void profile.transform.fast(dots, out)
    : (dots, out) => printDots(overprints, dots, out);
  const areaOf = Float32Array.from({ length: 4 * AMOUNTS }, (_, i) =>
    show[Math.floor(i / AMOUNTS)] ? dotArea((i % AMOUNTS) / (AMOUNTS - 1), gain) : 0,
  );
  const byteOf = bytesOver(isPrint ? blackRel : [0, 0, 0]);
  const inks = [0, 0, 0, 0];
  const left = [0, 0, 0];
  let found = 0;
  const find = (entry: number): number => {
    const color = ++found;
    numbers[entry] = color;
    sample(widened(entry >> 12), widened(entry >> 6), widened(entry), inks);
    if (mode === 'proof') for (let t = 0; t < 3; t++) left[t] = unit(inks[t]);
    else if (single >= 0) left.fill(1 - dotArea(inks[single], gain));
    else {
      for (let ink = 0; ink < 4; ink++)
        areas[4 * color + ink] = areaOf[ink * AMOUNTS + ((inks[ink] * 255 + 0.5) | 0)];
      print(areas.subarray(4 * color, 4 * color + 4), left);
    }
    let bytes = 255 << 24;
    for (let t = 0; t < 3; t++) {
      light[3 * color + t] = left[t];
      bytes |= byteOf[t * LIGHTS + ((left[t] * (LIGHTS - 1) + 0.5) | 0)] << (8 * t);
    }
    shown[color] = bytes;
    return color;
  };
  const colors: PrintedColors = {
    ...{ key, sample, overprints, print, isByProfile: !!profile },
    ...{ numbers, areas, areaOf, byteOf, light, shown, find },
  };
  last.set(mode, colors);
  return colors;
}

/** As many amounts of an ink as a plate tells apart. */
const AMOUNTS = 256;

/** The nearest of the 64 levels for each byte, and back. */
const LEVEL_OF = Uint8Array.from({ length: 256 }, (_, byte) => Math.round((byte * 63) / 255));
const widened = (level: number): number => ((level & 63) * 255) / 63;

const LIGHTS = 1024;

/** The byte that shows an amount of light in each channel: the press's darkest black shows as black. */
const bytesOver = (black: readonly number[]): Uint8Array =>
  Uint8Array.from(
    { length: 3 * LIGHTS },
    (_, i) => 255 * withoutBlack((i % LIGHTS) / (LIGHTS - 1), black[Math.floor(i / LIGHTS)]) + 0.5,
  );

function lookUp(
  pixels: Uint8ClampedArray,
  { numbers, shown, find }: PrintedColors,
  keepsAlpha: boolean,
): Uint8ClampedArray {
  const words = wordsOf(pixels);
  for (let i = 0; i < words.length; i++) {
    const word = words[i];
    const entry = entryOf(word);
    const bytes = shown[numbers[entry] || find(entry)];
    words[i] = keepsAlpha ? (bytes & 0xffffff) | (word & 0xff000000) : bytes;
  }
  return pixels;
}

/** Where the colour of a pixel stands, red being its lowest byte. */
const entryOf = (word: number): number =>
  (LEVEL_OF[word & 255] << 12) | (LEVEL_OF[(word >> 8) & 255] << 6) | LEVEL_OF[(word >> 16) & 255];

interface PlatesApart {
  own: OwnInks<Uint8ClampedArray>;
  spots: readonly SpotLayer<Uint8ClampedArray>[];
  /** Of a row, in pixels. */
  width: number;
  showsBlack: boolean;
}

/** Prints what has plates of its own over the converted colours. Written out, since each pixel passes here. */
function printApart(
  pixels: Uint8ClampedArray,
  { numbers, light, shown, areas, areaOf, byteOf, overprints, print, isByProfile, find }: PrintedColors,
  { own, spots, width, showsBlack }: PlatesApart,
): Uint8ClampedArray {
  const words = wordsOf(pixels);
  const cmy = own.cmy && wordsOf(own.cmy);
  const k = own.k && wordsOf(own.k);
  // The result takes the place of the converted colours.
  const others: OtherPlates = { converted: k ? copyOf(words) : words, cmy };
  const known = new Map<number, number[]>();
  const dots = [0, 0, 0, 0];
  /** Solid black, or the paper where that isn't shown. */
  const black = [0, 1, 2].map(t => encodeSrgb(overprints[(showsBlack ? 3 * 8 : 0) + t]));
  /** The last pixel with ink, away from edges: most ink is in areas of one colour. */
  let [colorBefore, cmyBefore, kBefore, bytesBefore] = [0, 0, 0, 0];
  /**
   * What own ink leaves over a colour; on the edge of black, on the part of the pixel beside that, where the plate has this
   * much `ground`.
   */
  const printed = (color: number, cmyPaper: number, kPaper: number, ground: number): readonly number[] => {
    // A gradient has its colours again and again.
    const key = (color * 2 ** 24 + (cmyPaper & 0xffffff)) * 4 + (kPaper === 255 ? 0 : 1) + (ground ? 2 : 0);
    const before = known.get(key);
    if (before?.[3] === kPaper && before[4] === ground) return before;
    const part = ground ? kPaper / ground : 1;
    for (let ink = 0; ink < 4; ink++) {
      const paper = ink < 3 ? (cmyPaper >> (8 * ink)) & 255 : ground || kPaper;
      const area = areaOf[ink * AMOUNTS + 255 - paper];
      const own = ink < 3 ? Math.min(1, area / part) : area;
      const other = Math.min(1, areas[4 * color + ink] / part);
      // Files add up what both print; dots that are laid over each other cover less.
      dots[ink] = isByProfile ? Math.min(1, other + own) : other + own - other * own;
    }
    const left = [0, 0, 0, kPaper, ground];
    print(dots, left);
    known.set(key, left);
    return left;
  };
  /** How light the black plate is beside a black shape whose edge a pixel lies on; 0 for any other pixel. */
  const groundAt = (i: number, kPaper: number): number => {
    const column = i % width;
    const isInside = column > 1 && column < width - 2 && i >= 2 * width && i + 2 * width < words.length;
    if (!isInside) return 0;
    return Math.max(groundAlong(k!, others, i, 1, kPaper), groundAlong(k!, others, i, width, kPaper));
  };
  for (let i = 0; i < words.length; i++) {
    const entry = entryOf(words[i]);
    const color = numbers[entry] || find(entry);
    const cmyPaper = cmy ? cmy[i] : PAPER;
    const kPaper = k ? k[i] & 255 : 255;
    const isPlain = cmyPaper === PAPER && kPaper === 255;
    if (isPlain && !spots.length) {
      words[i] = shown[color];
      continue;
    }
    const ground = kPaper > 0 && kPaper < 255 ? groundAt(i, kPaper) : 0;
    const isSame = color === colorBefore && cmyPaper === cmyBefore && kPaper === kBefore;
    if (isSame && !ground && !spots.length) {
      words[i] = bytesBefore;
      continue;
    }
    words[i] = shown[color];
    let [r, g, b] = [light[3 * color], light[3 * color + 1], light[3 * color + 2]];
    if (!isPlain) [r, g, b] = printed(color, cmyPaper, kPaper, ground);
    const part = ground ? kPaper / ground : 1;
    let hasSpot = false;
    for (const { coverage, absorb } of spots) {
      const ink = Math.min(1, (1 - coverage[4 * i] / 255) / part);
      if (!ink) continue;
      hasSpot = true;
      r *= 1 - ink * absorb[0];
      g *= 1 - ink * absorb[1];
      b *= 1 - ink * absorb[2];
    }
    if (isPlain && !hasSpot) continue;
    if (ground) [r, g, b] = [r, g, b].map((light, t) => beside(light, part, black[t]));
    pixels[4 * i] = byteOf[(r * (LIGHTS - 1) + 0.5) | 0];
    pixels[4 * i + 1] = byteOf[LIGHTS + ((g * (LIGHTS - 1) + 0.5) | 0)];
    pixels[4 * i + 2] = byteOf[2 * LIGHTS + ((b * (LIGHTS - 1) + 0.5) | 0)];
    if (!ground) [colorBefore, cmyBefore, kBefore, bytesBefore] = [color, cmyPaper, kPaper, words[i]];
  }
  return pixels;
}

/** The same in a row or a column, in which neighbours are one `step` apart. */
function groundAlong(k: Uint32Array, others: OtherPlates, i: number, step: number, kPaper: number): number {
  const [near, far] = [k[i - step] & 255, k[i - 2 * step] & 255];
  if (Math.abs(near - kPaper) <= BLACK_EDGE && Math.abs(far - kPaper) <= BLACK_EDGE) return 0;
  const [next, last] = [k[i + step] & 255, k[i + 2 * step] & 255];
  if (Math.abs(next - kPaper) <= BLACK_EDGE && Math.abs(last - kPaper) <= BLACK_EDGE) return 0;
  const ground = Math.max(near, far, next, last);
  if (ground - kPaper <= BLACK_EDGE || isTint(near, far, kPaper) || isTint(next, last, kPaper)) return 0;
  const beside = near === ground ? -1 : far === ground ? -2 : next === ground ? 1 : 2;
  const there = lightOf(others, i + beside * step);
  const missing = (3 - there) * (1 - kPaper / ground);
  return lightOf(others, i) - there < 0.5 * missing - SHADOW_SLACK ? 0 : ground;
}

/** Whether a shape that goes on beside its edge is of less than solid black: its dots are mixed with what lies beneath. */
const isTint = (near: number, far: number, kPaper: number): boolean =>
  near < kPaper && Math.min(near, far) > BLACK_EDGE && Math.abs(near - far) <= BLACK_EDGE;

/** The last copy: fresh memory for each frame would take longer than filling it. */
let copied = new Uint32Array(0);

function copyOf(words: Uint32Array): Uint32Array {
  if (copied.length !== words.length) copied = new Uint32Array(words.length);
  copied.set(words);
  return copied;
}

/** How light the plates of other colours are, all channels together. */
function lightOf({ converted, cmy }: OtherPlates, i: number): number {
  const sum = (word: number) => ((word & 255) + ((word >> 8) & 255) + ((word >> 16) & 255)) / 255;
  return sum(converted[i]) - (cmy ? 3 - sum(cmy[i]) : 0);
}

interface OtherPlates {
  converted: Uint32Array;
  cmy: Uint32Array | null;
}

/** A channel of a pixel, of which a part has one value and the rest another: mixed as the canvas smooths edges. */
const beside = (value: number, part: number, rest: number): number => part * value + (1 - part) * rest;

/** A pixel without any ink. */
const PAPER = 0xffffffff;

const wordsOf = ({ buffer, byteOffset, length }: Uint8ClampedArray): Uint32Array =>
  new Uint32Array(buffer, byteOffset, length >> 2);

/** Adds own ink values to the plate of one process ink, which is shown in gray. */
function addToPlate(
  pixels: Uint8ClampedArray,
  own: Uint8ClampedArray,
  { channel, gain }: { channel: number; gain: number },
): Uint8ClampedArray {
  const areas = Float32Array.from({ length: AMOUNTS }, (_, paper) => 255 * dotArea(1 - paper / 255, gain));
  for (let i = 0; i < pixels.length; i += 4)
    pixels[i] = pixels[i + 1] = pixels[i + 2] = pixels[i] - areas[own[i + channel]];
  return pixels;
}

/** A spot ink's plate is gray already. */
function showPlate(pixels: Uint8ClampedArray, coverage: Uint8ClampedArray | undefined): Uint8ClampedArray {
  for (let i = 0; i < pixels.length; i += 4) {
    pixels[i] = pixels[i + 1] = pixels[i + 2] = coverage ? coverage[i] : 255;
    pixels[i + 3] = 255;
  }
  return pixels;
}
