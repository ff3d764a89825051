import type { Anchor } from '../../core/geometry/types';
import { ARROWHEAD_SHAPES } from '../../engines/paint/arrowhead-shapes';
import type { PathEnd } from '../../engines/paint/arrowheads';
import { svgElement } from '../../shell/ui/svg-element';

const WIDTH = 60;
const HEIGHT = 16;
/** The line width, which is the unit of the arrowhead shapes. */
const UNIT = 1.6;
/** The x coordinate of the arrowheads' reference point. */
const FRONT = 54;

/** Returns an icon of a line with an arrowhead at one end, or of a plain line. */
export function arrowheadPreview(shapeId: string | null | undefined, end: PathEnd): SVGSVGElement {
  const shape = shapeId && Object.hasOwn(ARROWHEAD_SHAPES, shapeId) ? ARROWHEAD_SHAPES[shapeId] : null;
  const lineEnd = FRONT + (shape ? shape.attach * UNIT : 0);
  const group = svgElement(
    'g',
    { transform: end === 'start' ? `translate(${WIDTH} 0) scale(-1 1)` : null },
    svgElement('path', { d: `M4 8H${lineEnd}`, stroke: 'currentColor', 'stroke-width': UNIT, fill: 'none' }),
  );
  if (shape) {
    const d = shape.contours.map(contourData).join('');
    group.append(svgElement('path', { d, fill: 'currentColor', 'fill-rule': 'evenodd' }));
  }
  const viewBox = `0 0 ${WIDTH} ${HEIGHT}`;
  return svgElement('svg', { viewBox, width: WIDTH, height: HEIGHT, 'aria-hidden': 'true' }, group);
}

function contourData(anchors: readonly Anchor[]): string {
  const at = (x: number, y: number) => `${FRONT + UNIT * x} ${HEIGHT / 2 + UNIT * y}`;
  const curves = anchors.map((from, i) => {
    const to = anchors[(i + 1) % anchors.length];
    return `C${at(from.ox, from.oy)} ${at(to.ix, to.iy)} ${at(to.x, to.y)}`;
  });
  return `M${at(anchors[0].x, anchors[0].y)}${curves.join('')}Z`;
}
