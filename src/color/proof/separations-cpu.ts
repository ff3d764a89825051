import { unit } from '../icc/color-math';
import { completeLook, type OwnInks, type ProofLook, type SpotLayer } from './plate-look';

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
): Uint8ClampedArray {
  const { mode, single, own, spots, blackRel, gain } = completeLook(look);
  const isPrint = mode === 'separations' && single < 0;
  if (mode === 'separations' && single >= 4) return showPlate(pixels, spots[single - 4]?.coverage);
  const inks = printedColors(look, sample);
  const printed = isPrint ? spots.filter(({ show }) => show) : [];
  if (isPrint && (printed.length || own.cmy || own.k))
    return printApart(pixels, inks, { own, spots: printed }, blackRel);
  lookUp(pixels, inks, mode === 'proof');
  const alone = single < 0 ? null : single < 3 ? own.cmy : own.k;
  return alone ? addToPlate(pixels, alone, { channel: single % 3, gain }) : pixels;
}

/** How much of the paper a dot covers once it is printed. */
const dotArea = (dot: number, gain: number): number => unit(dot + gain * 4 * dot * (1 - dot));

const ENTRIES = 1 << 18;

/** What the process inks make of each colour, found when it first occurs. */
interface PrintedColors {
  key: string;
  sample: SampleLut;
  /** Red, green and blue of the light that is left. */
  light: Float32Array;
  /** The bytes that are shown where no spot ink is; 0 where nothing was found yet. */
  shown: Uint32Array;
  /** What each amount of each process ink lets through; only for prints. */
  passed: Float32Array;
  /** Finds an entry. */
  find(entry: number): void;
}

/** The same look is asked for in frame after frame. */
let last: PrintedColors | null = null;

function printedColors(look: ProofLook<Uint8ClampedArray>, sample: SampleLut): PrintedColors {
  const { mode, show, absorb, gain, blackRel, single } = completeLook(look);
  const key = JSON.stringify([mode, show, absorb, gain, blackRel, single]);
  if (last?.key === key && last.sample === sample) return last;
  const light = new Float32Array(3 * ENTRIES);
  const shown = new Uint32Array(ENTRIES);
  const area = (dot: number) => dotArea(dot, gain);
  const isPrint = mode === 'separations' && single < 0;
  const black = isPrint ? blackRel : [0, 0, 0];
  const passed = isPrint ? lightThroughInks(show, absorb, area) : new Float32Array(0);
  const inks = [0, 0, 0, 0];
  const find = (entry: number): void => {
    sample(widened(entry >> 12), widened(entry >> 6), widened(entry), inks);
    let bytes = 255 << 24;
    for (let t = 0; t < 3; t++) {
      let value = 1;
      if (mode === 'proof') value = unit(inks[t]);
      else if (single >= 0) value = 1 - area(inks[single]);
      else
        for (let ink = 0; ink < 4; ink++)
          value *= passed[(3 * ink + t) * AMOUNTS + ((inks[ink] * 255 + 0.5) | 0)];
      light[3 * entry + t] = value;
      bytes |= (255 * withoutBlack(value, black[t]) + 0.5) << (8 * t);
    }
    shown[entry] = bytes;
  };
  last = { key, sample, light, shown, passed, find };
  return last;
}

/** As many amounts of an ink as a plate tells apart. */
const AMOUNTS = 256;

/** What each amount of each ink lets through of red, green and blue. */
function lightThroughInks(
  show: readonly boolean[],
  absorb: readonly (readonly number[])[],
  area: (dot: number) => number,
): Float32Array {
  const passed = new Float32Array(4 * 3 * AMOUNTS).fill(1);
  for (let i = 0; i < passed.length; i++) {
    const channel = Math.floor(i / AMOUNTS);
    const ink = Math.floor(channel / 3);
    if (show[ink]) passed[i] -= area((i % AMOUNTS) / (AMOUNTS - 1)) * absorb[ink][channel % 3];
  }
  return passed;
}

/** The nearest of the 64 levels for each byte, and back. */
const LEVEL_OF = Uint8Array.from({ length: 256 }, (_, byte) => Math.round((byte * 63) / 255));
const widened = (level: number): number => ((level & 63) * 255) / 63;

/** The press's darkest black shows as black. */
const withoutBlack = (light: number, black: number): number =>
  unit((light - black) / Math.max(0.0001, 1 - black));

function lookUp(
  pixels: Uint8ClampedArray,
  { shown, find }: PrintedColors,
  keepsAlpha: boolean,
): Uint8ClampedArray {
  const words = wordsOf(pixels);
  for (let i = 0; i < words.length; i++) {
    const word = words[i];
    const entry = entryOf(word);
    if (!shown[entry]) find(entry);
    words[i] = keepsAlpha ? (shown[entry] & 0xffffff) | (word & 0xff000000) : shown[entry];
  }
  return pixels;
}

/** Where the colour of a pixel stands, red being its lowest byte. */
const entryOf = (word: number): number =>
  (LEVEL_OF[word & 255] << 12) | (LEVEL_OF[(word >> 8) & 255] << 6) | LEVEL_OF[(word >> 16) & 255];

/** Prints what has plates of its own over the converted colours. Written out, since each pixel passes here. */
function printApart(
  pixels: Uint8ClampedArray,
  { light, shown, passed, find }: PrintedColors,
  { own, spots }: { own: OwnInks<Uint8ClampedArray>; spots: readonly SpotLayer<Uint8ClampedArray>[] },
  black: readonly number[],
): Uint8ClampedArray {
  const words = wordsOf(pixels);
  const cmy = own.cmy && wordsOf(own.cmy);
  const k = own.k && wordsOf(own.k);
  let [r, g, b] = [1, 1, 1];
  let entryBefore = -1;
  const print = (ink: number, paper: number) => {
    const at = 3 * ink * AMOUNTS + 255 - paper;
    r *= passed[at];
    g *= passed[at + AMOUNTS];
    b *= passed[at + 2 * AMOUNTS];
  };
  for (let i = 0; i < words.length; i++) {
    const entry = entryOf(words[i]);
    // Most ink is in areas of one colour.
    if (entry === entryBefore && cmy?.[i] === cmy?.[i - 1] && k?.[i] === k?.[i - 1] && !spots.length) {
      words[i] = words[i - 1];
      continue;
    }
    entryBefore = entry;
    if (!shown[entry]) find(entry);
    words[i] = shown[entry];
    r = g = b = 1;
    if (cmy && cmy[i] !== PAPER) {
      print(0, cmy[i] & 255);
      print(1, (cmy[i] >> 8) & 255);
      print(2, (cmy[i] >> 16) & 255);
    }
    if (k && k[i] !== PAPER) print(3, k[i] & 255);
    for (const { coverage, absorb } of spots) {
      const ink = 1 - coverage[4 * i] / 255;
      if (!ink) continue;
      r *= 1 - ink * absorb[0];
      g *= 1 - ink * absorb[1];
      b *= 1 - ink * absorb[2];
    }
    if (r === 1 && g === 1 && b === 1) continue;
    pixels[4 * i] = 255 * withoutBlack(light[3 * entry] * r, black[0]);
    pixels[4 * i + 1] = 255 * withoutBlack(light[3 * entry + 1] * g, black[1]);
    pixels[4 * i + 2] = 255 * withoutBlack(light[3 * entry + 2] * b, black[2]);
  }
  return pixels;
}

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
