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
  const [c, m, y, k] = plates!.map(plate => plate && wordsOf(plate));
  const { light, bytes, bytesOf, placeOf } = inkLooks(look);
  const left = [0, 0, 0];
  /** The last combination of inks and its index in the cache. */
  let [before, place] = [-1, 0];
  for (let i = 0; i < words.length; i++) {
    const black = k ? k[i] & 255 : 255;
    const others =
      (NEAREST[c ? c[i] & 255 : 255] << 16) |
      (NEAREST[m ? m[i] & 255 : 255] << 8) |
      NEAREST[y ? y[i] & 255 : 255];
    const paper = others * 256 + black;
    if (paper !== before) [before, place] = [paper, placeOf(others, black)];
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
 * Cyan, magenta and yellow are rounded to 64 levels. The difference is invisible, and most pixels of photos
 * and gradients then hit the cache.
 */
const NEAREST = Uint8Array.from({ length: 256 }, (_, byte) =>
  Math.round((Math.round((byte * 63) / 255) * 255) / 63),
);

/** The maximum number of cached ink combinations. */
const PLACES = 1 << 18;

/** Caches the appearance of ink combinations. */
interface InkLooks {
  key: string;
  light: Float32Array;
  bytes: Uint32Array;
  bytesOf: ReturnType<typeof bytesOfLight>;
  /**
   * Returns the cache index of an ink combination. Amounts are given as bytes of paper white: `others` packs
   * cyan, magenta and yellow.
   */
  placeOf(others: number, black: number): number;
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
  const inks = new Float64Array(PLACES).fill(-1);
  const light = new Float32Array(3 * PLACES);
  const bytes = new Uint32Array(PLACES);
  const areas = [0, 0, 0, 0];
  const left = [0, 0, 0];
  const placeOf = (others: number, black: number): number => {
    const amounts = others * 256 + black;
    const place = (Math.imul(others, 0x9e3779b1) ^ Math.imul(black, 0x85ebca6b)) >>> 14;
    if (inks[place] === amounts) return place;
    inks[place] = amounts;
    for (let ink = 0; ink < 3; ink++) areas[ink] = areaOf[(others >> (16 - 8 * ink)) & 255];
    areas[3] = areaOf[black];
    print(areas, left);
    light.set(left, 3 * place);
    bytes[place] = bytesOf(left[0], left[1], left[2]);
    return place;
  };
  last = { key, light, bytes, bytesOf, placeOf };
  return last;
}
