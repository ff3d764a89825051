import type { App } from '../../shell/app/app';

/** What is edited in place and left like isolation, from the innermost outwards. */
const INNERMOST_FIRST = ['mockup', 'symbol', 'pattern', 'mask'] as const;

/** A place that people go into, and that Exit Isolation Mode leads out of. */
export interface EditedPlace {
  is: (typeof INNERMOST_FIRST)[number];
  /** Whether it can be left while nothing is isolated. */
  isOpen?(app: App): unknown;
  /** Leaves it; `further` leaves what is isolated, or edited, in it or around it. */
  leave(app: App, further: () => Promise<unknown>): unknown;
}

/** Exit Isolation Mode asks the innermost first, whichever feature was installed first. */
export const editedPlaces: EditedPlace[] = [];

export function editedPlacesInOrder(): EditedPlace[] {
  return INNERMOST_FIRST.flatMap(place => editedPlaces.filter(each => each.is === place));
}
