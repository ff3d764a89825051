import type { Node } from '../../core/document/node';
import { castsAsLight, isLightMode } from '../../core/render/paper-matters';
import { activeRasterEffects, KNOCKOUT, liesBeneath } from '../../core/render/raster-effects';
import { mapNodePaints } from '../plain-paints';

const BLACK = '#000000';

/** A node without anything that it is painted with. */
export const unpainted = (node: Node): Node => ({ ...node, ...mapNodePaints(node, () => null) }) as Node;

/** A node as the plate of light shows it: in black what is mixed so, in white what covers that. */
export function withLightInBlack(node: Node): Node {
  if (node.type === 'root') return node;
  const isLight = isLightMode(node.blendMode);
  // A glow within an object is printed with its inks.
  const shaping = (node.effects ?? []).filter(effect => !liesBeneath(effect) && effect.type !== 'innerGlow');
  const cast = (activeRasterEffects(node) ?? [])
    .filter(effect => liesBeneath(effect) && (isLight || castsAsLight(effect)))
    .map(effect => ({ ...effect, color: BLACK, mode: 'normal', shadowFrom: undefined }));
  const effects = [...shaping, ...cast];
  if (isLight)
    return { ...node, blendMode: 'normal', effects: [...effects, { type: KNOCKOUT, color: BLACK }] } as Node;
  // Groups hold what covers it.
  if (node.type === 'layer' || node.type === 'group') return { ...node, effects } as Node;
  return { ...node, effects: [...effects, { type: KNOCKOUT }] } as Node;
}
