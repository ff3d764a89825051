import { clamp } from '../../base/numbers';
import { addCategoryAxis, addValueAxis, valuePosition } from './graph-axes';
import type { Plot } from './graph-layout-types';
import { isHorizontal } from './graph-record';
import { valueAxisScale } from './graph-scale';
import { emissionOrder, rectAnchors } from './graph-shapes';

/** Lays out vertical and horizontal bars, grouped or stacked. */
export function layoutBars(plot: Plot): void {
  const { type, w, h, data, options, out } = plot;
  const { categories, series } = data;
  const horizontal = isHorizontal(type);
  const stacked = type === 'stacked-column' || type === 'stacked-bar';
  const scale = valueAxisScale(stacked ? stackSums(plot) : allValues(plot), options.value);
  out.scale = scale;
  const band = (horizontal ? h : w) / Math.max(1, categories.length);
  const centers = categories.map((_, i) => (i + 0.5) * band);
  addValueAxis(plot, scale);
  addCategoryAxis(plot, centers, band);

  const cluster = (band * options.clusterWidth) / 100;
  const slot = stacked ? cluster : cluster / Math.max(1, series.length);
  const thickness = (slot * options.columnWidth) / 100;
  const position = valuePosition(plot, scale);
  const addBar = (s: number, category: number, from: number, to: number, offset: number) => {
    const [a, b] = [from, to].map(value => position(clamp(value, scale.min, scale.max)));
    const across = centers[category] - cluster / 2 + offset + (slot - thickness) / 2;
    const [start, length] = [Math.min(a, b), Math.abs(b - a)];
    const rect = horizontal
      ? { x: start, y: across, w: length, h: thickness }
      : { x: across, y: start, w: thickness, h: length };
    out.bars.push({ series: s, category, rect, value: to - from, horizontal, negative: to < from });
    out.marks.push({ series: s, category, anchors: rectAnchors(rect), closed: true, role: 'fill', rect });
  };

  const order = emissionOrder(series.length, options.firstColumnFront);
  for (const category of emissionOrder(categories.length, options.firstRowFront)) {
    if (!stacked) {
      for (const s of order) {
        const value = series[s].values[category];
        if (value !== null) addBar(s, category, 0, value, s * slot);
      }
      continue;
    }
    const starts = new Map<number, number>();
    let [above, below] = [0, 0];
    series.forEach(({ values }, s) => {
      const value = values[category];
      if (!value) return;
      starts.set(s, value > 0 ? above : below);
      if (value > 0) above += value;
      else below += value;
    });
    for (const s of order) {
      const from = starts.get(s);
      if (from !== undefined) addBar(s, category, from, from + series[s].values[category]!, 0);
    }
  }
}

export function allValues({ data }: Plot): number[] {
  return data.series.flatMap(({ values }) => values.filter(value => value !== null));
}

function stackSums({ data }: Plot): number[] {
  return data.categories.flatMap((_, i) => {
    let [above, below] = [0, 0];
    for (const { values } of data.series) {
      const value = values[i] ?? 0;
      if (value > 0) above += value;
      else below += value;
    }
    return [above, below];
  });
}
