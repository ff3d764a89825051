import type { Node } from '../../core/document/node';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import { liesBeneath } from '../../core/render/raster-effects';

/** An object as its effect at an index finds it: reshaped by all effects on outlines, with the earlier ones on pixels. */
export function beforeEffect(node: Node, at: number): Node {
  const effects = node.effects?.filter(
    (effect, i) => hasPathEffectType(effect.type) || (i < at && !liesBeneath(effect)),
  );
  return { ...node, effects, opacity: 1, blendMode: 'normal' } as Node;
}
