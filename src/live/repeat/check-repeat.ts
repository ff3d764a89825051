import { hasNumbers, isNumberList, type Raw } from '../../files/format/check-values';

const NUMBERS = 'count span cx cy cols rows hSpacing vSpacing x1 y1 x2 y2'.split(' ');

/** Turns repeats with invalid numbers into plain groups of their sources. */
export function withSoundRepeat(node: Raw): Raw {
  const live = node.live as Raw | undefined;
  if (live?.kind !== 'repeat') return node;
  const { frame } = live;
  const isSound = hasNumbers(live, NUMBERS) && (frame == null || (isNumberList(frame) && frame.length === 4));
  return isSound ? node : { ...node, live: undefined };
}
