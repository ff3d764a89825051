import { keepLatest } from '../../../base/keep-latest';

/** How colours are printed where each plate is made by itself. Transforms to inks are such. */
export interface Press {
  /** The inks of a colour that names none: cyan, magenta, yellow and black, from 0 to 1. */
  convert(rgb: ArrayLike<number>): ArrayLike<number>;
  /** The same for pixels; may write into `out`. */
  fast?(rgb: ArrayLike<number>, out?: number[]): ArrayLike<number>;
  /** What is printed for inks that the document names; absent means just these. */
  numbers?: { convert(inks: ArrayLike<number>): ArrayLike<number> } | null;
}

/** Turns the colours of pixels, in place, into how much of one ink they have: the more, the darker. */
export function showInk(pixels: Uint8ClampedArray, press: Press, ink: number): void {
  const words = new Uint32Array(pixels.buffer, pixels.byteOffset, pixels.length >> 2);
  const papers = papersOf(words, press);
  for (let i = 0; i < words.length; i++) {
    const alpha = words[i] & 0xff000000;
    if (alpha) words[i] = alpha | (((papers[i] >>> (8 * ink)) & 255) * 0x010101);
  }
}

/** A picture, and how light the paper stays in each of its pixels beneath each of the four inks. */
interface Converted {
  press: Press;
  pixels: Uint32Array;
  papers: Uint32Array;
}

/** Each plate of a picture asks for the same colours. They go as soon as memory is needed. */
const recent = new Map<number, WeakRef<Converted>>();
const MOST_KEPT = 64;
/** So many pixels tell most pictures apart. */
const SAMPLES = 64;

function papersOf(pixels: Uint32Array, press: Press): Uint32Array {
  let key = pixels.length;
  const step = Math.max(1, Math.floor(pixels.length / SAMPLES));
  for (let i = step >> 1; i < pixels.length; i += step) key = (Math.imul(key, 31) + pixels[i]) | 0;
  const known = recent.get(key)?.deref();
  if (known?.press === press && isSame(known.pixels, pixels)) return known.papers;
  const converted = { press, pixels: pixels.slice(), papers: papersUnder(pixels, press) };
  keepLatest(recent, key, new WeakRef(converted), MOST_KEPT);
  return converted.papers;
}

function isSame(a: Uint32Array, b: Uint32Array): boolean {
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return a.length === b.length;
}

/** So many colours of a picture are remembered at a time. */
const MOST_KNOWN = 1 << 16;

/** How light the paper stays beneath the four inks of each pixel, as bytes: that of cyan is the lowest. */
export function papersUnder(pixels: Uint32Array, press: Press): Uint32Array {
  const convert = press.fast ?? press.convert;
  const rgb = [0, 0, 0];
  const inks = [0, 0, 0, 0];
  const converted = new Uint32Array(pixels.length);
  // Nearly all colours of a photo come again and again.
  const places = Math.min(MOST_KNOWN, pixels.length) | 1;
  const known = new Int32Array(places).fill(-1);
  const bytes = new Uint32Array(places);
  for (let i = 0; i < pixels.length; i++) {
    const pixel = pixels[i];
    if (!(pixel & 0xff000000)) continue;
    const color = pixel & 0xffffff;
    const place = color % places;
    if (known[place] !== color) {
      for (let k = 0; k < 3; k++) rgb[k] = ((color >> (8 * k)) & 255) / 255;
      const amounts = convert(rgb, inks);
      let all = 0;
      for (let ink = 0; ink < 4; ink++) all |= byteOf(1 - amounts[ink]) << (8 * ink);
      [known[place], bytes[place]] = [color, all];
    }
    converted[i] = bytes[place];
  }
  return converted;
}

const byteOf = (light: number): number => (light <= 0 ? 0 : light >= 1 ? 255 : (light * 255 + 0.5) | 0);
