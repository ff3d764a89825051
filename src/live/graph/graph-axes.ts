import { getOrMake } from '../../base/get-or-make';
import type { GraphLabel, Plot } from './graph-layout-types';
import { isHorizontal } from './graph-record';
import { formatAxisValue, type GraphScale } from './graph-scale';
import { lineFrom } from './graph-shapes';
import { measureGraphLabel } from './measure-label';

type Side = 'left' | 'right' | 'top' | 'bottom';
/** The two end points of a line for each side of the plot. */
type Lines = Record<Side, [x1: number, y1: number, x2: number, y2: number]>;

/** The gap between neighboring labels and the line height, as multiples of the font size. */
const GAP = 0.5;
const LINE = 1.15;
/** Minimum distance between ticks, in points. */
const CLOSEST_TICKS = 2;

/** Returns a function that converts a value to its position on the value axis. */
export function valuePosition({ type, w, h }: Plot, { min, max }: GraphScale): (value: number) => number {
  const horizontal = isHorizontal(type);
  return value => {
    const part = (value - min) / (max - min);
    return horizontal ? part * w : h - part * h;
  };
}

/** Formats a value as a label of the value axis. */
export function valueLabel({ options, decimal }: Plot, { step }: GraphScale, value: number): string {
  const { prefix, suffix } = options.value;
  return `${prefix}${formatAxisValue(value, step, decimal)}${suffix}`;
}

/** Adds the value axis with its ticks, grid lines and numbers. */
export function addValueAxis(plot: Plot, scale: GraphScale): void {
  const { out, w, h, options } = plot;
  const { fontSize: size, value: axis } = options;
  const position = valuePosition(plot, scale);
  const ticks = Math.max(1, Math.round(axis.tickCount));
  const count = scale.divisions * ticks;
  sidesOf(plot).forEach((side, s) => {
    const edge: Lines = {
      bottom: [0, h, w, h],
      top: [0, 0, w, 0],
      left: [0, 0, 0, h],
      right: [w, 0, w, h],
    };
    out.lines.push({ role: 'axis', anchors: lineFrom(...edge[side]) });
    for (let r = 0; r <= count; r++) {
      const value = scale.min + ((scale.max - scale.min) * r) / count;
      const p = position(value);
      const isMajor = r % ticks === 0;
      if (axis.tickLength === 'full' && r > 0 && r < count) {
        const across = isHorizontal(plot.type) ? lineFrom(p, 0, p, h) : lineFrom(0, p, w, p);
        if (s === 0) out.lines.push({ role: 'grid', anchors: across });
      } else if (axis.tickLength !== 'none') {
        const length = isMajor ? 4 : 2;
        const tick: Lines = {
          bottom: [p, h, p, h + length],
          top: [p, 0, p, -length],
          left: [-length, p, 0, p],
          right: [w, p, w + length, p],
        };
        out.lines.push({ role: 'tick', anchors: lineFrom(...tick[side]) });
      }
      if (!isMajor) continue;
      const place = {
        bottom: { x: p, y: h + 7 + 0.8 * size, align: 'center' },
        top: { x: p, y: -8, align: 'center' },
        left: { x: -7, y: p + 0.35 * size, align: 'right' },
        right: { x: w + 7, y: p + 0.35 * size, align: 'left' },
      } as const;
      out.texts.push({ role: 'value', text: valueLabel(plot, scale, value), ...place[side] });
    }
  });
}

function sidesOf({ type, options }: Plot): Side[] {
  const sides: Side[] = isHorizontal(type) ? ['bottom', 'top'] : ['left', 'right'];
  if (options.valueAxis === 'both') return sides;
  return [sides[options.valueAxis === 'right' ? 1 : 0]];
}

/** Adds the category axis. Categories are centered at `positions`, in bands of equal width. */
export function addCategoryAxis(plot: Plot, positions: readonly number[], band: number): void {
  const { out, w, h, data, options } = plot;
  const { fontSize: size, category: axis } = options;
  const horizontal = isHorizontal(plot.type);
  const extent = horizontal ? h : w;
  out.lines.push({ role: 'axis', anchors: horizontal ? lineFrom(0, 0, 0, h) : lineFrom(0, h, w, h) });
  if (axis.tickLength !== 'none')
    for (const t of tickPositions(plot, positions, band)) {
      if (axis.tickLength === 'full') {
        if (t < 1e-6 || t > extent - 1e-6) continue;
        out.lines.push({ role: 'grid', anchors: horizontal ? lineFrom(0, t, w, t) : lineFrom(t, 0, t, h) });
      } else
        out.lines.push({
          role: 'tick',
          anchors: horizontal ? lineFrom(-4, t, 0, t) : lineFrom(t, h, t, h + 4),
        });
    }
  for (const i of labeledCategories(plot, band)) {
    const place: Omit<GraphLabel, 'text'> = horizontal
      ? { x: -7, y: positions[i] + 0.35 * size, align: 'right' }
      : { x: positions[i], y: h + 7 + 0.8 * size, align: 'center' };
    out.texts.push({ role: 'category', text: data.categories[i], ...place });
  }
}

/**
 * Returns the positions of the ticks. Skips ticks at regular intervals if they would be too close together.
 */
function tickPositions({ options }: Plot, positions: readonly number[], band: number): readonly number[] {
  if (!positions.length) return [];
  const { between, tickCount } = options.category;
  const ticks = Math.max(1, Math.round(tickCount));
  const spacing = between ? band / ticks : band;
  const every = Math.max(1, Math.ceil(CLOSEST_TICKS / spacing));
  if (!between) return positions.filter((_, i) => i % every === 0);
  const count = Math.floor((positions.length * ticks) / every);
  return Array.from({ length: count + 1 }, (_, k) => k * every * spacing);
}

/** Returns the categories to label: all, or every nth if labels would overlap. */
function labeledCategories({ type, data, options }: Plot, band: number): number[] {
  const { categories } = data;
  const size = options.fontSize;
  const named = [...categories.keys()].filter(i => categories[i]);
  const lengths = new Map<number, number>();
  /** Returns the length of a label along the axis. */
  const lengthOf = (i: number) => {
    if (isHorizontal(type)) return LINE * size;
    return getOrMake(lengths, i, () => measureGraphLabel(categories[i], size) + GAP * size);
  };
  const touches = (step: number) => {
    for (let k = step; k < named.length; k += step) {
      const [a, b] = [named[k - step], named[k]];
      if ((lengthOf(a) + lengthOf(b)) / 2 > (b - a) * band) return true;
    }
    return false;
  };
  let step = 1;
  // Grow the step by 10%, so that thousands of names need few passes.
  while (step < named.length && touches(step)) step = Math.ceil(step * 1.1);
  return named.filter((_, k) => k % step === 0);
}
