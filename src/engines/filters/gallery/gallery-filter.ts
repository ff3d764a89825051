import { clamp } from '../../../base/numbers';
import type { Rect } from '../../../core/geometry/types';
import type { FilterContext } from '../filter-context';
import type { PixelPlanes } from '../pixel-planes';

interface NumberParam {
  type: 'number';
  label: string;
  min: number;
  max: number;
  def: number;
  /** From 1 on only whole numbers are kept. */
  step: number;
  /** Lengths are points. */
  unit: '' | 'pt' | '%' | '°';
}

interface SelectParam<T extends string> {
  type: 'select';
  label: string;
  options: readonly { value: T; label: string }[];
  def: T;
}

interface ColorParam {
  type: 'color';
  label: string;
  def: string;
}

interface CheckParam {
  type: 'check';
  label: string;
  def: boolean;
}

/** One value that a filter goes by, as its dialog asks for it. */
export type FilterParam = NumberParam | SelectParam<string> | ColorParam | CheckParam;

type ValueOf<P extends FilterParam> = P extends NumberParam
  ? number
  : P extends SelectParam<infer T>
    ? T
    : P extends CheckParam
      ? boolean
      : string;

type ValuesOf<P extends Record<string, FilterParam>> = { [K in keyof P]: ValueOf<P[K]> };

/** The values of any filter by the names of its parameters. */
export type FilterValues = Readonly<Record<string, number | string | boolean>>;

/** The size of a picture and where the object stands on it, in pixels. */
export interface WholePicture {
  w: number;
  h: number;
  bounds: Rect;
}

export interface GalleryFilter {
  label: string;
  params: Readonly<Record<string, FilterParam>>;
  /** How far the filter enlarges an object of this size, in points. */
  grow?(values: FilterValues, bounds: Rect | null): number;
  /**
   * How many rows above and below a pixel decide on what it becomes, at `k` pixels a point. A filter that doesn't say so
   * needs the whole picture; one that does goes by places on the object, and by sums that are exact.
   */
  reach?(values: FilterValues, k: number, picture: WholePicture): number;
  /** Answers planes of the same size. The values are sound. */
  run(planes: PixelPlanes, values: FilterValues, context: FilterContext): PixelPlanes;
}

/** Describes a filter whose values have the types that its parameters say. */
export function defineFilter<const P extends Record<string, FilterParam>>(filter: {
  label: string;
  params: P;
  grow?(values: ValuesOf<P>, bounds: Rect | null): number;
  reach?(values: ValuesOf<P>, k: number, picture: WholePicture): number;
  run(planes: PixelPlanes, values: ValuesOf<P>, context: FilterContext): PixelPlanes;
}): GalleryFilter {
  return filter as unknown as GalleryFilter;
}

export function number(
  label: string,
  min: number,
  max: number,
  def: number,
  { step = 1, unit = '' }: Partial<Pick<NumberParam, 'step' | 'unit'>> = {},
): NumberParam {
  return { type: 'number', label, min, max, def, step, unit };
}

/** A length in points. */
export function length(label: string, min: number, max: number, def: number, step = 1): NumberParam {
  return number(label, min, max, def, { step, unit: 'pt' });
}

/** A choice of names by their values. */
export function select<T extends string>(
  label: string,
  names: Readonly<Record<T, string | { label: string }>>,
  def: NoInfer<T>,
): SelectParam<T> {
  const options = Object.entries<string | { label: string }>(names).map(([value, name]) => ({
    value: value as T,
    label: typeof name === 'string' ? name : name.label,
  }));
  return { type: 'select', label, options, def };
}

export function color(label: string, def: string): ColorParam {
  return { type: 'color', label, def };
}

export function check(label: string, def: boolean): CheckParam {
  return { type: 'check', label, def };
}

/** Exactly the values that a filter goes by, each of them sound, whatever a record from outside says. */
export function soundValues({ params }: GalleryFilter, given: Readonly<Record<string, unknown>> = {}) {
  return Object.fromEntries(
    Object.entries(params).map(([key, param]) => [key, soundValue(param, given[key])]),
  );
}

function soundValue(param: FilterParam, given: unknown): number | string | boolean {
  switch (param.type) {
    case 'number': {
      const value = given === undefined ? Number.NaN : Number(given);
      const limited = clamp(Number.isFinite(value) ? value : param.def, param.min, param.max);
      return param.step >= 1 ? Math.round(limited) + 0 : limited;
    }
    case 'select':
      return param.options.some(({ value }) => value === given) ? (given as string) : param.def;
    case 'color':
      return /^#[0-9a-f]{6}$/i.test(String(given)) ? String(given).toLowerCase() : param.def;
    case 'check':
      return given === undefined ? param.def : !!given;
  }
}
