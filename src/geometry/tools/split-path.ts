import { insertAnchorAt } from '../../core/geometry/curves';
import type { Anchor, Subpath } from '../../core/geometry/types';

/** The distance from a segment's end below which a position counts as the end. */
const AT_END = 1e-6;

/**
 * Cuts a path on segment `index` at `t`. Returns one open path for a closed one and two for an open one.
 * Returns null if an open path is cut at its end.
 */
export function splitPathAt(
  anchors: readonly Anchor[],
  closed: boolean,
  index: number,
  t: number,
): Subpath[] | null {
  const isInside = t > AT_END && t < 1 - AT_END;
  const whole = isInside ? insertAnchorAt(anchors, closed, index, t) : anchors;
  const at = t <= AT_END ? index : (index + 1) % whole.length;
  const cut = whole[at];
  const last = { ...cut, ox: cut.x, oy: cut.y };
  const first = { ...cut, ix: cut.x, iy: cut.y };
  if (closed)
    return [{ anchors: [first, ...whole.slice(at + 1), ...whole.slice(0, at), last], closed: false }];
  if (at === 0 || at === whole.length - 1) return null;
  return [
    { anchors: [...whole.slice(0, at), last], closed: false },
    { anchors: [first, ...whole.slice(at + 1)], closed: false },
  ];
}
