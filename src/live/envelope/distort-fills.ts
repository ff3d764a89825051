import { clamp } from '../../base/numbers';
import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { Node, OpacityMask } from '../../core/document/node';
import type { LinearPaint, SolidPaint } from '../../core/document/paint-types';
import { makeAnchor } from '../../core/geometry/curves';
import type { Rect, Subpath } from '../../core/geometry/types';
import { standInGroup } from '../../core/live/expand-live';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import { absoluteGradient, isGradientPaint } from '../../engines/paint/gradient';
import { gradientPaintAt } from '../../engines/paint/mix-inks';
import { gradientOpacityMask } from '../../geometry/commands/gradient-bands';
import { distortPatternFill } from './bent-pattern';
import type { ContentShape } from './content-items';
import type { ContentsDistortion } from './distort-contents';

/** A distorted shape. */
export interface BentShape {
  /** The distorted outlines. */
  subpaths: Subpath[];
  /** The style and effects of the result. */
  look: Node;
  /** The bounds before the distortion. */
  bounds: Rect;
}

export const NO_PAINT = { fill: null, stroke: null, strokeWidth: 0 };

/** Adds a shape whose fill is distorted with it. Returns null if the fill stays as it is. */
export function distortFill(
  distortion: ContentsDistortion,
  item: ContentShape,
  bent: BentShape,
): string | null {
  const { fill } = item.node;
  // Path effects change the outline later, so it can't clip the fill here.
  if (bent.look.effects?.some(({ type, hidden }) => !hidden && hasPathEffectType(type))) return null;
  const { distortGradients, distortPatterns } = distortion.options;
  let pieces: string[] | null = null;
  if (fill?.type === 'linear' && fill.stops.length && distortGradients)
    pieces = gradientBands(distortion, item, fill, bent.bounds);
  else if (fill?.type === 'pattern' && distortPatterns)
    pieces = distortPatternFill(distortion, fill, bent.bounds, item.source);
  const mask = isGradientPaint(fill) ? gradientOpacityMask(fill, bent.bounds) : undefined;
  return pieces && clippedFillGroup(distortion, item, bent, pieces, mask);
}

/**
 * Splits a gradient into bands of a single color. Each band extends below all later ones, so that there are
 * no gaps. Returns null if the gradient has no length.
 */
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
  const paintOf = (band: number): SolidPaint => {
    const { opacity: _, ...paint } = gradientPaintAt(fill.stops, clamp(from + (band + 0.5) * width, 0, 1));
    return paint;
  };
  const corner = (along: number, across: number) =>
    makeAnchor(x1 + along * length * dx - across * dy, y1 + along * length * dy + across * dx);
  return Array.from({ length: count }, (_, k) => {
    const start = from + k * width;
    const band = [corner(start, left), corner(to, left), corner(to, right), corner(start, right)];
    const [{ anchors }] = distortion.outlines([{ anchors: band, closed: true }]);
    return distortion.add(createPath(anchors, true, { ...NO_PAINT, fill: paintOf(k) }), source);
  });
}

/**
 * Adds a group with the pieces of a fill, clipped by the outline, and the stroke in front. The group has the
 * opacity, blend mode and effects of the shape.
 */
function clippedFillGroup(
  distortion: ContentsDistortion,
  { node, source }: ContentShape,
  { subpaths, look }: BentShape,
  pieces: readonly string[],
  mask?: OpacityMask,
): string {
  const add = (record: Node) => distortion.add(record, source);
  const fillRule = node.type === 'compound' ? node.fillRule : 'nonzero';
  const clipping = distortion.addOutlines(createCompound([], NO_PAINT, { fillRule }), subpaths, source);
  const parts = [add(createGroup([...pieces, clipping], { clip: true, opacityMask: mask }))];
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
