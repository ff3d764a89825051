import type { Rect } from '../../../core/geometry/types';
import type { FilterContext } from '../filter-context';
import { type FilterStep, numberIn, pairIn, type SvgFilter, shareIn } from './svg-filter';

/** An SVG filter and the object that its coordinates were written for. */
export interface PlacedFilter {
  filter: SvgFilter;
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
  readonly region: Rect;
  private readonly filter: SvgFilter;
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
    this.region = this.toPixels(this.regionOfFilter());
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

  /** Returns the area that a step draws on, which is the filter region by default. */
  areaOf({ attrs }: FilterStep): Rect {
    const { object, isInBox } = this;
    const area = { ...this.region };
    for (const axis of ['x', 'y'] as const) {
      const side = SIDES[axis];
      const size = attrs[axis === 'x' ? 'width' : 'height'];
      const start = attrs[axis];
      if (isInBox) {
        if (start) area[axis] = shareIn(start, 0) * object[side] * this.k - this.origin[axis];
        if (size) area[side] = shareIn(size, 1) * object[side] * this.k;
        continue;
      }
      if (start && !start.endsWith('%')) area[axis] = this.place(numberIn(start), axis) + 0.5;
      if (!size || size.endsWith('%')) continue;
      const from = start && !start.endsWith('%') ? numberIn(start) : null;
      area[side] =
        from === null ? numberIn(size) * this.k : this.place(from + numberIn(size), axis) + 0.5 - area[axis];
    }
    return area;
  }

  /** Returns the filter region in filter units, relative to the corner of the object. */
  private regionOfFilter(): Rect {
    const { filter, object } = this;
    const { attrs } = filter;
    const reach = attrs[FITTING_REGION] ? reachOf(filter, this) / this.k : Infinity;
    // Filters with an infinite extent, such as a flood, use the default region.
    if (Number.isFinite(reach)) {
      return { x: -reach, y: -reach, w: object.w + 2 * reach, h: object.h + 2 * reach };
    }
    const region = { ...object };
    const inUnits = attrs.filterUnits === 'userSpaceOnUse' && this.written !== object;
    for (const axis of ['x', 'y'] as const) {
      const side = SIDES[axis];
      const [start, size] = [attrs[axis], attrs[axis === 'x' ? 'width' : 'height']];
      const isUnit = (text: string | undefined) => inUnits && !!text && !text.endsWith('%');
      const share = (text: string | undefined, missing: number) =>
        (attrs.filterUnits === 'userSpaceOnUse' ? missing : shareIn(text, missing)) * object[side];
      region[axis] = isUnit(start) ? this.carried(numberIn(start), axis) : share(start, -0.1);
      region[side] = isUnit(size)
        ? isUnit(start)
          ? this.carried(numberIn(start) + numberIn(size), axis) - region[axis]
          : numberIn(size)
        : share(size, 1.2);
    }
    return region;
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

/** Estimates the bounding box from a region in user units, assuming the default margins. */
function guessedBox({ attrs }: SvgFilter): Rect | null {
  const [x, y, w, h] = ['x', 'y', 'width', 'height'].map(name =>
    attrs[name]?.endsWith('%') ? Number.NaN : Number.parseFloat(attrs[name] ?? ''),
  );
  if (attrs.filterUnits !== 'userSpaceOnUse' || Number.isNaN(x + y + w + h)) return null;
  return { x: x + w / 12, y: y + h / 12, w: w / 1.2, h: h / 1.2 };
}

/** Returns how far a filter can draw beyond the object, in pixels, or infinity if it fills its region. */
export function reachOf({ steps }: SvgFilter, space: Pick<FilterSpace, 'lengths' | 'length'>): number {
  const named = new Map<string, number>([
    ['SourceGraphic', 0],
    ['SourceAlpha', 0],
  ]);
  let last = 0;
  for (const step of steps) {
    const { attrs, type, children } = step;
    const input = (name: string | undefined) => named.get(name ?? '') ?? last;
    const [a, b] = [input(attrs.in), input(attrs.in2)];
    const offset = (missing: number) =>
      Math.max(
        Math.abs(space.length(numberIn(attrs.dx, missing), 'x')),
        Math.abs(space.length(numberIn(attrs.dy, missing), 'y')),
      );
    const most = (text: string | undefined, missing = 0) => Math.max(0, ...space.lengths(text, missing));
    last = (() => {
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
          return Math.max(0, ...children.map(child => input(child.attrs.in)));
        case 'feBlend':
          return Math.max(a, b);
        case 'feComposite':
          if (attrs.operator === 'in') return Math.min(a, b);
          if (attrs.operator === 'out') return a;
          if (attrs.operator === 'atop') return b;
          return numberIn(attrs.k4) > 0 ? Infinity : Math.max(a, b);
        case 'feColorMatrix':
          return addsOpacity(step) ? Infinity : a;
        case 'feComponentTransfer':
          return addsOpacity(step) ? Infinity : a;
        default:
          return Infinity;
      }
    })();
    if (attrs.result) named.set(attrs.result, last);
  }
  return last;
}

/** Returns whether a step can make transparent pixels visible. */
function addsOpacity({ type, attrs, children }: FilterStep): boolean {
  if (type === 'feColorMatrix')
    return (attrs.type ?? 'matrix') === 'matrix' && numberIn(attrs.values?.trim().split(/[\s,]+/)[19]) > 0;
  const alpha = children.find(child => child.type === 'feFuncA')?.attrs;
  if (alpha?.type === 'table' || alpha?.type === 'discrete') return pairIn(alpha.tableValues)[0] > 0;
  return alpha?.type === 'linear' && numberIn(alpha.intercept) > 0;
}
