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
