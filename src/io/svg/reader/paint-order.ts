import { APPEARANCE_STROKE_KEYS, normalizeAppearance } from '../../../core/document/appearance';
import type { Node, TextNode } from '../../../core/document/node';
import type { ComputedStyle } from './computed-style';

const USUAL = ['fill', 'stroke', 'markers'] as const;

type Layer = (typeof USUAL)[number];

/** What is painted first, second and last of an object. */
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

/** The object with its stroke below its fill, as labels on maps have it. */
export function withStrokeBelow<N extends Node>(node: N): N {
  if (!node.stroke) return node;
  if (node.type === 'text') return textWithStrokeBelow(node) as N;
  const items = [{ type: 'stroke', base: true } as const, { type: 'fill', base: true } as const];
  return { ...node, ...normalizeAppearance(node, items) };
}

/** A text's own stroke runs over the letters, so that the stack has one instead; strokes of single words stay. */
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
