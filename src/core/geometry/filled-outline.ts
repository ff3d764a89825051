import type { Subpath } from './types';

/**
 * Returns the outline of a path's fill. An open path is closed by a straight line, even if its ends have
 * handles.
 */
export function filledOutline({ anchors, closed }: Subpath): Subpath {
  if (closed || anchors.length < 2) return { anchors, closed: true };
  const [first, last] = [anchors[0], anchors[anchors.length - 1]];
  const start = { ...first, ix: first.x, iy: first.y };
  const end = { ...last, ox: last.x, oy: last.y };
  return { anchors: [start, ...anchors.slice(1, -1), end], closed: true };
}
