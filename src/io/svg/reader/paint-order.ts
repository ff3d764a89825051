import { APPEARANCE_STROKE_KEYS, normalizeAppearance } from '../../../core/document/appearance';
import type { Node, TextNode } from '../../../core/document/node';
import type { ComputedStyle } from './computed-style';

const USUAL = ['fill', 'stroke', 'markers'] as const;

type Layer = (typeof USUAL)[number];

/** Returns the painting order of fill, stroke and markers. */
export function paintOrderOf(style: ComputedStyle): readonly Layer[] {
  const words = style['paint-order'].trim().toLowerCase().split(/\s+/);
  const isSound = words.every((word, i) => USUAL.includes(word as Layer) && words.indexOf(word) === i);
  return isSound ? [...new Set([...(words as Layer[]), ...USUAL])] : USUAL;
}

export function hasStrokeFirst(style: ComputedStyle): boolean {
  if (!style['paint-order']) return false;
  const order = paintOrderOf(style);
  return order.indexOf('stroke') < order.indexOf('fill');
}

/** Returns the object with its stroke below its fill, as for labels on maps. */
export function withStrokeBelow<N extends Node>(node: N): N {
  if (!node.stroke) return node;
  if (node.type === 'text') return textWithStrokeBelow(node) as N;
  const items = [{ type: 'stroke', base: true } as const, { type: 'fill', base: true } as const];
  return { ...node, ...normalizeAppearance(node, items) };
}

/**
 * Moves a text's stroke to the appearance stack, since its own stroke is always above the letters. Texts
 * whose runs have their own strokes stay unchanged.
 */
function textWithStrokeBelow(node: TextNode): TextNode {
  if (node.runs?.some(run => 'stroke' in run || 'strokeWidth' in run)) return node;
  const stroke = Object.fromEntries(
    ['stroke' as const, ...APPEARANCE_STROKE_KEYS].flatMap(key =>
      key in node ? [[key, node[key as keyof TextNode]]] : [],
    ),
  );
  const { appearance } = normalizeAppearance(node, [{ type: 'stroke', ...stroke }, { type: 'contents' }]);
  return { ...node, stroke: null, appearance };
}
