import { unit } from '../../engines/color/icc/color-math';
import { dotArea } from '../../engines/color/icc/press-models';
import { completeLook, type ProofLook, type SpotLayer } from './plate-look';
import { bytesOfLight, lightOfInks, overSpots, printPlates, wordsOf } from './printed-plates-cpu';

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
 * What the process inks make of each colour, found when it first occurs. Colours are numbered in that order: those of a
 * picture then lie close together, and little memory has to be fetched for the first frame.
 */
interface PrintedColors {
  key: string;
  sample: SampleLut;
  /** The number of each colour, from 1 on; 0 where it hasn't occurred. */
  numbers: Uint32Array;
  /** Red, green and blue of the light that is left. */
  light: Float32Array;
  /** The bytes that show it. */
  shown: Uint32Array;
  bytesOf(r: number, g: number, b: number): number;
  /** Finds a colour that hasn't occurred before, and answers its number. */
  find(entry: number): number;
}

/** The same look is asked for in frame after frame, some by a proof and then by the plates over it. */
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

/** The nearest of the 64 levels for each byte, and back. */
const LEVEL_OF = Uint8Array.from({ length: 256 }, (_, byte) => Math.round((byte * 63) / 255));
const widened = (level: number): number => ((level & 63) * 255) / 63;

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

/** The same with spot inks over the converted colours. */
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

/** Shows in gray what one ink prints; nothing for a plate that isn't there. */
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
