import type { App } from '../../shell/app/app';

/** Everything that Clear can apply to besides the selected objects, innermost first. */
const INNERMOST_FIRST = ['text', 'layers', 'points', 'regions', 'slices', 'artboards', 'guides'] as const;

/** Something that Clear deletes instead of the selected objects while it is chosen. */
export interface Clearing {
  of: (typeof INNERMOST_FIRST)[number];
  /** Returns true if there is something to clear. Without it, Clear is only enabled by selected objects. */
  isChosen?(app: App): unknown;
  /** Clears it. Returns false if there is nothing to clear. */
  clear(app: App): unknown;
}

/** Registered by features. Clear calls them in the order of `INNERMOST_FIRST`, regardless of registration. */
export const clearings: Clearing[] = [];

export function clearingsInOrder(): Clearing[] {
  return INNERMOST_FIRST.flatMap(place => clearings.filter(each => each.of === place));
}
