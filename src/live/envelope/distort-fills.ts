import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { Node } from '../../core/document/node';
import type { LinearPaint } from '../../core/document/paint-types';
import { makeAnchor } from '../../core/geometry/curves';
import type { Rect, Subpath } from '../../core/geometry/types';
import { standInGroup } from '../../core/live/expand-live';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import { absoluteGradient, gradientColorAt } from '../../paint/model/gradient';
import { bentTiles } from './bent-pattern';
import type { ContentShape } from './content-items';
import type { ContentsDistortion } from './distort-contents';

/** A shape that is being bent. */
export interface BentShape {
  /** The bent outlines. */
  subpaths: Subpath[];
  /** Style and effects of the result. */
  look: Node;
  /** The box around the shape before it was bent. */
  bounds: Rect;
}

export const NO_PAINT = { fill: null, stroke: null, strokeWidth: 0 };
/** From this opacity on, overlaps of neighbouring bands can't be seen. */
const OPAQUE = 0.999;

/** A shape whose fill is bent with it; null for a fill that stays as it is. */
export function distortFill(
  distortion: ContentsDistortion,
  item: ContentShape,
  bent: BentShape,
): string | null {
  const { fill } = item.node;
  // An effect that reshapes the bent outline leaves none by which pieces could be clipped here.
  if (bent.look.effects?.some(({ type, hidden }) => !hidden && hasPathEffectType(type))) return null;
  const { distortGradients, distortPatterns } = distortion.options;
  let pieces: string[] | null = null;
  if (fill?.type === 'linear' && fill.stops.length && distortGradients)
    pieces = gradientBands(distortion, item, fill, bent.bounds);
  else if (fill?.type === 'pattern' && distortPatterns)
    pieces = bentTiles(distortion, fill, bent.bounds, item.source);
  return pieces && clippedFillGroup(distortion, item, bent, pieces);
}

/** A gradient as narrow bands of one colour each; null for one without a direction. */
function gradientBands(
  distortion: ContentsDistortion,
  { subpaths, source }: ContentShape,
  fill: LinearPaint,
  bounds: Rect,
): string[] | null {
  const { x1 = 0, y1 = 0, x2 = 0, y2 = 0 } = absoluteGradient(fill, bounds);
  const length = Math.hypot(x2 - x1, y2 - y1);
  if (length < 1e-9) return null;
  const [dx, dy] = [(x2 - x1) / length, (y2 - y1) / length];
  let [from, to, left, right] = [Infinity, -Infinity, Infinity, -Infinity];
  const reach = (x: number, y: number): void => {
    const along = ((x - x1) * dx + (y - y1) * dy) / length;
    const across = (y - y1) * dx - (x - x1) * dy;
    from = Math.min(from, along);
    to = Math.max(to, along);
    left = Math.min(left, across);
    right = Math.max(right, across);
  };
  for (const { anchors } of subpaths)
    for (const { x, y, ix, iy, ox, oy } of anchors) {
      reach(x, y);
      reach(ix, iy);
      reach(ox, oy);
    }
  const margin = length * 0.001 + 0.5;
  left -= margin;
  right += margin;

  const fineness = 16 + distortion.options.fidelity * 0.8;
  const count = Math.min(256, Math.max(2, Math.ceil((to - from) * fineness)));
  const width = (to - from) / count;
  const colorOf = (band: number) => {
    const middle = Math.min(1, Math.max(0, from + (band + 0.5) * width));
    return gradientColorAt(fill.stops, middle);
  };
  const corner = (along: number, across: number) =>
    makeAnchor(x1 + along * length * dx - across * dy, y1 + along * length * dy + across * dx);
  return Array.from({ length: count }, (_, k) => {
    const { color, opacity } = colorOf(k);
    // Half of the next band lies over this one, so that nothing shows between them.
    const overlap = k + 1 < count && colorOf(k + 1).opacity >= OPAQUE ? width / 2 : 0;
    const [start, end] = [from + k * width, from + (k + 1) * width + overlap];
    const band = [corner(start, left), corner(end, left), corner(end, right), corner(start, right)];
    const [{ anchors }] = distortion.outlines([{ anchors: band, closed: true }]);
    const paint = { type: 'solid' as const, color, ...(opacity < OPAQUE && { opacity }) };
    return distortion.add(createPath(anchors, true, { ...NO_PAINT, fill: paint }), source);
  });
}

/** What fills a shape, clipped by its outline, under its stroke. As a whole it lies on the page as the shape did. */
function clippedFillGroup(
  distortion: ContentsDistortion,
  { node, source }: ContentShape,
  { subpaths, look }: BentShape,
  pieces: readonly string[],
): string {
  const add = (record: Node) => distortion.add(record, source);
  const fillRule = node.type === 'compound' ? node.fillRule : 'nonzero';
  const clipping = distortion.addOutlines(createCompound([], NO_PAINT, { fillRule }), subpaths, source);
  const parts = [add(createGroup([...pieces, clipping], { clip: true }))];
  if (look.stroke && look.strokeWidth) {
    const plain = {
      fill: null,
      effects: [],
      opacity: 1,
      blendMode: 'normal' as const,
      opacityMask: undefined,
    };
    parts.push(distortion.addOutlines({ ...look, ...plain } as Node, subpaths, source));
  }
  const { name, opacity, blendMode, isolate, knockout, opacityMask, effects } = look;
  const whole = { name, opacity, blendMode, isolate, knockout, opacityMask, effects };
  return add({ ...standInGroup({ ...createGroup(), ...whole }), children: parts });
}
