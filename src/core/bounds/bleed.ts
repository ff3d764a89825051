import { isFiniteNumber } from '../../base/numbers';
import type { RootRecord, Sides } from '../document/node';
import type { Rect } from '../geometry/types';

/** Returns an artboard including the document's bleed, or null if there is no bleed. */
export function withBleed(root: Pick<RootRecord, 'bleed'>, { x, y, w, h }: Rect): Rect | null {
  // Some documents have one number for all sides.
  const bleed: Partial<Sides> | number | undefined = root.bleed;
  const side = (name: keyof Sides) => {
    const value = typeof bleed === 'number' ? bleed : bleed?.[name];
    return isFiniteNumber(value) && value > 0 ? value : 0;
  };
  const [top, right, bottom, left] = [side('top'), side('right'), side('bottom'), side('left')];
  if (!(top || right || bottom || left)) return null;
  return { x: x - left, y: y - top, w: w + left + right, h: h + top + bottom };
}
