import type { RootRecord } from './node';

/** Between artboards that nobody has placed, in points, if their bleeds need no more. */
export const LEAST_ARTBOARD_GAP = 20;

/**
 * How far apart artboards stand unless somebody wants another distance: far enough that no bleed lies on a neighbor, which
 * would be printed with it.
 */
export function artboardGap({ bleed, units }: Pick<RootRecord, 'bleed' | 'units'>): number {
  const gap = Math.max(LEAST_ARTBOARD_GAP, bleed.left + bleed.right, bleed.top + bleed.bottom);
  // Pictures of artboards between pixels are blurred.
  return units === 'px' ? Math.ceil(gap) : gap;
}

/** A remembered distance if somebody has entered it, and not just left the one that was offered. */
export function enteredGap(gap: number | undefined, root: Pick<RootRecord, 'bleed' | 'units'>) {
  const isOffered = gap === LEAST_ARTBOARD_GAP || Math.abs((gap ?? 0) - artboardGap(root)) < 0.01;
  return isOffered ? undefined : gap;
}
