import type { Anchor } from '../../core/geometry/types';
import { ARROWHEAD_SHAPES } from '../model/arrowhead-shapes';
import type { PathEnd } from '../model/arrowheads';

const SVG = 'http://www.w3.org/2000/svg';
const WIDTH = 60;
const HEIGHT = 16;
/** The line's width, in which arrowheads are measured. */
const UNIT = 1.6;
/** Where the fronts of the shapes stand. */
const FRONT = 54;

/** A small picture of a line with an arrowhead at one end; without a shape the bare line. */
export function arrowheadPreview(shapeId: string | null | undefined, end: PathEnd = 'end'): SVGSVGElement {
  const shape = shapeId && Object.hasOwn(ARROWHEAD_SHAPES, shapeId) ? ARROWHEAD_SHAPES[shapeId] : null;
  const lineEnd = FRONT + (shape ? shape.attach * UNIT : 0);
  const group = element('g', end === 'start' ? { transform: `translate(${WIDTH} 0) scale(-1 1)` } : {});
  group.append(
    element('path', {
      d: `M4 8H${lineEnd}`,
      stroke: 'currentColor',
      'stroke-width': String(UNIT),
      fill: 'none',
    }),
  );
  if (shape) {
    const d = shape.contours.map(contourData).join('');
    group.append(element('path', { d, fill: 'currentColor', 'fill-rule': 'evenodd' }));
  }
  const svg = element('svg', {
    viewBox: `0 0 ${WIDTH} ${HEIGHT}`,
    width: String(WIDTH),
    height: String(HEIGHT),
    'aria-hidden': 'true',
  });
  svg.append(group);
  return svg;
}

function contourData(anchors: readonly Anchor[]): string {
  const at = (x: number, y: number) => `${FRONT + UNIT * x} ${HEIGHT / 2 + UNIT * y}`;
  const curves = anchors.map((from, i) => {
    const to = anchors[(i + 1) % anchors.length];
    return `C${at(from.ox, from.oy)} ${at(to.ix, to.iy)} ${at(to.x, to.y)}`;
  });
  return `M${at(anchors[0].x, anchors[0].y)}${curves.join('')}Z`;
}

function element<K extends keyof SVGElementTagNameMap>(
  tag: K,
  attributes: Readonly<Record<string, string>>,
): SVGElementTagNameMap[K] {
  const made = document.createElementNS(SVG, tag);
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, value);
  return made;
}
