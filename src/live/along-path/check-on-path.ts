/*
 * Checks the live options of `onPath` nodes against the defaults, and returns the same node object
 * if nothing changed.
 */
import { type Raw, soundLike } from '../../files/format/check-values';
import { ON_PATH_DEFAULTS } from './on-path-options';

export function withSoundOptions(node: Raw): Raw {
  const live = node.live as Raw | undefined;
  if (live?.kind !== 'onPath') return node;
  const sound = soundLike(live, { ...ON_PATH_DEFAULTS, path: '' });
  return sound === live ? node : { ...node, live: sound };
}
