import { createPath, createText, styleOf } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import { lastingFieldsOf } from '../../core/document/in-place-of';
import type { Node, PathNode, StyleFields } from '../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../core/document/node-defaults';
import type { Paint, SolidPaint } from '../../core/document/paint-types';
import { transformAnchors } from '../../core/geometry/curves';
import { identityMatrix } from '../../core/geometry/matrix';
import type { Anchor, Rect } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { colorOfBlack } from '../../engines/paint/chosen-color';
import { type GraphDesign, graphDesigns } from './graph-designs';
import { graphLayout } from './graph-layout';
import type { GraphLabel } from './graph-layout-types';
import { GRAPH_PALETTE, graphOptions, isGraph } from './graph-record';
import { rectAnchors } from './graph-shapes';
import { legendKeys } from './legend-keys';
import { placeColumnDesign, placeGraphDesign, type SeriesFields } from './place-design';

export { keepLegendKeys, releaseGraph } from './legend-keys';
export { designView } from './place-design';

const SHADOW_OFFSET = 3;

type Style = Partial<StyleFields>;

/** Draws a graph: grid, shadows, marks, axes, legend and labels, from back to front. */
export function generateGraph(doc: DocumentView, graph: Node): GeneratedArtwork {
  if (!isGraph(graph)) return { items: [] };
  const options = graphOptions(graph.live.options);
  const matrix = graph.live.matrix ?? identityMatrix();
  const layout = graphLayout(graph.live);
  const keys = legendKeys(doc, graph);
  const items: Node[] = [];
  // In CMYK, thin lines and small type use black ink only, so that misregistration can't blur them.
  const isForPress = doc.root.colorMode === 'CMYK';
  const black: SolidPaint = { type: 'solid', ...(isForPress ? colorOfBlack(100) : { color: '#000000' }) };
  const gray: SolidPaint = { type: 'solid', ...(isForPress ? colorOfBlack(35) : { color: '#a6a6a6' }) };

  const addPath = (anchors: readonly Anchor[], closed: boolean, style: Style, own?: SeriesFields) => {
    const extra = { id: newVirtualId(graph.id), ...own } as Partial<PathNode>;
    items.push(createPath(transformAnchors(anchors, matrix), closed, style, extra));
  };
  const addLabel = ({ text, x, y, align }: GraphLabel) => {
    if (!text) return;
    const char = { ...CHAR_DEFAULTS, fontSize: options.fontSize };
    const para = { ...PARA_DEFAULTS, align };
    const id = newVirtualId(graph.id);
    items.push(createText(text, x, y, { id, transform: matrix, char, para, fill: black, strokeWidth: 0 }));
  };
  const { lineScale = 1 } = graph.live;
  const lineStyle = (stroke: SolidPaint, width: number): Style => ({
    fill: null,
    stroke,
    strokeWidth: width * lineScale,
  });
  const own = layout.data.series.map((_, i) => seriesFields(keys.get(i)));
  const fills = layout.data.series.map((_, i) => seriesStyle(keys.get(i), i));
  const strokes = fills.map((style, i) =>
    seriesLineStyle(style, i, lineScale * Math.max(1, options.lineWidth / 2)),
  );

  for (const { role, anchors, closed } of layout.lines)
    if (role === 'grid') addPath(anchors, !!closed, lineStyle(gray, 0.5));
  if (options.shadow)
    for (const { role, anchors } of layout.marks)
      if (role === 'fill') addPath(moved(anchors), true, { fill: black, stroke: null, strokeWidth: 0 });
  const designs = new Map(graphDesigns(doc).map(design => [design.id, design]));
  const extra = new Map<string, Node>();
  const placing = (series: number) => ({ doc, matrix, extra, own: own[series] });
  const addDesign = (series: number, design: GraphDesign, rect: Rect) => {
    items.push(...placeGraphDesign(placing(series), design, rect));
  };
  let bar = 0;
  for (const { role, anchors, closed, series, rect } of layout.marks) {
    const { column, marker } = options.series[series] ?? {};
    const columnDesign = role === 'fill' && rect && designs.get(column?.design ?? '');
    const markerDesign = role === 'marker' && rect && designs.get(marker?.design ?? '');
    const entry = role === 'fill' && rect ? layout.bars[bar++] : undefined;
    const placed = columnDesign && entry && placeColumnDesign(placing(series), columnDesign, entry, column!);
    if (placed) items.push(...placed);
    else if (markerDesign) addDesign(series, markerDesign, grown(rect));
    else addPath(anchors, closed, (role === 'line' ? strokes : fills)[series], own[series]);
  }
  for (const { role, anchors } of layout.lines)
    if (role !== 'grid') addPath(anchors, false, lineStyle(black, role === 'axis' ? 0.75 : 0.5));
  for (const { series, rect, label } of layout.legend) {
    const { column, marker } = options.series[series] ?? {};
    const design = designs.get(column?.design ?? '') ?? designs.get(marker?.design ?? '');
    if (design) addDesign(series, design, rect);
    else addPath(rectAnchors(rect), true, fills[series], own[series]);
    addLabel(label);
  }
  layout.texts.forEach(addLabel);
  return { items, extra };
}

/** Makes marker designs 1.5 times as large as plain markers. */
function grown({ x, y, w, h }: Rect): Rect {
  return { x: x - w / 4, y: y - h / 4, w: 1.5 * w, h: 1.5 * h };
}

function moved(anchors: readonly Anchor[]): Anchor[] {
  return transformAnchors(anchors, [1, 0, 0, 1, SHADOW_OFFSET, SHADOW_OFFSET]);
}

/** Fields that marks take from their legend key. `source` makes a click on a mark select the key. */
function seriesFields(key: PathNode | undefined): SeriesFields {
  return key ? { ...lastingFieldsOf(key), source: key.id } : {};
}

function paletteFill(series: number): SolidPaint {
  return { type: 'solid', color: GRAPH_PALETTE[series % GRAPH_PALETTE.length] };
}

/** Returns the style of the legend key, adapted for the marks of its series. */
function seriesStyle(key: PathNode | undefined, series: number): Style {
  if (!key) return { fill: paletteFill(series), stroke: null, strokeWidth: 0 };
  const { appearance, ...style } = styleOf(key);
  return {
    ...style,
    fill: fitting(key.fill),
    stroke: fitting(key.stroke),
    effects: key.effects ?? [],
    ...(appearance && {
      appearance: appearance.map(item =>
        'paint' in item ? { ...item, paint: fitting(item.paint as Paint) } : item,
      ),
    }),
  };
}

/**
 * Removes the position of a gradient and keeps its angle, so that it fits each mark instead of the small key.
 */
function fitting<P extends Paint | null>(paint: P): P {
  if (!paint || (paint.type !== 'linear' && paint.type !== 'radial') || paint.x1 === undefined) return paint;
  const { x1, y1, x2, y2, ...gradient } = paint;
  const angle = (Math.atan2(y1! - y2!, x2! - x1) * 180) / Math.PI;
  return { ...gradient, angle } as P;
}

function seriesLineStyle(style: Style, series: number, strokeWidth: number): Style {
  const isStroked = !!style.stroke && !!style.strokeWidth;
  const fill = style.fill?.type === 'solid' ? style.fill : paletteFill(series);
  return {
    ...style,
    fill: null,
    ...(!isStroked && { stroke: fill, strokeWidth }),
    strokeJoin: 'round',
    strokeCap: 'round',
  };
}
