import type { Node } from '../../core/document/node';
import { effectsAroundArtwork } from '../../core/live/expand-live';
import { liesBeneath } from '../../core/render/effect-table';

/**
 * Returns an object as the input of one of its effects, with path effects and all earlier pixel effects
 * applied.
 */
export function beforeEffect(node: Node, at: number): Node {
  const around = new Set(effectsAroundArtwork(node));
  const effects = node.effects?.filter(
    (effect, i) => !around.has(effect) || (i < at && !liesBeneath(effect)),
  );
  return { ...node, effects, opacity: 1, blendMode: 'normal' } as Node;
}
