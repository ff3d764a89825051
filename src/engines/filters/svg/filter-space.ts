import type { Rect } from '../../../core/geometry/types';
import type { FilterContext } from '../filter-context';
import {
  type Attributes,
  type FilterPrimitive,
  filterFraction,
  filterNumber,
  inputsOf,
  type ParsedSvgFilter,
  pairIn,
} from './svg-filter';

/** An SVG filter and the object that its coordinates were written for. */
export interface PlacedFilter {
  filter: ParsedSvgFilter;
  /** The bounding box of that object in filter units, or null if the filter works for any object. */
  box: Rect | null;
  /** Points per filter unit. */
  scale: number;
}

/** Attribute of built-in filters whose region is calculated from what they draw. */
export const FITTING_REGION = 'data-region';

const SIDES = { x: 'w', y: 'h' } as const;
type Axis = keyof typeof SIDES;

/**
 * Converts the coordinates of a filter to pixels of an object, which may have been moved and resized since
 * the filter was written.
 */
export class FilterSpace {
  /** Pixels per filter unit. */
  readonly k: number;
  /** The filter region in pixels, and in filter units relative to the corner of the object. */
  readonly region: Rect;
  private readonly regionInUnits: Rect;
  private readonly filter: ParsedSvgFilter;
  private readonly origin: { x: number; y: number };
  /** The bounds of the current object, and of the object that the filter was written for, in filter units. */
  private readonly object: Rect;
  private readonly written: Rect;
  private readonly isInBox: boolean;

  constructor(
    { filter, box, scale }: PlacedFilter,
    { k, ox, oy, bounds }: Pick<FilterContext, 'k' | 'ox' | 'oy' | 'bounds'>,
  ) {
    this.filter = filter;
    this.k = k * scale;
    this.origin = { x: ox, y: oy };
    this.object = { x: 0, y: 0, w: bounds.w / this.k, h: bounds.h / this.k };
    this.written = box ?? guessedBox(filter) ?? this.object;
    this.isInBox = filter.attrs.primitiveUnits === 'objectBoundingBox';
    this.regionInUnits = this.filterRegion();
    this.region = this.toPixels(this.regionInUnits);
  }

  /** Converts a length along an axis to pixels. */
  length(value: number, axis: Axis): number {
    return value * this.k * (this.isInBox ? this.object[SIDES[axis]] || 1 : 1);
  }

  /** Converts an attribute with one or two lengths to pixels. */
  lengths(text: string | undefined, missing = 0): [number, number] {
    const [x, y] = pairIn(text, missing);
    return [this.length(x, 'x'), this.length(y, 'y')];
  }

  /** Converts a coordinate to pixels, where 0 is the center of the first pixel. */
  place(value: number, axis: Axis): number {
    const from = this.isInBox ? value * this.object[SIDES[axis]] : this.carried(value, axis);
    return from * this.k - this.origin[axis] - 0.5;
  }

  /** Converts a z coordinate to pixels. */
  height(value: number): number {
    const { w, h } = this.object;
    return value * this.k * (this.isInBox ? Math.hypot(w, h) / Math.SQRT2 : 1);
  }

  /** Returns the filter coordinate at the center of a pixel. */
  unitAt(pixel: number, axis: Axis): number {
    return (pixel + this.origin[axis] + 0.5) / this.k + this.written[axis];
  }

  /**
   * Returns the area that each step draws on, in pixels. By default, this is the area of its inputs. For the
   * object itself, and for steps that fill everything, it is the filter region.
   */
  areas(): Rect[] {
    const region = this.regionInUnits;
    const named = new Map(['SourceGraphic', 'SourceAlpha'].map(name => [name, region]));
    let last = region;
    return this.filter.steps.map(step => {
      const inputs = step.type === 'feTile' ? [] : inputsOf(step).map(name => named.get(name ?? '') ?? last);
      last = this.rectOf(step.attrs, this.isInBox, inputs.length ? rectAround(inputs) : region);
      if (step.attrs.result) named.set(step.attrs.result, last);
      return this.toPixels(last);
    });
  }

  /** Returns the filter region in filter units, relative to the corner of the object. */
  private filterRegion(): Rect {
    const { filter, object } = this;
    const { attrs } = filter;
    const { w, h } = object;
    const reach = attrs[FITTING_REGION] ? reachOf(filter, this) / this.k : Infinity;
    // Filters with an infinite extent, such as a flood, use the default region.
    if (Number.isFinite(reach)) return { x: -reach, y: -reach, w: w + 2 * reach, h: h + 2 * reach };
    const usual = { x: -0.1 * w, y: -0.1 * h, w: 1.2 * w, h: 1.2 * h };
    const areShares = attrs.filterUnits !== 'userSpaceOnUse';
    // User units have no meaning if the object that the filter was written for is unknown.
    return areShares || this.written !== object ? this.rectOf(attrs, areShares, usual) : usual;
  }

  /**
   * Returns the rectangle of some attributes in filter units, relative to the corner of the object. Missing
   * attributes, and percentages of a page, have the values of `missing`.
   */
  private rectOf(attrs: Attributes, areShares: boolean, missing: Rect): Rect {
    const [x, w] = this.spanOf('x', attrs, areShares, missing);
    const [y, h] = this.spanOf('y', attrs, areShares, missing);
    return { x, y, w, h };
  }

  private spanOf(
    axis: Axis,
    attrs: Attributes,
    areShares: boolean,
    missing: Rect,
  ): [start: number, size: number] {
    const side = SIDES[axis];
    const [start, size] = [attrs[axis], attrs[axis === 'x' ? 'width' : 'height']];
    if (areShares) {
      const whole = this.object[side];
      return [
        start ? filterFraction(start, 0) * whole : missing[axis],
        size ? filterFraction(size, 1) * whole : missing[side],
      ];
    }
    const isLength = (text: string | undefined) => !!text && !text.endsWith('%');
    const from = isLength(start) ? this.carried(filterNumber(start), axis) : missing[axis];
    if (!isLength(size)) return [from, missing[side]];
    if (!isLength(start)) return [from, filterNumber(size)];
    return [from, this.carried(filterNumber(start) + filterNumber(size), axis) - from];
  }

  /**
   * Converts a coordinate to the current size of the object. Inside the bounding box it is scaled, outside it
   * keeps its distance from the box.
   */
  private carried(value: number, axis: Axis): number {
    const side = SIDES[axis];
    const [before, now] = [this.written[side], this.object[side]];
    const from = value - this.written[axis];
    if (from <= 0 || !before) return from;
    return from >= before ? from - before + now : (from * now) / before;
  }

  private toPixels({ x, y, w, h }: Rect): Rect {
    const { k, origin } = this;
    return { x: x * k - origin.x, y: y * k - origin.y, w: w * k, h: h * k };
  }
}

function rectAround(rects: readonly Rect[]): Rect {
  const [x, y] = [Math.min(...rects.map(each => each.x)), Math.min(...rects.map(each => each.y))];
  const right = Math.max(...rects.map(each => each.x + each.w));
  const bottom = Math.max(...rects.map(each => each.y + each.h));
  return { x, y, w: right - x, h: bottom - y };
}

/** Estimates the bounding box from a region in user units, assuming the default margins. */
function guessedBox({ attrs }: ParsedSvgFilter): Rect | null {
  const [x, y, w, h] = ['x', 'y', 'width', 'height'].map(name =>
    attrs[name]?.endsWith('%') ? Number.NaN : Number.parseFloat(attrs[name] ?? ''),
  );
  if (attrs.filterUnits !== 'userSpaceOnUse' || Number.isNaN(x + y + w + h)) return null;
  return { x: x + w / 12, y: y + h / 12, w: w / 1.2, h: h / 1.2 };
}

type Lengths = Pick<FilterSpace, 'lengths' | 'length'>;

/**
 * Returns how far beyond the object a filter draws, or reads what it draws inside, in pixels. Infinity stands
 * for the whole filter region.
 */
export function reachOf({ steps }: ParsedSvgFilter, space: Lengths): number {
  const named = new Map<string, number>([
    ['SourceGraphic', 0],
    ['SourceAlpha', 0],
  ]);
  let last = 0;
  let read = 0;
  for (const step of steps) {
    last = reachAfter(step, name => named.get(name ?? '') ?? last, space);
    const own = reachAfter(step, () => 0, space);
    // Of an image that fills everything, other parts are moved into the object. A tile can lie anywhere.
    if (step.type === 'feTile' || (last === Infinity && own < Infinity)) read += own;
    if (step.attrs.result) named.set(step.attrs.result, last);
  }
  return last + read;
}

/** Returns how far the result of a step can extend. `reachIn` returns this for its inputs. */
function reachAfter(
  step: FilterPrimitive,
  reachIn: (name: string | undefined) => number,
  space: Lengths,
): number {
  const { attrs, type, children } = step;
  const [a, b] = [reachIn(attrs.in), reachIn(attrs.in2)];
  const offset = (missing: number) =>
    Math.max(
      Math.abs(space.length(filterNumber(attrs.dx, missing), 'x')),
      Math.abs(space.length(filterNumber(attrs.dy, missing), 'y')),
    );
  const most = (text: string | undefined, missing = 0) => Math.max(0, ...space.lengths(text, missing));
  switch (type) {
    case 'feGaussianBlur':
      return a + 3 * most(attrs.stdDeviation);
    case 'feOffset':
      return a + offset(0);
    case 'feDropShadow':
      return a + offset(2) + 3 * most(attrs.stdDeviation, 2);
    case 'feMorphology':
      return a + (attrs.operator === 'dilate' ? most(attrs.radius) : 0);
    case 'feDisplacementMap':
      return a + Math.max(...space.lengths(attrs.scale).map(Math.abs)) / 2;
    case 'feConvolveMatrix':
      return a + Math.max(...pairIn(attrs.order, 3)) * most('1');
    case 'feMerge':
      return Math.max(0, ...children.map(child => reachIn(child.attrs.in)));
    case 'feBlend':
      return Math.max(a, b);
    case 'feComposite':
      if (attrs.operator === 'in') return Math.min(a, b);
      if (attrs.operator === 'out') return a;
      if (attrs.operator === 'atop') return b;
      return filterNumber(attrs.k4) > 0 ? Infinity : Math.max(a, b);
    case 'feColorMatrix':
    case 'feComponentTransfer':
      return addsOpacity(step) ? Infinity : a;
    default:
      return Infinity;
  }
}

/** Returns whether a step can make transparent pixels visible. */
function addsOpacity({ type, attrs, children }: FilterPrimitive): boolean {
  if (type === 'feColorMatrix')
    return (
      (attrs.type ?? 'matrix') === 'matrix' && filterNumber(attrs.values?.trim().split(/[\s,]+/)[19]) > 0
    );
  const alpha = children.find(child => child.type === 'feFuncA')?.attrs;
  if (alpha?.type === 'table' || alpha?.type === 'discrete') return pairIn(alpha.tableValues)[0] > 0;
  return alpha?.type === 'linear' && filterNumber(alpha.intercept) > 0;
}
