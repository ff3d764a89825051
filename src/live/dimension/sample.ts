import type { Anchor, Point } from '../../core/geometry/types';
import { svgElement } from '../../shell/ui/svg-element';
import { createDimension } from './create-dimension';
import { dimensionEndShapes, heavyWidth } from './dimension-artwork';
import { dimensionLayout } from './dimension-layout';
import type { DimensionKind, DimensionNode, DimensionStyle, MeasuredPoints } from './dimension-record';
import { arcPoints } from './layout-angle';

const WIDTH = 260;
const HEIGHT = 96;

/** A sample for each kind: the measured object as path data, with the measured points. */
const SAMPLES: Readonly<
  Record<DimensionKind, MeasuredPoints & { at: Point; orient?: DimensionNode['orient']; object: string }>
> = {
  linear: {
    p1: { x: 40, y: 78 },
    p2: { x: 220, y: 78 },
    at: { x: 130, y: 52 },
    orient: 'horizontal',
    object: 'M40 78v14M220 78v14',
  },
  angular: {
    vertex: { x: 70, y: 80 },
    p1: { x: 230, y: 80 },
    p2: { x: 160, y: 12 },
    at: { x: 160, y: 45 },
    object: 'M230 80H70L160 12',
  },
  radial: {
    p1: { x: 90, y: 50 },
    p2: { x: 128, y: 39.5 },
    at: { x: 180, y: 25 },
    object: 'M129.4 50a39.4 39.4 0 1 1-78.8 0a39.4 39.4 0 1 1 78.8 0',
  },
};

/** Draws a preview of a dimension style. */
export function dimensionSample(
  style: DimensionStyle,
  kind: DimensionKind,
  documentUnits = 'pt',
): SVGSVGElement {
  const { object, orient, at, ...points } = SAMPLES[kind];
  const dimension = createDimension(kind, points, { orient, at, dim: style });
  const { segments, arcs, ends, label, text } = dimensionLayout(dimension, points, documentUnits);
  const { lineColor, lineWidth, fontSize } = style;
  const line = (d: string, width = lineWidth) =>
    svgElement('path', { d, fill: 'none', stroke: lineColor, 'stroke-width': width });
  const figures = svgElement('text', {
    y: 0.35 * fontSize,
    'text-anchor': 'middle',
    'font-family': style.fontFamily,
    'font-size': fontSize,
    fill: style.textColor,
    transform: `translate(${label.x} ${label.y}) rotate(${(label.angle * 180) / Math.PI})`,
  });
  figures.textContent = text;
  return svgElement(
    'svg',
    {
      class: 'dim-sample',
      viewBox: `0 0 ${WIDTH} ${HEIGHT}`,
      role: 'img',
      'aria-label': `Sample: ${text}`,
    },
    svgElement('path', { class: `dim-sample-object ${kind}`, d: object }),
    ...[...segments, ...arcs.map(arcPoints)].map(points => line(polyline(points))),
    ...ends
      .flatMap(end => dimensionEndShapes(end, style))
      .map(({ anchors, filled, heavy }) =>
        filled
          ? svgElement('path', { d: outline(anchors), fill: lineColor })
          : line(polyline(anchors), heavy ? heavyWidth(style) : lineWidth),
      ),
    figures,
  );
}

const polyline = (points: readonly Point[]): string => `M${points.map(({ x, y }) => `${x} ${y}`).join('L')}`;

function outline(anchors: readonly Anchor[]): string {
  const curves = anchors.map((from, i) => {
    const to = anchors[(i + 1) % anchors.length];
    return `C${from.ox} ${from.oy} ${to.ix} ${to.iy} ${to.x} ${to.y}`;
  });
  return `M${anchors[0].x} ${anchors[0].y}${curves.join('')}Z`;
}
