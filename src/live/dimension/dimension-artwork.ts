/*
 * Turns the calculated layout of a dimension into paths and a text node. `generateDimension` gets
 * the layout from `dimensionGeometry`, and `dimensionItems` draws its segments and arcs, then the
 * shapes at the line ends, then the label. Each item gets a virtual id of its own and names the
 * dimension as its source. `dimensionDependencies` lists the inputs outside the record, so a new
 * input to the artwork has to be added there too.
 */
import { createPath, createText } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node, StyleFields } from '../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../core/document/node-defaults';
import { makeAnchor } from '../../core/geometry/curves';
import { ellipseAnchors } from '../../core/geometry/shapes';
import type { Anchor, Point } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { keptPaint } from '../../engines/paint/kept-color';
import { type DimensionNode, type DimensionStyle, dimensionStyle } from './dimension-record';
import { add, normalOf, towards, unit } from './dimension-vectors';
import { dimensionGeometry, heldObjects } from './held-points';
import type { Arc, DimensionLayout, LineEnd } from './layout-parts';
import { labelMeasures } from './measure-label';

/** Returns the line width of ticks. */
export const heavyWidth = ({ lineWidth }: DimensionStyle): number =>
  Math.max(1.6 * lineWidth, lineWidth + 0.5);

export interface EndShape {
  anchors: Anchor[];
  closed: boolean;
  filled: boolean;
  /** Whether the shape has a thicker line. */
  heavy: boolean;
}

export function generateDimension(doc: DocumentView, dimension: DimensionNode): GeneratedArtwork {
  return { items: dimensionItems(dimension, dimensionGeometry(doc, dimension)) };
}

/** Returns everything that the artwork of a dimension depends on besides its own record. */
export function dimensionDependencies(doc: DocumentView, dimension: DimensionNode): readonly unknown[] {
  return [doc.root.units, labelMeasures(), ...heldObjects(doc, dimension)];
}

function dimensionItems(dimension: DimensionNode, layout: DimensionLayout): Node[] {
  const style = dimensionStyle(dimension.dim);
  const color = keptPaint(style.lineColor, style.lineColorFields);
  const line: Partial<StyleFields> = { fill: null, stroke: color, strokeWidth: style.lineWidth };
  const made = () => ({ id: newVirtualId(dimension.id), source: dimension.id });
  const path = (anchors: Anchor[], closed: boolean, look: Partial<StyleFields>) =>
    createPath(anchors, closed, look, made());
  // Arcs with a sweep of practically zero are dropped, as they would become paths with coinciding
  // anchors.
  const items: Node[] = [
    ...layout.segments.map(ends => path(ends.map(corner), false, line)),
    ...layout.arcs
      .filter(({ sweep }) => Math.abs(sweep) > 1e-6)
      .map(arc => path(arcAnchors(arc), false, line)),
  ];
  for (const { anchors, closed, filled, heavy } of layout.ends.flatMap(end =>
    dimensionEndShapes(end, style),
  )) {
    // Ticks are drawn thicker and with butt caps, so that the caps don't add to their length. With
    // a line width of 0.5, `heavyWidth` gives max(0.8, 1) = 1.
    const outline: Partial<StyleFields> = {
      ...line,
      strokeWidth: heavy ? heavyWidth(style) : style.lineWidth,
      strokeCap: heavy ? 'butt' : 'round',
      strokeJoin: 'round',
    };
    items.push(path(anchors, closed, filled ? { fill: color, stroke: null, strokeWidth: 0 } : outline));
  }
  if (layout.text) items.push(labelText(layout, style, made()));
  return items;
}

/** Returns the shapes at one end of a dimension line. */
export function dimensionEndShapes({ x, y, ux, uy }: LineEnd, { ends, endSize }: DimensionStyle): EndShape[] {
  const tip = { x, y };
  const along = { x: ux, y: uy };
  const across = normalOf(along);
  // `ux` and `uy` give the direction in which an arrow points, so its base lies behind the tip.
  // With an `endSize` of 10, a filled arrow is 10 long and 6 wide, and an open one is 7.2 wide.
  const base = add(tip, along, -endSize);
  const half = 0.3 * endSize;
  const shape = (points: Point[], more: Partial<EndShape> = {}): EndShape[] => [
    { anchors: points.map(corner), closed: false, filled: false, heavy: false, ...more },
  ];
  switch (ends) {
    case 'arrow':
      return shape([tip, add(base, across, half), add(base, across, -half)], { closed: true, filled: true });
    case 'open':
      return shape([add(base, across, 1.2 * half), tip, add(base, across, -1.2 * half)]);
    case 'tick': {
      // The sum of the two directions slants by 45°, and the tick has its middle on the end of the
      // line.
      const slant = unit(add(along, across));
      return shape([add(tip, slant, -endSize / 2), add(tip, slant, endSize / 2)], { heavy: true });
    }
    case 'dot': {
      const r = Math.max(0.75, endSize / 5);
      return shape([], { anchors: ellipseAnchors(x - r, y - r, 2 * r, 2 * r), closed: true, filled: true });
    }
    default:
      return [];
  }
}

const corner = ({ x, y }: Point): Anchor => makeAnchor(x, y);

function arcAnchors({ cx, cy, r, a0, sweep }: Arc): Anchor[] {
  // Each curve covers a quarter turn at most, so a sweep of 120° becomes two parts of 60°.
  // Subtracting 1e-9 keeps rounding errors from adding a part to an exact quarter turn.
  const parts = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 2) - 1e-9));
  const part = sweep / parts;
  // The usual handle length for approximating a circular arc, about 0.552 r for a quarter turn.
  // Its sign follows the sweep, so the handles also fit arcs that run backwards.
  const handle = (4 / 3) * Math.tan(part / 4) * r;
  return Array.from({ length: parts + 1 }, (_, i) => {
    const out = towards(a0 + part * i);
    const point = add({ x: cx, y: cy }, out, r);
    // The first anchor has no incoming handle and the last one no outgoing handle; there the
    // handle coincides with the point.
    const before = i ? add(point, normalOf(out), -handle) : point;
    const after = i < parts ? add(point, normalOf(out), handle) : point;
    return makeAnchor(point.x, point.y, before.x, before.y, after.x, after.y);
  });
}

function labelText(
  { text, label }: DimensionLayout,
  { fontFamily, fontSize, textColor, textColorFields }: DimensionStyle,
  made: { id: string; source: string },
): Node {
  // The text is centered on the origin, so the matrix turns it about the label position.
  const [cos, sin] = [Math.cos(label.angle), Math.sin(label.angle)];
  // Places the baseline so that the digits are centered vertically on the label position.
  return createText(text, 0, 0.35 * fontSize, {
    ...made,
    transform: [cos, sin, -sin, cos, label.x, label.y],
    char: { ...CHAR_DEFAULTS, fontFamily, fontSize },
    para: { ...PARA_DEFAULTS, align: 'center' },
    fill: keptPaint(textColor, textColorFields),
    strokeWidth: 0,
  });
}
