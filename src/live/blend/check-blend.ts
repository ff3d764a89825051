/*
 * Runs a node's blend options through `soundLike` and copies the node only if another value comes
 * back.
 */
import { type Raw, soundLike } from '../../files/format/check-values';
import { BLEND_DEFAULTS } from './blend-options';

export function withSoundBlend(node: Raw): Raw {
  const blend = node.blend && soundLike(node.blend, BLEND_DEFAULTS);
  return blend === node.blend ? node : { ...node, blend };
}
