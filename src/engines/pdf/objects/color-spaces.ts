import { getOrMake } from '../../../base/get-or-make';
import { clamp } from '../../../base/numbers';
import type { Cmyk } from '../../../core/document/paint-types';
import {
  type ColorSpace,
  calibratedColorSpace,
  iccColorSpace,
  labColorSpace,
} from '../../color/profiles/reader-color-spaces';
import { colorConverter, pixelConverter } from '../../paint/color';
import { type PdfFunction, parsePdfFunction } from './functions';
import { textBytes } from './lexer';
import { readableName } from './text-strings';
import { dictOf, type PdfDict, PdfName, PdfRef, type PdfResolver, PdfStream, type PdfValue } from './values';

/** A spot ink of a file. */
export interface SpotInk {
  name: string;
  /** The color of the full ink, from 0 to 1. */
  rgb: number[];
  /** The process inks that replace the full ink, in percent. */
  cmyk: Cmyk | null;
}

/** A color space of a file, which also provides the inks of its colors. */
export interface PdfColorSpace extends ColorSpace {
  /** Returns the process inks in percent; null if the color has other components. */
  toCmyk?(components: readonly number[]): Cmyk | null;
  /** Returns the spot ink and its tint; null if the color doesn't have exactly one spot ink. */
  toSpot?(components: readonly number[]): { ink: SpotInk; tint: number } | null;
  /** Whether its colors paint nothing. */
  none?: true;
  /** Whether its colors print on all plates. */
  all?: true;
  /** The base of an indexed space, or the space for the colors of uncolored patterns. */
  base?: PdfColorSpace | null;
  hival?: number;
  /** The color for each index. */
  table?: number[][];
  /** The inks that are mixed. */
  names?: string[];
  /** The inks that aren't process inks. */
  spotNames?: string[];
}

/** The document that colors depend on, with its objects and the profile that it was made for. */
export interface ColorDocument extends PdfResolver {
  readonly catalog: PdfDict;
}

export type DeviceFamily = 'gray' | 'rgb' | 'cmyk';

/** The maximum nesting of color spaces. */
const DEEPEST = 8;

export function clampUnit(value: number): number {
  return value > 0 ? Math.min(value, 1) : 0;
}

/** Converts inks to the RGB channels that they look like. All values are from 0 to 1. */
function cmykToRgb(c: number, m: number, y: number, k: number): number[] {
  const { r, g, b } = colorConverter.toRgb(percent([c, m, y, k]));
  return [r / 255, g / 255, b / 255];
}

/** Converts inks from 0 to 1 to percent. */
function percent(inks: readonly number[]): Cmyk {
  const [c, m, y, k] = [0, 1, 2, 3].map(i => Math.round(clampUnit(inks[i]) * 1e4) / 100);
  return { c, m, y, k };
}

/** Converts channels from 0 to 1 to `#rrggbb`. */
export function componentsToHex([r, g, b]: readonly number[]): string {
  const [red, green, blue] = [r, g, b].map(channel => Math.round(clampUnit(channel) * 255));
  return `#${((1 << 24) | (red << 16) | (green << 8) | blue).toString(16).slice(1)}`;
}

/** The device color spaces. They can be compared by identity. */
export const DEVICE_SPACES: Readonly<Record<DeviceFamily, PdfColorSpace>> = {
  gray: { kind: 'gray', n: 1, initial: [0], toRGB: c => new Array<number>(3).fill(clampUnit(c[0])) },
  rgb: { kind: 'rgb', n: 3, initial: [0, 0, 0], toRGB: c => [c[0], c[1], c[2]].map(clampUnit) },
  cmyk: {
    kind: 'cmyk',
    n: 4,
    initial: [0, 0, 0, 1],
    toRGB: c => cmykToRgb(c[0], c[1], c[2], c[3]),
    forPixels(c) {
      const { r, g, b } = pixelConverter().toRgb({
        c: 100 * c[0],
        m: 100 * c[1],
        y: 100 * c[2],
        k: 100 * c[3],
      });
      return [r / 255, g / 255, b / 255];
    },
    toCmyk: percent,
  },
};

export const PATTERN_SPACE: PdfColorSpace = { kind: 'pattern', n: 0, initial: [], toRGB: () => [0, 0, 0] };

const FAMILIES: Readonly<Record<string, DeviceFamily>> = {
  DeviceGray: 'gray',
  G: 'gray',
  DeviceRGB: 'rgb',
  RGB: 'rgb',
  DeviceCMYK: 'cmyk',
  CMYK: 'cmyk',
};

/** Returns the range of each component of a picture that doesn't state any. */
export function decodeRanges(space: PdfColorSpace, bits: number): [number, number][] {
  if (space.kind === 'indexed') return [[0, 2 ** bits - 1]];
  return space.ranges ?? Array.from({ length: space.n }, () => [0, 1]);
}

/** Parsed color spaces, by their definitions and the resources in which names were looked up. */
const parsed = new WeakMap<object, WeakMap<object, PdfColorSpace>>();
const NO_RESOURCES = {};

/** Parses a color space. Returns gray if it is invalid. */
export function parseColorSpace(
  doc: ColorDocument | null,
  given: PdfValue | undefined,
  resources: PdfDict | null = null,
  depth = 0,
): PdfColorSpace {
  if (depth > DEEPEST) return DEVICE_SPACES.gray;
  const value = given instanceof PdfRef ? doc?.fetch(given) : given;
  if (value instanceof PdfName) return namedSpace(doc, value.name, resources, depth);
  if (!Array.isArray(value) || !value.length) return DEVICE_SPACES.gray;
  const known = getOrMake(parsed, value, () => new WeakMap());
  const space = known.get(resources ?? NO_RESOURCES) ?? listedSpace(doc, value, resources, depth);
  // Don't cache nested spaces, which may have reached the maximum depth.
  if (!depth) known.set(resources ?? NO_RESOURCES, space);
  return space;
}

function namedSpace(
  doc: ColorDocument | null,
  name: string,
  resources: PdfDict | null,
  depth: number,
): PdfColorSpace {
  if (Object.hasOwn(FAMILIES, name)) return deviceColorSpace(doc, FAMILIES[name], resources, depth);
  if (name === 'CalGray') return DEVICE_SPACES.gray;
  if (name === 'CalRGB') return DEVICE_SPACES.rgb;
  if (name === 'Pattern') return PATTERN_SPACE;
  const found = resources?.dict('ColorSpace')?.get(name);
  return found ? parseColorSpace(doc, found, null, depth + 1) : DEVICE_SPACES.gray;
}

function listedSpace(
  doc: ColorDocument | null,
  list: readonly PdfValue[],
  resources: PdfDict | null,
  depth: number,
): PdfColorSpace {
  const [family, ...rest] = list.map(each => (each instanceof PdfRef ? (doc?.fetch(each) ?? null) : each));
  const name = family instanceof PdfName ? family.name : '';
  const inner = (value: PdfValue | undefined) => parseColorSpace(doc, value, resources, depth + 1);
  const dict = dictOf(rest[0]);
  if (Object.hasOwn(FAMILIES, name)) return deviceColorSpace(doc, FAMILIES[name], resources, depth);
  switch (name) {
    case 'CalGray':
    case 'CalRGB':
      return calibrated(name === 'CalGray', dict);
    case 'ICCBased':
      return profiled(rest[0], dict, inner);
    case 'Lab':
      return labColorSpace(triple(dict, 'WhitePoint') ?? D65, dict?.numbers('Range', 4) ?? undefined);
    case 'Indexed':
    case 'I':
      return indexed(inner(rest[0]), rest[1], rest[2]);
    case 'Separation':
      return inked([rest[0]], inner(rest[1]), parsePdfFunction(doc, rest[2]));
    case 'DeviceN':
      return inked(Array.isArray(rest[0]) ? rest[0] : [], inner(rest[1]), parsePdfFunction(doc, rest[2]));
    case 'Pattern':
      return rest.length ? { ...PATTERN_SPACE, base: inner(rest[0]) } : PATTERN_SPACE;
  }
  return DEVICE_SPACES.gray;
}

type Triple = [number, number, number];
const D65: Triple = [0.9505, 1, 1.089];

function triple(dict: PdfDict | null, key: string): Triple | null {
  return (dict?.numbers(key, 3)?.slice(0, 3) as Triple | undefined) ?? null;
}

function calibrated(isGray: boolean, dict: PdfDict | null): PdfColorSpace {
  if (!dict) return DEVICE_SPACES[isGray ? 'gray' : 'rgb'];
  return calibratedColorSpace({
    white: triple(dict, 'WhitePoint') ?? D65,
    gamma: isGray ? [dict.num('Gamma', 1)] : (triple(dict, 'Gamma') ?? [1, 1, 1]),
    matrix: isGray ? null : dict.numbers('Matrix', 9),
    channels: isGray ? 1 : 3,
  });
}

function profiled(
  profile: PdfValue | undefined,
  dict: PdfDict | null,
  inner: (value: PdfValue | undefined) => PdfColorSpace,
): PdfColorSpace {
  const channels = dict?.num('N', 3) ?? 3;
  const space = profileSpace(profile, channels);
  if (space) return space;
  const alternate = dict?.get('Alternate');
  const other = alternate ? inner(alternate) : PATTERN_SPACE;
  if (other.kind !== 'pattern') return other;
  return DEVICE_SPACES[channels === 1 ? 'gray' : channels === 4 ? 'cmyk' : 'rgb'];
}

/** Returns the color space that a profile describes; null if it can't be used. */
function profileSpace(profile: PdfValue | undefined, channels: number): PdfColorSpace | null {
  const space = profile instanceof PdfStream ? iccColorSpace(dataOf(profile), channels) : null;
  return space?.n === 4 ? { ...space, toCmyk: percent } : space;
}

function dataOf(value: PdfValue | undefined): Uint8Array {
  try {
    if (value instanceof PdfStream) return value.decoded;
  } catch {
    // Use the color space without its data.
  }
  return typeof value === 'string' ? textBytes(value) : new Uint8Array();
}

function indexed(
  base: PdfColorSpace,
  last: PdfValue | undefined,
  lookup: PdfValue | undefined,
): PdfColorSpace {
  const hival = clamp(Math.floor(typeof last === 'number' ? last : 0), 0, 255);
  const data = dataOf(lookup);
  const componentsOf = (index: number) =>
    Array.from({ length: base.n }, (_, i) => {
      const value = (data[index * base.n + i] ?? 0) / 255;
      const [low, high] = base.ranges?.[i] ?? [0, 1];
      return low + value * (high - low);
    });
  const entries = Array.from({ length: hival + 1 }, (_, index) => componentsOf(index));
  const table = entries.map(components => base.toRGB(components));
  const indexOf = (components: ArrayLike<number>) => clamp(Math.round(components[0]), 0, hival) || 0;
  return {
    kind: 'indexed',
    n: 1,
    initial: [0],
    hival,
    table,
    base,
    toRGB: components => table[indexOf(components)],
    toCmyk: components => base.toCmyk?.(entries[indexOf(components)]) ?? null,
    toSpot: components => base.toSpot?.(entries[indexOf(components)]) ?? null,
  };
}

/** The process inks, by their names in files. */
const PROCESS = ['Cyan', 'Magenta', 'Yellow', 'Black'];

/** Creates a color space whose components are amounts of inks. With a single ink, it is a separation. */
function inked(
  given: readonly (PdfValue | undefined)[],
  alternate: PdfColorSpace,
  transform: PdfFunction | null,
): PdfColorSpace {
  const isOne = given.length <= 1;
  const names = given.map(each => (each instanceof PdfName ? readableName(each.name) : isOne ? 'Spot' : ''));
  if (!names.length) names.push('Spot');
  const n = names.length;
  const isAll = isOne && names[0] === 'All';
  const isNone = names.every(name => name === 'None');
  const plates = names.map(name => PROCESS.indexOf(name));
  const spotNames = names.filter((name, i) => plates[i] < 0 && name !== 'None' && name !== 'All');

  const process = (components: ArrayLike<number>): number[] => {
    const inks = [0, 0, 0, 0];
    for (const [i, plate] of plates.entries()) if (plate >= 0) inks[plate] = clampUnit(components[i]);
    return inks;
  };
  const toRGB = (components: ArrayLike<number>): number[] => {
    const tints = Array.from({ length: n }, (_, i) => clampUnit(components[i]));
    if (isNone) return [1, 1, 1];
    if (transform && !isAll) return alternate.toRGB(transform(tints));
    if (!isOne || plates[0] >= 0) {
      const [c, m, y, k] = process(tints);
      return cmykToRgb(c, m, y, k);
    }
    return new Array<number>(3).fill(1 - tints[0]);
  };
  const spots = names.map((name, i): SpotInk | null => {
    if (!spotNames.includes(name)) return null;
    const full = names.map((_, k) => (k === i ? 1 : 0));
    const cmyk = (transform && alternate.toCmyk?.(transform(full))) || null;
    return { name, rgb: toRGB(full), cmyk };
  });
  return {
    kind: isOne ? 'separation' : 'devicen',
    n,
    initial: new Array<number>(n).fill(1),
    names,
    spotNames,
    toRGB,
    ...(isNone && { none: true }),
    ...(isAll && { all: true }),
    toCmyk(components) {
      if (isAll) return percent(new Array<number>(4).fill(components[0]));
      const isPlain = names.every((name, i) => !spotNames.includes(name) || !(components[i] > 0));
      return isPlain && !isNone && (!isOne || plates[0] >= 0) ? percent(process(components)) : null;
    },
    toSpot(components) {
      if (isOne) return spots[0] && { ink: spots[0], tint: clampUnit(components[0] ?? 1) };
      const used = names.flatMap((name, i) => (components[i] > 0 && name !== 'None' ? [i] : []));
      const ink = used.length === 1 ? spots[used[0]] : null;
      return ink && { ink, tint: clampUnit(components[used[0]]) };
    },
  };
}

const deviceSpaces = new WeakMap<PdfDict, Partial<Record<DeviceFamily, PdfColorSpace>>>();

const DEFAULTS = { gray: 'DefaultGray', rgb: 'DefaultRGB', cmyk: 'DefaultCMYK' };

/**
 * Returns the color space for plain gray, RGB or CMYK on a page: a profile of the page, that of the press, or
 * the device color space.
 */
export function deviceColorSpace(
  doc: ColorDocument | null,
  family: DeviceFamily,
  resources: PdfDict | null = null,
  depth = 0,
): PdfColorSpace {
  const known = resources && deviceSpaces.get(resources);
  if (known?.[family]) return known[family];
  const plain = DEVICE_SPACES[family];
  const custom = depth < DEEPEST ? resources?.dict('ColorSpace')?.get(DEFAULTS[family]) : undefined;
  const own = custom ? parseColorSpace(doc, custom, null, depth + 1) : null;
  const intent = doc && outputIntentSpace(doc);
  const space = [own, intent].find(each => each?.n === plain.n && each.kind !== 'pattern') ?? plain;
  if (resources && !depth) deviceSpaces.set(resources, { ...known, [family]: space });
  return space;
}

const intents = new WeakMap<ColorDocument, PdfColorSpace | null>();

/**
 * Returns the color space of the press or screen that a file was made for; null if the file has no profile
 * for it.
 */
export function outputIntentSpace(doc: ColorDocument): PdfColorSpace | null {
  return getOrMake(intents, doc, () => readIntent(doc));
}

function readIntent({ catalog }: ColorDocument): PdfColorSpace | null {
  for (const intent of catalog?.array('OutputIntents') ?? []) {
    const profile = dictOf(intent)?.get('DestOutputProfile');
    const space = profileSpace(profile, dictOf(profile)?.num('N', 4) ?? 4);
    if (space) return space;
  }
  return null;
}
