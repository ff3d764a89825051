import type { App } from '../../shell/app/app';

/** All that Clear can mean beside the selected objects, from the innermost outwards. */
const INNERMOST_FIRST = ['text', 'layers', 'points', 'regions', 'slices', 'artboards', 'guides'] as const;

/** Something that Clear is for while it is chosen, and not for the selected objects. */
export interface Clearing {
  of: (typeof INNERMOST_FIRST)[number];
  /** Whether there is something; without it the command is enabled by selected objects alone. */
  isChosen?(app: App): unknown;
  /** Clears it, or answers false where there is nothing of the kind. */
  clear(app: App): unknown;
}

/** The command Clear asks those of the innermost things first, whichever feature was installed first. */
export const clearings: Clearing[] = [];

export function clearingsInOrder(): Clearing[] {
  return INNERMOST_FIRST.flatMap(place => clearings.filter(each => each.of === place));
}
