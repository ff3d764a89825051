import type { Arrowhead, Effect, Node, TextNode } from '../document/node';
import { matrixScaleFactor } from '../geometry/matrix';
import type { Rect } from '../geometry/types';
import { inflateRect } from './rects';

/** Returns how far an effect reaches beyond the bounds of its node, in points. */
export type EffectMarginProvider = (effect: Effect, bounds: Rect | null) => number | null | undefined;

/** Margins of effect types, registered by their features. */
export const effectMarginProviders = new Map<string, EffectMarginProvider>();

/** Returns how far the strokes of a text reach beyond its letters. */
export function letterOutset({ stroke, strokeWidth, transform }: TextNode): number {
  return stroke && strokeWidth > 0 ? (strokeWidth / 2) * matrixScaleFactor(transform) : 0;
}

/**
 * Returns how far a path's stroke can reach beyond its outline at most, assuming the longest possible miter.
 */
export function strokeOutset(node: Node): number {
  const width = node.strokeWidth;
  if (!node.stroke || !width) return 0;
  // Strokes of open paths are always centered.
  const align = node.type === 'path' && !node.closed ? 'center' : node.strokeAlign;
  const half = align === 'inside' ? 0 : align === 'outside' ? width : width / 2;
  const corners = (node.strokeJoin ?? 'miter') === 'miter' ? Math.max(1, node.miterLimit ?? 10) : 1;
  const arrows = Math.max(arrowOutset(node.arrowStart, width), arrowOutset(node.arrowEnd, width));
  return Math.max(half * Math.max(corners, Math.SQRT2), arrows);
}

/**
 * Returns how far a node's visible effects reach beyond its bounds. Each feature's effect works on the object
 * as enlarged by those before it. Shadows and glows surround the result.
 */
export function effectMargin(node: Node, bounds: Rect | null = null): number {
  let grown = 0;
  let around = 0;
  for (const effect of node.effects ?? []) {
    if (effect.hidden) continue;
    const provider = effectMarginProviders.get(effect.type);
    if (provider) grown += provider(effect, bounds && inflateRect(bounds, grown)) || 0;
    else if (effect.type !== 'feather' && effect.type !== 'innerGlow')
      around = Math.max(around, effectReach(effect));
  }
  return grown + around;
}

/** Returns the maximum distance of pixels that a built-in effect combines, in points. */
function effectReach(effect: Effect): number {
  return effectShift(effect) + effectSpread(effect);
}

/** Returns how far a built-in effect moves the object's shape, in points. */
export function effectShift({ type, x, y }: Effect): number {
  return type === 'dropShadow' ? Math.hypot(Number(x) || 0, Number(y) || 0) : 0;
}

/** Returns how far a built-in effect blurs, in points. */
export function effectSpread(effect: Effect): number {
  const number = (key: string, missing = 0) => Number(effect[key] ?? missing) || 0;
  switch (effect.type) {
    case 'dropShadow':
      return 2 * number('blur');
    case 'blur':
    case 'feather':
      return 3 * number('radius');
    case 'outerGlow':
    case 'innerGlow':
      return 3 * number('blur', 5);
    default:
      return 0;
  }
}

function arrowOutset(arrow: Arrowhead | null | undefined, strokeWidth: number): number {
  return arrow ? (8 * strokeWidth * (arrow.scale ?? 100)) / 100 : 0;
}
