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
  /** Steps of 1 or more only allow integers. */
  step: number;
  /** Lengths are in points. */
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

/** A parameter of a filter, as shown in its dialog. */
export type FilterParam = NumberParam | SelectParam<string> | ColorParam | CheckParam;

type ValueOf<P extends FilterParam> = P extends NumberParam
  ? number
  : P extends SelectParam<infer T>
    ? T
    : P extends CheckParam
      ? boolean
      : string;

type ValuesOf<P extends Record<string, FilterParam>> = { [K in keyof P]: ValueOf<P[K]> };

/** The values of a filter, by parameter name. */
export type FilterValues = Readonly<Record<string, number | string | boolean>>;

/** The size of an image and the bounds of the object in it, in pixels. */
export interface WholePicture {
  w: number;
  h: number;
  bounds: Rect;
}

export interface GalleryFilter {
  label: string;
  params: Readonly<Record<string, FilterParam>>;
  /** Returns how far the filter extends an object of this size, in points. */
  grow?(values: FilterValues, bounds: Rect | null): number;
  /**
   * Returns how many rows above and below a pixel affect it, at `k` pixels per point. Filters without this
   * function need the whole image. Filters with it can run in bands, so they must use positions on the object
   * and exact sums.
   */
  reach?(values: FilterValues, k: number, picture: WholePicture): number;
  /** Runs the filter with valid values. Returns planes of the same size. */
  run(planes: PixelPlanes, values: FilterValues, context: FilterContext): PixelPlanes;
}

/** Defines a filter. The types of its values are inferred from its parameters. */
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

/** A menu, with labels by value. */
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

/** Returns a valid value for each parameter of a filter. Ignores everything else in the given record. */
export function clampFilterParams({ params }: GalleryFilter, given: Readonly<Record<string, unknown>> = {}) {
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
