/*
 * Rebuilds a look for one node so that its paints come from the look and their placement from the
 * node. The base fill and stroke and each item of the appearance stack go through placedAs().
 */
import type { AppearanceItem, Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';
import { hasGradientVector, isGradientPaint } from '../../engines/paint/gradient';
import { dropGradientVector } from '../../engines/paint/gradient-edits';

/** Returns a new appearance in which gradients and patterns keep their position on the node. */
export function keepPaintPlaces(look: StylePatch, node: Node): StylePatch {
  // Stack items are paired by index, so an item without a counterpart on the node gets no
  // placement.
  const { appearance } = look;
  return {
    ...withPlaces(look, node),
    ...(appearance && { appearance: appearance.map((item, i) => withPlaces(item, node.appearance?.[i])) }),
  };
}

type Paints = Pick<AppearanceItem, 'fill' | 'stroke'>;

function withPlaces<P extends Paints>(look: P, before: Paints | undefined): P {
  const { fill, stroke } = look;
  return {
    ...look,
    ...(fill && { fill: placedAs(fill, before?.fill) }),
    ...(stroke && { stroke: placedAs(stroke, before?.stroke) }),
  };
}

function placedAs(paint: Paint, before: Paint | null | undefined): Paint {
  if (paint.type === 'pattern' && before?.type === 'pattern') {
    // Removes the placement that came with the look. A node's pattern shifted by 7 keeps that
    // shift, even if the new pattern is another one.
    const { transform: _, ...plain } = paint;
    return before.transform ? { ...plain, transform: before.transform } : plain;
  }
  if (paint.type === 'freeform') {
    const { frame: _, ...plain } = paint;
    return before?.type === 'freeform' && before.frame ? { ...plain, frame: before.frame } : plain;
  }
  if (!isGradientPaint(paint)) return paint;
  const plain = dropGradientVector(paint);
  // A vector carries over only between gradients of the same type, so a radial gradient replacing
  // a linear one starts without any.
  if (!isGradientPaint(before) || !hasGradientVector(before) || before.type !== paint.type) return plain;
  const { x1, y1, x2, y2 } = before;
  return { ...plain, x1, y1, x2, y2 };
}
