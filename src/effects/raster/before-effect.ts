import type { Node } from '../../core/document/node';
import { effectsAroundArtwork } from '../../core/live/expand-live';
import { liesBeneath } from '../../core/render/effect-table';

const originals = new WeakMap<Node, Node>();

/** Returns the node that an input of one of its effects was made from. */
export function originalOf(input: Node): Node {
  return originals.get(input) ?? input;
}

/**
 * Returns an object as the input of one of its effects, with path effects and all earlier pixel effects
 * applied.
 */
export function beforeEffect(node: Node, at: number): Node {
  const around = new Set(effectsAroundArtwork(node));
  const effects = node.effects?.filter(
    (effect, i) => !around.has(effect) || (i < at && !liesBeneath(effect)),
  );
  const input = { ...node, effects, opacity: 1, blendMode: 'normal' } as Node;
  originals.set(input, originalOf(node));
  return input;
}
