import { unit } from '../../engines/color/icc/color-math';
import { dotArea } from '../../engines/color/icc/press-models';
import { completeLook, type ProofLook, type SpotLayer } from './plate-look';
import {
  bytesOfLight,
  LEVEL_OF,
  lightOfInks,
  overSpots,
  printPlates,
  widened,
  wordsOf,
} from './printed-plates-cpu';

/** Looks up a color given in bytes, and writes the result to `out` in values from 0 to 1. */
export type SampleLut = (r: number, g: number, b: number, out: number[]) => void;

/**
 * Converts pixels in place to their printed appearance. Must match the GPU code in `proof-gpu.ts`. Rounds to
 * 64 levels per channel and caches results, which is invisible and allows 1.5 million pixels in one or two
 * frames.
 */
export function separationsCpu(
  pixels: Uint8ClampedArray,
  look: ProofLook<Uint8ClampedArray>,
  sample: SampleLut,
): Uint8ClampedArray {
  const { mode, single, plates, spots, gain } = completeLook(look);
  if (mode === 'proof') return lookUp(pixels, printedColors(look, sample), true);
  if (single >= 4) return showPlate(pixels, spots[single - 4]?.coverage, 0);
  if (plates) return single < 0 ? printPlates(pixels, look) : showPlate(pixels, plates[single], gain);
  const colors = printedColors(look, sample);
  const shown = single < 0 ? spots.filter(({ show }) => show) : [];
  return shown.length ? printSpots(pixels, colors, shown) : lookUp(pixels, colors, false);
}

const ENTRIES = 1 << 18;

/**
 * Caches the printed appearance of colors. Colors are numbered in order of first use, which keeps those of an
 * image close together in memory.
 */
interface PrintedColors {
  key: string;
  sample: SampleLut;
  /** The number of each color, starting at 1. 0 if it isn't cached yet. */
  numbers: Uint32Array;
  /** The reflected light as RGB values. */
  light: Float32Array;
  /** The final pixel values. */
  shown: Uint32Array;
  bytesOf(r: number, g: number, b: number): number;
  /** Adds a color to the cache and returns its number. */
  find(entry: number): number;
}

/**
 * Consecutive frames usually have the same look. Kept by mode, since a frame can draw a proof and then plates
 * over it.
 */
const last = new Map<ProofLook['mode'], PrintedColors>();

function printedColors(look: ProofLook<Uint8ClampedArray>, sample: SampleLut): PrintedColors {
  const complete = completeLook(look);
  const { mode, show, overprints, profile, gain, blackRel, single } = complete;
  const press = profile?.transform.key ?? Array.from(overprints);
  const key = JSON.stringify([mode, show, press, gain, blackRel, single]);
  const known = last.get(mode);
  if (known?.key === key && known.sample === sample) return known;
  const numbers = new Uint32Array(ENTRIES);
  const light = new Float32Array(3 * (ENTRIES + 1));
  const shown = new Uint32Array(ENTRIES + 1);
  const print = lightOfInks(complete);
  const bytesOf = bytesOfLight(mode === 'separations' && single < 0 ? blackRel : [0, 0, 0]);
  const inks = [0, 0, 0, 0];
  const areas = [0, 0, 0, 0];
  const left = [0, 0, 0];
  let found = 0;
  const find = (entry: number): number => {
    const color = ++found;
    numbers[entry] = color;
    sample(widened(entry >> 12), widened(entry >> 6), widened(entry), inks);
    if (mode === 'proof') for (let t = 0; t < 3; t++) left[t] = unit(inks[t]);
    else if (single >= 0) left.fill(1 - dotArea(inks[single], gain));
    else {
      for (let ink = 0; ink < 4; ink++) areas[ink] = show[ink] ? dotArea(inks[ink], gain) : 0;
      print(areas, left);
    }
    light.set(left, 3 * color);
    shown[color] = bytesOf(left[0], left[1], left[2]);
    return color;
  };
  const colors: PrintedColors = { key, sample, numbers, light, shown, bytesOf, find };
  last.set(mode, colors);
  return colors;
}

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

/** Returns the index of a pixel's color. Red is the lowest byte. */
const entryOf = (word: number): number =>
  (LEVEL_OF[word & 255] << 12) | (LEVEL_OF[(word >> 8) & 255] << 6) | LEVEL_OF[(word >> 16) & 255];

/** Like `lookUp`, with spot inks on top of the converted colors. */
function printSpots(
  pixels: Uint8ClampedArray,
  { numbers, light, bytesOf, find }: PrintedColors,
  spots: readonly SpotLayer<Uint8ClampedArray>[],
): Uint8ClampedArray {
  const words = wordsOf(pixels);
  const left = [0, 0, 0];
  for (let i = 0; i < words.length; i++) {
    const entry = entryOf(words[i]);
    const color = numbers[entry] || find(entry);
    for (let t = 0; t < 3; t++) left[t] = light[3 * color + t];
    overSpots(left, spots, i);
    words[i] = bytesOf(left[0], left[1], left[2]);
  }
  return pixels;
}

/** Shows a single plate in gray. Shows blank paper if the plate doesn't exist. */
function showPlate(
  pixels: Uint8ClampedArray,
  plate: Uint8ClampedArray | null | undefined,
  gain: number,
): Uint8ClampedArray {
  const grays = Uint8ClampedArray.from(
    { length: 256 },
    (_, paper) => 255 * (1 - dotArea(1 - paper / 255, gain)),
  );
  for (let i = 0; i < pixels.length; i += 4) {
    pixels[i] = pixels[i + 1] = pixels[i + 2] = plate ? grays[plate[i]] : 255;
    pixels[i + 3] = 255;
  }
  return pixels;
}
