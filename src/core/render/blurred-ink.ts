import type { Node } from '../document/node';
import type { SolidPaint } from '../document/paint-types';
import { activeRasterEffects, liesBeneath } from './raster-effects';

/**
 * The only paint of an object that effects blur or let fade, where that is one plain color; null for all others. There
 * are no colors to be mixed then: in print the object stays on the plates of its ink, and there is just less of it.
 */
export function inkOfBlurred(node: Node): SolidPaint | null {
  if (node.type !== 'path' && node.type !== 'compound' && node.type !== 'text') return null;
  const changing = activeRasterEffects(node)?.filter(effect => !liesBeneath(effect));
  if (!changing?.length || !changing.every(({ type }) => type === 'blur' || type === 'feather')) return null;
  const painted = node.type === 'text' ? [node, ...(node.runs ?? [])] : [node];
  const [paint, ...others] = painted.flatMap(({ fill, stroke }) => [fill, stroke]).filter(each => !!each);
  return paint?.type === 'solid' && !others.length ? paint : null;
}
