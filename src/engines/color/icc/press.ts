import { keepLatest } from '../../../base/keep-latest';

/**
 * Defines how colors are converted to inks for separate plates. Color transforms to CMYK fulfill this
 * interface.
 */
export interface Press {
  /** Converts a color without its own ink values to cyan, magenta, yellow and black, from 0 to 1. */
  convert(rgb: ArrayLike<number>): ArrayLike<number>;
  /** A faster version for pixels. Can write to `out`. */
  fast?(rgb: ArrayLike<number>, out?: number[]): ArrayLike<number>;
  /** Converts ink values defined in the document. By default, they are printed unchanged. */
  numbers?: { convert(inks: ArrayLike<number>): ArrayLike<number> } | null;
}

/** Converts pixels in place to the amount of one ink: the more ink, the darker. */
export function showInk(pixels: Uint8ClampedArray, press: Press, ink: number): void {
  const words = new Uint32Array(pixels.buffer, pixels.byteOffset, pixels.length >> 2);
  const papers = papersOf(words, press);
  for (let i = 0; i < words.length; i++) {
    const alpha = words[i] & 0xff000000;
    if (alpha) words[i] = alpha | (((papers[i] >>> (8 * ink)) & 255) * 0x010101);
  }
}

/** An image with its converted inks: one byte of paper white for each ink and pixel. */
interface Converted {
  press: Press;
  pixels: Uint32Array;
  papers: Uint32Array;
}

/**
 * Recently converted images, since each plate needs the same conversion. Weak references free them when
 * memory is needed.
 */
const recent = new Map<number, WeakRef<Converted>>();
const MOST_KEPT = 64;
/** The number of pixels that are hashed to identify an image. */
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

/** The maximum number of colors that are cached during a conversion. */
const MOST_KNOWN = 1 << 16;

/**
 * Returns the paper white left by the four inks for each pixel, one byte per ink. Cyan is the lowest byte.
 */
export function papersUnder(pixels: Uint32Array, press: Press): Uint32Array {
  const convert = press.fast ?? press.convert;
  const rgb = [0, 0, 0];
  const inks = [0, 0, 0, 0];
  const converted = new Uint32Array(pixels.length);
  // Most colors of a photo occur repeatedly.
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
