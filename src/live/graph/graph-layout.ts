import { matrixScaleFactor } from '../../core/geometry/matrix';
import type { Rect } from '../../core/geometry/types';
import { pathEffectState } from '../../core/live/path-effects';
import { layoutBars } from './graph-columns';
import { type GraphData, parseGraphData } from './graph-data';
import type { GraphLayout, GraphMark, Plot } from './graph-layout-types';
import { layoutAreas, layoutLines, layoutScatter } from './graph-lines';
import { type GraphRecord, type GraphType, graphOptions, graphShape, isHorizontal } from './graph-record';
import { layoutPies, layoutRadar } from './graph-round';
import { measureGraphLabel } from './measure-label';
import { decimalSignOf } from './read-numbers';
import { thinned } from './thin-data';

const LAYOUTS: Readonly<Record<GraphType, (plot: Plot) => void>> = {
  column: layoutBars,
  'stacked-column': layoutBars,
  bar: layoutBars,
  'stacked-bar': layoutBars,
  line: layoutLines,
  area: layoutAreas,
  scatter: layoutScatter,
  pie: layoutPies,
  radar: layoutRadar,
};

const STACKED = new Set<GraphType>(['stacked-column', 'stacked-bar', 'area', 'pie']);

/** Minimum distance between rows, in document points. Closer rows are merged. */
const FINEST_ROW = 0.5;
/** Minimum width of a bar, in document points. Narrower bars can't be printed, so their rows are merged. */
const FINEST_BAR = 0.25;

const layouts = new WeakMap<GraphRecord, { fonts: object; layout: GraphLayout }>();

/** Returns the layout of a graph, cached until its record or the loaded fonts change. */
export function graphLayout(live: GraphRecord): GraphLayout {
  const fonts = pathEffectState();
  const known = layouts.get(live);
  if (known?.fonts === fonts) return known.layout;
  const layout = layoutGraph(live);
  layouts.set(live, { fonts, layout });
  return layout;
}

/** Computes the layout of a graph in its own coordinates. */
function layoutGraph(live: GraphRecord): GraphLayout {
  const { type, w, h } = graphShape(live);
  const table = live.data ?? [];
  const decimal = decimalSignOf(table, live.decimal);
  const data = drawnRows(parseGraphData(table, type, decimal), live);
  const out: GraphLayout = {
    type,
    data,
    marks: [],
    lines: [],
    texts: [],
    legend: [],
    keys: [],
    bars: [],
    scale: null,
  };
  const plot: Plot = {
    type,
    w,
    h,
    data,
    options: graphOptions(live.options),
    out,
    // Graphs from older files have no `decimal` and keep the point on their axes.
    decimal: live.decimal ? decimal : '.',
  };
  LAYOUTS[type](plot);
  addLegend(plot);
  out.keys = keyRects(out);
  return out;
}

function drawnRows(data: GraphData, live: GraphRecord): GraphData {
  const { type, w, h } = graphShape(live);
  const room = Math.max(w, h) * (live.matrix ? matrixScaleFactor(live.matrix) : 1);
  const bars = type === 'column' || type === 'bar' ? data.series.length : 1;
  return thinned(data, room / Math.max(FINEST_ROW, bars * FINEST_BAR), STACKED.has(type));
}

/** Adds the legend above the plot or to its right. */
function addLegend({ type, w, data, options, out }: Plot): void {
  const { series } = data;
  if (!series.some(({ name }) => name) || (type === 'pie' && options.pieLegend !== 'standard')) return;
  const size = options.fontSize;
  const [swatch, gap] = [Math.max(6, size), 0.6 * size];
  const add = (index: number, x: number, middle: number) =>
    out.legend.push({
      series: index,
      rect: { x, y: middle - swatch / 2, w: swatch, h: swatch },
      label: { text: series[index].name, x: x + swatch + gap, y: middle + 0.35 * size, align: 'left' },
    });
  const hasFarAxis = options.valueAxis !== 'left';
  if (options.legendTop) {
    const middle = (isHorizontal(type) && hasFarAxis ? -3.8 : -2.2) * size;
    let x = 0;
    series.forEach(({ name }, i) => {
      add(i, x, middle);
      x += swatch + gap + (name ? measureGraphLabel(name, size) : 0) + 1.5 * size;
    });
    return;
  }
  const hasAxisThere = hasFarAxis && !isHorizontal(type) && type !== 'pie' && type !== 'radar';
  const numbers = ['0000', ...out.texts.filter(({ x }) => x > w).map(({ text }) => text)];
  const room = hasAxisThere ? Math.max(...numbers.map(text => measureGraphLabel(text, size))) + 8 : 0;
  const x = w + 1.5 * size + room;
  for (const i of series.keys()) add(i, x, i * (swatch + gap) + swatch / 2);
}

/** Returns the rectangles of the legend keys: their swatches or, without a legend, their first marks. */
function keyRects({ data, legend, marks }: GraphLayout): Rect[] {
  const first = new Map<number, GraphMark>();
  for (const mark of marks) if (!first.has(mark.series)) first.set(mark.series, mark);
  return data.series.map((_, i) => {
    const mark = first.get(i);
    return legend[i]?.rect ?? (mark ? boundsOf(mark) : { x: 0, y: 0, w: 1, h: 1 });
  });
}

function boundsOf({ anchors }: GraphMark): Rect {
  const [a] = anchors;
  let [left, top, right, bottom] = [a.x, a.y, a.x, a.y];
  for (const { x, y } of anchors) {
    [left, right] = [Math.min(left, x), Math.max(right, x)];
    [top, bottom] = [Math.min(top, y), Math.max(bottom, y)];
  }
  return { x: left, y: top, w: Math.max(0.01, right - left), h: Math.max(0.01, bottom - top) };
}
