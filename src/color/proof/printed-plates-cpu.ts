import { encodeSrgb } from '../../engines/color/icc/color-math';
import { printDots } from '../../engines/color/icc/overprints';
import { withoutBlack } from '../../engines/color/icc/press-inks';
import { dotArea } from '../../engines/color/icc/press-models';
import {
  BLACK_EDGE,
  completeLook,
  type ProcessPlates,
  type ProofLook,
  SHADOW_SLACK,
  type SpotLayer,
} from './plate-look';

type Plate = Uint8ClampedArray;

/**
 * Fills pixels with what the plates of a look print together. Written out, since each pixel passes here; looks of inks are
 * remembered, as most pixels have those of others.
 */
export function printPlates(pixels: Plate, look: ProofLook<Plate>, width: number): Plate {
  const { plates, spots } = completeLook(look);
  const shown = spots.filter(({ show }) => show);
  const words = wordsOf(pixels);
  const [c, m, y, k] = plates!.map(plate => plate && wordsOf(plate));
  const inks = inkLooks(look);
  const { light, bytes, bytesOf } = inks;
  const edges = k && new BlackEdges(plates!, width);
  const left = [0, 0, 0];
  /** The last pixel away from edges, and its place among the looks. */
  let [before, place] = [-1, 0];
  for (let i = 0; i < words.length; i++) {
    const black = k ? k[i] & 255 : 255;
    const others =
      (NEAREST[c ? c[i] & 255 : 255] << 16) |
      (NEAREST[m ? m[i] & 255 : 255] << 8) |
      NEAREST[y ? y[i] & 255 : 255];
    const ground = edges && black > 0 && black < 255 ? edges.groundAt(i, black) : 0;
    if (ground) {
      const part = black / ground;
      inks.beside(others, ground, part, left);
      overSpots(left, shown, i, part);
      for (let t = 0; t < 3; t++) left[t] = part * left[t] + (1 - part) * inks.solidBlack[t];
      words[i] = bytesOf(left[0], left[1], left[2]);
      continue;
    }
    const paper = others * 256 + black;
    if (paper !== before) [before, place] = [paper, inks.placeOf(others, black)];
    words[i] = bytes[place];
    if (!shown.length) continue;
    for (let t = 0; t < 3; t++) left[t] = light[3 * place + t];
    if (overSpots(left, shown, i, 1)) words[i] = bytesOf(left[0], left[1], left[2]);
  }
  return pixels;
}

/** Takes away of some light what spot inks absorb at a pixel, of which they cover a part. Answers whether there is any. */
export function overSpots(
  light: number[],
  spots: readonly SpotLayer<Plate>[],
  pixel: number,
  part: number,
): boolean {
  let isInked = false;
  for (const { coverage, absorb } of spots) {
    const ink = Math.min(1, (1 - coverage[4 * pixel] / 255) / part);
    if (!ink) continue;
    isInked = true;
    for (let t = 0; t < 3; t++) light[t] *= 1 - ink * absorb[t];
  }
  return isInked;
}

/** What areas of the four inks leave of the light. */
export function lightOfInks({
  profile,
  overprints,
}: Pick<Required<ProofLook>, 'profile' | 'overprints'>): (areas: ArrayLike<number>, out: number[]) => void {
  if (profile) return (areas, out) => void profile.transform.fast(areas, out);
  return (areas, out) => printDots(overprints, areas, out);
}

const LIGHTS = 1024;

/** Tells the pixel that shows an amount of light in each channel: the press's darkest black shows as black. */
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
 * Of cyan, magenta and yellow 64 amounts are told apart, to which the eye sees no difference: in photos and gradients,
 * where next to no two pixels are alike, most then have looks that are known.
 */
const NEAREST = Uint8Array.from({ length: 256 }, (_, byte) =>
  Math.round((Math.round((byte * 63) / 255) * 255) / 63),
);

/** So many looks are remembered. */
const PLACES = 1 << 18;

/** What inks look like together, found when they first occur. */
interface InkLooks {
  key: string;
  light: Float32Array;
  bytes: Uint32Array;
  bytesOf: ReturnType<typeof bytesOfLight>;
  solidBlack: readonly number[];
  /** The place of what these amounts leave, given as bytes of paper: cyan, magenta and yellow in one number, and black. */
  placeOf(others: number, black: number): number;
  /** The light that is left beside black, on the part of a pixel that holds all of the other inks. */
  beside(others: number, ground: number, part: number, out: number[]): void;
}

/** The same look is asked for in frame after frame. */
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
  const measure = (others: number, ground: number, part: number) => {
    for (let ink = 0; ink < 3; ink++)
      areas[ink] = Math.min(1, areaOf[(others >> (16 - 8 * ink)) & 255] / part);
    areas[3] = areaOf[ground];
  };
  const placeOf = (others: number, black: number): number => {
    const amounts = others * 256 + black;
    const place = (Math.imul(others, 0x9e3779b1) ^ Math.imul(black, 0x85ebca6b)) >>> 14;
    if (inks[place] === amounts) return place;
    inks[place] = amounts;
    measure(others, black, 1);
    print(areas, left);
    light.set(left, 3 * place);
    bytes[place] = bytesOf(left[0], left[1], left[2]);
    return place;
  };
  const beside: InkLooks['beside'] = (others, ground, part, out) => {
    measure(others, ground, part);
    print(areas, out);
  };
  const solidBlack = [0, 1, 2].map(t => encodeSrgb(overprints[3 * 8 + t]));
  last = { key, light, bytes, bytesOf, solidBlack, placeOf, beside };
  return last;
}

/** Finds the edges of black shapes, beside which the colours lie that these knock out, and not beneath their dots. */
class BlackEdges {
  private readonly plates: readonly (Uint32Array | null)[];
  private readonly black: Uint32Array;
  private readonly width: number;

  /** `width` is that of a row, in pixels. */
  constructor(plates: ProcessPlates<Plate>, width: number) {
    this.plates = plates.slice(0, 3).map(plate => plate && wordsOf(plate));
    this.black = wordsOf(plates[3]!);
    this.width = width;
  }

  /** How light the black plate is beside a black shape whose edge a pixel lies on; 0 for any other pixel. */
  groundAt(i: number, paper: number): number {
    const { width, black } = this;
    const column = i % width;
    const isInside = column > 1 && column < width - 2 && i >= 2 * width && i + 2 * width < black.length;
    return isInside ? Math.max(this.groundAlong(i, 1, paper), this.groundAlong(i, width, paper)) : 0;
  }

  /** The same in a row or a column, in which neighbours are one `step` apart. */
  private groundAlong(i: number, step: number, paper: number): number {
    const { black } = this;
    const [near, far] = [black[i - step] & 255, black[i - 2 * step] & 255];
    if (Math.abs(near - paper) <= BLACK_EDGE && Math.abs(far - paper) <= BLACK_EDGE) return 0;
    const [next, last] = [black[i + step] & 255, black[i + 2 * step] & 255];
    if (Math.abs(next - paper) <= BLACK_EDGE && Math.abs(last - paper) <= BLACK_EDGE) return 0;
    const ground = Math.max(near, far, next, last);
    if (ground - paper <= BLACK_EDGE || isTint(near, far, paper) || isTint(next, last, paper)) return 0;
    const beside = near === ground ? -1 : far === ground ? -2 : next === ground ? 1 : 2;
    const there = this.lightAt(i + beside * step);
    const missing = (3 - there) * (1 - paper / ground);
    return this.lightAt(i) - there < 0.5 * missing - SHADOW_SLACK ? 0 : ground;
  }

  /** How light the plates of other colours are, all together. */
  private lightAt(i: number): number {
    let light = 0;
    for (const plate of this.plates) light += plate ? (plate[i] & 255) / 255 : 1;
    return light;
  }
}

/** Whether a shape that goes on beside its edge is of less than solid black: its dots are mixed with what lies beneath. */
const isTint = (near: number, far: number, paper: number): boolean =>
  near < paper && Math.min(near, far) > BLACK_EDGE && Math.abs(near - far) <= BLACK_EDGE;
