import { clamp } from '../../base/numbers';
import { addCategoryAxis, addValueAxis, valuePosition } from './graph-axes';
import { allValues } from './graph-columns';
import type { Plot } from './graph-layout-types';
import { extentOf, formatAxisValue, niceScale, valueAxisScale } from './graph-scale';
import { addLine, addMarker, anchorsAt, emissionOrder, lineFrom } from './graph-shapes';

/** Lays out line graphs. Missing values are skipped; the line connects their neighbors. */
export function layoutLines(plot: Plot): void {
  const { data, options, out } = plot;
  const scale = valueAxisScale(allValues(plot), options.value, false);
  out.scale = scale;
  addValueAxis(plot, scale);
  const positions = categoryPositions(plot, options.edgeToEdge);
  const position = valuePosition(plot, scale);
  for (const s of emissionOrder(data.series.length, options.firstColumnFront)) {
    const points = data.series[s].values.flatMap((value, category) =>
      value === null
        ? []
        : [{ category, x: positions[category], y: position(clamp(value, scale.min, scale.max)) }],
    );
    addLine(plot, s, points);
    if (options.markPoints) for (const point of points) addMarker(plot, s, point.category, point);
  }
}

/** Lays out stacked areas, with the first series at the bottom. */
export function layoutAreas(plot: Plot): void {
  const { data, options, out } = plot;
  const totals = [data.categories.map(() => 0)];
  for (const { values } of data.series) {
    const below = totals.at(-1)!;
    totals.push(below.map((total, i) => total + (values[i] ?? 0)));
  }
  const scale = valueAxisScale(totals.slice(1).flat(), options.value);
  out.scale = scale;
  addValueAxis(plot, scale);
  const positions = categoryPositions(plot, true);
  const position = valuePosition(plot, scale);
  const edge = (values: readonly number[]) =>
    values.map((value, i) => ({ x: positions[i], y: position(clamp(value, scale.min, scale.max)) }));
  if (!positions.length) return;
  data.series.forEach((_, series) => {
    const anchors = anchorsAt([...edge(totals[series + 1]), ...edge(totals[series]).reverse()]);
    out.marks.push({ series, category: -1, anchors, closed: true, role: 'fill' });
  });
}

/** Adds the category axis and returns the positions of the categories. */
function categoryPositions(plot: Plot, edgeToEdge: boolean): number[] {
  const { w, data } = plot;
  const count = data.categories.length;
  const band = w / Math.max(1, count);
  const positions = data.categories.map((_, i) => {
    if (!edgeToEdge) return (i + 0.5) * band;
    return count === 1 ? w / 2 : (i * w) / (count - 1);
  });
  addCategoryAxis(plot, positions, band);
  return positions;
}

/** Lays out scatter graphs. */
export function layoutScatter(plot: Plot): void {
  const { w, h, data, options, out } = plot;
  const pairs = data.series.map(({ values, xs }) =>
    values.flatMap((y, category) => {
      const x = xs?.[category] ?? null;
      return y === null || x === null ? [] : [{ x, y, category }];
    }),
  );
  const all = pairs.flat();
  const scale = valueAxisScale(
    all.map(({ y }) => y),
    options.value,
    false,
  );
  out.scale = scale;
  addValueAxis(plot, scale);
  const across = niceScale(...(extentOf(all.map(({ x }) => x)) ?? ([0, 1] as const)), 5, false);
  const alongX = (x: number) => ((x - across.min) / (across.max - across.min)) * w;
  const { fontSize, category: axis } = options;
  out.lines.push({ role: 'axis', anchors: lineFrom(0, h, w, h) });
  for (let k = 0; k <= across.divisions; k++) {
    const value = across.min + k * across.step;
    const p = alongX(value);
    if (axis.tickLength === 'full') {
      if (k > 0 && k < across.divisions) out.lines.push({ role: 'grid', anchors: lineFrom(p, 0, p, h) });
    } else if (axis.tickLength !== 'none')
      out.lines.push({ role: 'tick', anchors: lineFrom(p, h, p, h + 4) });
    const text = formatAxisValue(value, across.step, plot.decimal);
    out.texts.push({ role: 'category', text, x: p, y: h + 7 + 0.8 * fontSize, align: 'center' });
  }
  const alongY = valuePosition(plot, scale);
  for (const s of emissionOrder(pairs.length, options.firstColumnFront)) {
    const points = pairs[s].map(({ x, y, category }) => ({ category, x: alongX(x), y: alongY(y) }));
    addLine(plot, s, points);
    // Points without a line always need a marker to be visible.
    if (options.markPoints || !options.connectPoints)
      for (const point of points) addMarker(plot, s, point.category, point);
  }
}
