import type { RootRecord } from './node';

/** The smallest default distance between artboards, in points. */
export const LEAST_ARTBOARD_GAP = 20;

/**
 * Returns the default distance between artboards. The bleeds of neighbors must not overlap, since they would
 * be printed.
 */
export function artboardGap({ bleed, units }: Pick<RootRecord, 'bleed' | 'units'>): number {
  const gap = Math.max(LEAST_ARTBOARD_GAP, bleed.left + bleed.right, bleed.top + bleed.bottom);
  // Artboards between whole pixels would be exported blurred.
  return units === 'px' ? Math.ceil(gap) : gap;
}

/** Returns a stored distance, or undefined if it is only a default one. */
export function enteredGap(gap: number | undefined, root: Pick<RootRecord, 'bleed' | 'units'>) {
  const isOffered = gap === LEAST_ARTBOARD_GAP || Math.abs((gap ?? 0) - artboardGap(root)) < 0.01;
  return isOffered ? undefined : gap;
}
