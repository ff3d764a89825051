import type { App } from '../../shell/app/app';

/** Everything that is edited in place and left like isolation mode, innermost first. */
const INNERMOST_FIRST = ['mockup', 'symbol', 'pattern', 'mask'] as const;

/** An edit mode that Exit Isolation Mode can end. */
export interface EditedPlace {
  is: (typeof INNERMOST_FIRST)[number];
  /** Returns true if the mode can be exited without an isolated object. */
  isOpen?(app: App): unknown;
  /** Exits the mode if it is active. `further` continues with the next mode, or with isolation mode. */
  leave(app: App, further: () => Promise<unknown>): unknown;
}

/**
 * Registered by features. Exit Isolation Mode calls them in the order of `INNERMOST_FIRST`, regardless of
 * registration.
 */
export const editedPlaces: EditedPlace[] = [];

export function editedPlacesInOrder(): EditedPlace[] {
  return INNERMOST_FIRST.flatMap(place => editedPlaces.filter(each => each.is === place));
}
