import { printDots } from '../../engines/color/icc/overprints';
import { withoutBlack } from '../../engines/color/icc/press-inks';
import { dotArea } from '../../engines/color/icc/press-models';
import { completeLook, type ProofLook, type SpotLayer } from './plate-look';

type Plate = Uint8ClampedArray;

/**
 * Fills `pixels` with the combined print of all plates. Runs for every pixel, so loops are inlined and ink
 * combinations cached.
 */
export function printPlates(pixels: Plate, look: ProofLook<Plate>): Plate {
  const { plates, spots } = completeLook(look);
  const shown = spots.filter(({ show }) => show);
  const words = wordsOf(pixels);
  // Hidden plates are blank. Checking for them in the loop would be slow.
  const [c, m, y, k] = plates!.map(plate =>
    plate ? wordsOf(plate) : new Uint32Array(words.length).fill(0xffffffff),
  );
  const { inks, light, bytes, bytesOf, find } = inkLooks(look);
  const left = [0, 0, 0];
  for (let i = 0; i < words.length; i++) {
    const black = k[i] & 255;
    const others = (LEVEL_OF[c[i] & 255] << 12) | (LEVEL_OF[m[i] & 255] << 6) | LEVEL_OF[y[i] & 255];
    // Similar colors stay close together in memory.
    const place = others ^ (Math.imul(black, 0x9e3779b1) >>> 14);
    if (inks[place] !== ((others << 8) | black)) find(place, others, black);
    words[i] = bytes[place];
    if (!shown.length) continue;
    for (let t = 0; t < 3; t++) left[t] = light[3 * place + t];
    if (overSpots(left, shown, i)) words[i] = bytesOf(left[0], left[1], left[2]);
  }
  return pixels;
}

/** Subtracts the light that spot inks absorb at a pixel. Returns whether there is any ink. */
export function overSpots(light: number[], spots: readonly SpotLayer<Plate>[], pixel: number): boolean {
  let isInked = false;
  for (const { coverage, absorb } of spots) {
    const ink = 1 - coverage[4 * pixel] / 255;
    if (!ink) continue;
    isInked = true;
    for (let t = 0; t < 3; t++) light[t] *= 1 - ink * absorb[t];
  }
  return isInked;
}

/** Returns a function that computes the light reflected by given amounts of the four inks. */
export function lightOfInks({
  profile,
  overprints,
}: Pick<Required<ProofLook>, 'profile' | 'overprints'>): (areas: ArrayLike<number>, out: number[]) => void {
  if (profile) return (areas, out) => void profile.transform.fast(areas, out);
  return (areas, out) => printDots(overprints, areas, out);
}

const LIGHTS = 1024;

/**
 * Returns a function that converts light to a pixel value. The darkest black of the press becomes pure black.
 */
export function bytesOfLight(black: readonly number[]): (r: number, g: number, b: number) => number {
  const bytes = Uint8Array.from(
    { length: 3 * LIGHTS },
    (_, i) => 255 * withoutBlack((i % LIGHTS) / (LIGHTS - 1), black[Math.floor(i / LIGHTS)]) + 0.5,
  );
  const at = (light: number) => (light * (LIGHTS - 1) + 0.5) | 0;
  return (r, g, b) =>
    ((255 << 24) | (bytes[2 * LIGHTS + at(b)] << 16) | (bytes[LIGHTS + at(g)] << 8) | bytes[at(r)]) >>> 0;
}

export const wordsOf = ({ buffer, byteOffset, length }: Plate): Uint32Array =>
  new Uint32Array(buffer, byteOffset, length >> 2);

/**
 * Rounds a byte to one of 64 levels. The difference is invisible, and most pixels of photos and gradients then
 * hit the cache. `widened` is the inverse.
 */
export const LEVEL_OF = Uint8Array.from({ length: 256 }, (_, byte) => Math.round((byte * 63) / 255));
export const widened = (level: number): number => ((level & 63) * 255) / 63;

/** The maximum number of cached ink combinations. */
const PLACES = 1 << 18;

/** Caches the appearance of ink combinations. */
interface InkLooks {
  key: string;
  /** The combination at each index: the levels of cyan, magenta and yellow, and a byte of black. */
  inks: Int32Array;
  light: Float32Array;
  bytes: Uint32Array;
  bytesOf: ReturnType<typeof bytesOfLight>;
  /** Computes the appearance of a combination. Amounts are given as paper white. */
  find(place: number, others: number, black: number): void;
}

/** Consecutive frames usually have the same look. */
let last: InkLooks | null = null;

function inkLooks(look: ProofLook<Plate>): InkLooks {
  const complete = completeLook(look);
  const { overprints, profile, gain, blackRel } = complete;
  const key = JSON.stringify([profile?.transform.key ?? Array.from(overprints), gain, blackRel]);
  if (last?.key === key) return last;
  const print = lightOfInks(complete);
  const bytesOf = bytesOfLight(blackRel);
  const areaOf = Float32Array.from({ length: 256 }, (_, paper) => dotArea(1 - paper / 255, gain));
  const inks = new Int32Array(PLACES).fill(-1);
  const light = new Float32Array(3 * PLACES);
  const bytes = new Uint32Array(PLACES);
  const areas = [0, 0, 0, 0];
  const left = [0, 0, 0];
  const find = (place: number, others: number, black: number): void => {
    inks[place] = (others << 8) | black;
    for (let ink = 0; ink < 3; ink++) areas[ink] = areaOf[Math.round(widened(others >> (12 - 6 * ink)))];
    areas[3] = areaOf[black];
    print(areas, left);
    light.set(left, 3 * place);
    bytes[place] = bytesOf(left[0], left[1], left[2]);
  };
  last = { key, inks, light, bytes, bytesOf, find };
  return last;
}
