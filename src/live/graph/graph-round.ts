/*
 * Turns the data of a plot into marks, lines and texts for pie and radar graphs, appending them to
 * `out` in drawing order. Pies split a full turn by each positive value's share of the category
 * total, and their radius can follow that total. Radar graphs turn values into distances from the
 * centre on one common scale, also stored in `out.scale`. Both measure angles clockwise from 12
 * o'clock, with y growing downwards.
 */
import { clamp } from '../../base/numbers';
import { valueLabel } from './graph-axes';
import { allValues } from './graph-columns';
import type { Plot } from './graph-layout-types';
import { valueAxisScale } from './graph-scale';
import { addMarker, anchorsAt, emissionOrder, lineFrom, wedgeAnchors } from './graph-shapes';

/** Lays out one pie for each category, with a wedge for each positive value. */
export function layoutPies(plot: Plot): void {
  const { w, h, data, options, out } = plot;
  const { categories, series } = data;
  const count = categories.length;
  if (!count) return;
  // Null, missing and negative values count as 0, so they add nothing to the total and get no
  // wedge.
  const part = (s: number, category: number) => Math.max(0, series[s].values[category] ?? 0);
  const totals = categories.map((_, i) => series.reduce((sum, _each, s) => sum + part(s, i), 0));
  const largest = totals.reduce((most, total) => Math.max(most, total), 0) || 1;
  const size = options.fontSize;
  const room = categories.some(Boolean) ? 2 * size : 0;

  const addPie = (category: number, cx: number, cy: number, radius: number) => {
    if (!(totals[category] > 0) || !(radius > 0)) return;
    let angle = 0;
    for (const s of wedgeOrder(plot, category)) {
      const sweep = (part(s, category) / totals[category]) * 2 * Math.PI;
      if (!sweep) continue;
      const anchors = wedgeAnchors(cx, cy, radius, angle, angle + sweep);
      out.marks.push({ series: s, category, anchors, closed: true, role: 'fill' });
      const middle = angle + sweep / 2;
      const text = series[s].name;
      if (options.pieLegend === 'wedges' && text)
        out.texts.push({
          role: 'wedge',
          text,
          x: cx + Math.sin(middle) * 0.62 * radius,
          y: cy - Math.cos(middle) * 0.62 * radius + 0.35 * size,
          align: 'center',
        });
      angle += sweep;
    }
  };

  if (options.piePosition === 'stacked') {
    const radius = Math.min(w, h - room) / 2;
    // Larger pies come first, so smaller ones are drawn over them instead of being hidden. Area
    // follows the total, not the radius: a total of 25 against a largest of 100 gives sqrt(0.25),
    // half the radius.
    const byTotal = categories.map((_, i) => i).sort((a, b) => totals[b] - totals[a]);
    for (const i of byTotal) addPie(i, w / 2, (h - room) / 2, radius * Math.sqrt(totals[i] / largest));
    return;
  }
  // Aims at roughly square cells: 6 pies in 300 by 200 give sqrt(9) = 3 columns and 2 rows. A wide
  // area can yield more columns than pies, so the cell width divides by the smaller number.
  const columns = Math.max(1, Math.round(Math.sqrt((count * w) / h)));
  const cell = { w: w / Math.min(columns, count), h: h / Math.ceil(count / columns) };
  const base = Math.max(1, Math.min(cell.w, cell.h - room) / 2 - 0.4 * size);
  categories.forEach((text, i) => {
    const cx = ((i % columns) + 0.5) * cell.w;
    const top = Math.floor(i / columns) * cell.h;
    const radius = options.piePosition === 'even' ? base : base * Math.sqrt(totals[i] / largest);
    addPie(i, cx, top + (cell.h - room) / 2, radius);
    const y = top + cell.h - room / 2 + 0.35 * size;
    if (text) out.texts.push({ role: 'category', text, x: cx, y, align: 'center' });
  });
}

function wedgeOrder({ data, options }: Plot, category: number): number[] {
  const order = emissionOrder(data.series.length, false);
  if (options.pieSort === 'none') return order;
  // With 'first', every pie is sorted by the first category, so wedges keep one order across pies;
  // otherwise each pie uses its own values. Ties stay in series order because the sort is stable.
  const by = options.pieSort === 'first' ? 0 : category;
  const value = (s: number) => data.series[s].values[by] ?? 0;
  return order.sort((a, b) => value(b) - value(a));
}

/** Lays out radar graphs, with one spoke for each category. */
export function layoutRadar(plot: Plot): void {
  const { w, h, data, options, out } = plot;
  const { categories, series } = data;
  const { fontSize: size, value: axis } = options;
  const scale = valueAxisScale(allValues(plot), axis);
  out.scale = scale;
  const [cx, cy, reach] = [w / 2, h / 2, Math.min(w, h) / 2];
  const slots = Math.max(3, categories.length);
  // The scale minimum lies at the centre and the maximum at `reach`: from 0 to 10 with a reach of
  // 100, the value 5 lies 50 out. Clamping keeps values beyond a manual scale inside the graph;
  // `further` is added afterwards, unscaled.
  const pointAt = (category: number, value: number, further = 0) => {
    const angle = (2 * Math.PI * category) / slots;
    const distance =
      ((clamp(value, scale.min, scale.max) - scale.min) / (scale.max - scale.min)) * reach + further;
    return { x: cx + distance * Math.sin(angle), y: cy - distance * Math.cos(angle) };
  };

  categories.forEach((text, i) => {
    const end = pointAt(i, scale.max);
    out.lines.push({ role: 'axis', anchors: lineFrom(cx, cy, end.x, end.y) });
    if (!text) return;
    const angle = (2 * Math.PI * i) / slots;
    const [sin, down] = [Math.sin(angle), -Math.cos(angle)];
    const { x, y } = pointAt(i, scale.max, 6);
    // Labels below the centre hang under their point, those above sit on it, and those at the
    // sides are centred on it vertically.
    const drop = down > 0.2 ? 0.9 : down < -0.2 ? -0.1 : 0.35;
    const align = Math.abs(sin) < 0.2 ? 'center' : sin > 0 ? 'left' : 'right';
    out.texts.push({ role: 'category', text, x, y: y + drop * size, align });
  });
  for (let k = 1; k <= scale.divisions; k++) {
    const value = scale.min + k * scale.step;
    const { x, y } = pointAt(0, value);
    if (axis.tickLength === 'full') {
      const ring = anchorsAt(categories.map((_, i) => pointAt(i, value)));
      if (categories.length > 2) out.lines.push({ role: 'grid', anchors: ring, closed: true });
    } else if (axis.tickLength !== 'none')
      out.lines.push({ role: 'tick', anchors: lineFrom(x - 4, y, x + 4, y) });
    const text = valueLabel(plot, scale, value);
    out.texts.push({ role: 'value', text, x: x - 7, y: y + 0.35 * size, align: 'right' });
  }

  for (const s of emissionOrder(series.length, options.firstColumnFront)) {
    const points = series[s].values.flatMap((value, category) =>
      value === null ? [] : [{ category, ...pointAt(category, value) }],
    );
    if (options.connectPoints && points.length > 1) {
      // Nulls were dropped from the points, so a line with gaps stays open: 4 points for 5
      // categories are not joined back to the start. Filled shapes are closed regardless.
      const closed = options.filledLines || points.length === categories.length;
      const role = options.filledLines ? 'fill' : 'line';
      out.marks.push({ series: s, category: -1, anchors: anchorsAt(points), closed, role });
    }
    if (options.markPoints) for (const point of points) addMarker(plot, s, point.category, point);
  }
}
