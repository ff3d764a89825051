import { makeAnchor } from '../../core/geometry/curves';
import type { Anchor, Subpath } from '../../core/geometry/types';

/** Parses the path data of a trace, which only has lines and cubic curves with absolute coordinates. */
export function parseTracePath(data: string): Subpath[] {
  const subpaths: Subpath[] = [];
  for (const [, command, text] of data.matchAll(/([MLCZ])([^MLCZ]*)/g)) {
    const numbers = text.split(/[\s,]+/).flatMap(part => (part ? Number(part) : []));
    const subpath = subpaths.at(-1);
    if (command === 'M') subpaths.push({ anchors: [makeAnchor(numbers[0], numbers[1])], closed: false });
    else if (!subpath) continue;
    else if (command === 'Z') close(subpath);
    else {
      const [x, y] = numbers.slice(-2);
      const anchor = makeAnchor(x, y);
      if (command === 'C') {
        const last = subpath.anchors.at(-1)!;
        [last.ox, last.oy, anchor.ix, anchor.iy] = numbers;
      }
      subpath.anchors.push(anchor);
    }
  }
  return subpaths;
}

/** Closes a subpath and merges its last anchor with the first if both are at the same position. */
function close(subpath: Subpath): void {
  subpath.closed = true;
  const { anchors } = subpath;
  const [first, last] = [anchors[0], anchors.at(-1)] as [Anchor, Anchor];
  if (anchors.length < 2 || Math.abs(first.x - last.x) > 1e-6 || Math.abs(first.y - last.y) > 1e-6) return;
  [first.ix, first.iy] = [last.ix, last.iy];
  anchors.pop();
}
