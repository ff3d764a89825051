import type { Node } from '../../core/document/node';
import { effectsAroundArtwork } from '../../core/live/expand-live';
import { liesBeneath } from '../../core/render/effect-table';

/** An object as its effect at an index finds it: in the shape that all effects give it, with the earlier ones on pixels. */
export function beforeEffect(node: Node, at: number): Node {
  const around = new Set(effectsAroundArtwork(node));
  const effects = node.effects?.filter(
    (effect, i) => !around.has(effect) || (i < at && !liesBeneath(effect)),
  );
  return { ...node, effects, opacity: 1, blendMode: 'normal' } as Node;
}
