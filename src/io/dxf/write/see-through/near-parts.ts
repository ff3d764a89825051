import { UserError } from '../../../../base/user-error';
import { rectsIntersect } from '../../../../core/bounds/rects';
import type { Rect } from '../../../../core/geometry/types';
import { TOO_INTRICATE } from '../../../../engines/geometry/geometry-engine';

/** The numbers of what lies so near a part that one may cover the other. */
export interface Neighbours {
  below: number[];
  /** From the lowest. */
  above: number[];
}

/** Finds the neighbours of parts, which are listed from the lowest. Fails where these are more than `most` pairs. */
export function neighboursOf(parts: readonly { box: Rect | null }[], most: number): Neighbours[] {
  const found = parts.map((): Neighbours => ({ below: [], above: [] }));
  const boxes = parts.flatMap(({ box }, i) => (box ? [{ ...box, i }] : [])).sort((a, b) => a.x - b.x);
  let pairs = 0;
  for (const [k, box] of boxes.entries())
    for (let next = k + 1; next < boxes.length && boxes[next].x <= box.x + box.w; next++) {
      const other = boxes[next];
      if (!rectsIntersect(box, other)) continue;
      if (++pairs > most) throw new UserError(TOO_INTRICATE);
      found[Math.min(box.i, other.i)].above.push(Math.max(box.i, other.i));
      found[Math.max(box.i, other.i)].below.push(Math.min(box.i, other.i));
    }
  for (const { above } of found) above.sort((a, b) => a - b);
  return found;
}
