/*
 * Turns the user's stored brush libraries into catalog libraries and remembers the result for each
 * stored array.
 */
import type { Brush } from '../../engines/brushes/brush';
import { soundBrushes } from '../../files/format/check-brushes';
import { readNeeds, withoutForeignLinks } from '../../files/libraries/library-needs';
import type { UserLibrary } from '../../files/libraries/user-libraries';
import type { App } from '../../shell/app/app';
import type { BrushLibrary } from '../brush-catalog';
import { userSourceId } from '../brush-library-menu';

/**
 * Keyed by the stored array itself, so a new array is converted afresh and the old entry can be
 * collected.
 */
const read = new WeakMap<readonly UserLibrary[], readonly BrushLibrary[]>();

/** Returns the user's brush libraries. The same list until they change. */
export function savedLibraries({ prefs }: App): readonly BrushLibrary[] {
  const stored = prefs.get('userLibraries:brushes');
  let libraries = read.get(stored);
  if (!libraries) {
    libraries = stored.map(({ id, name, items }) => {
      const needs = readNeeds(items);
      const brushes = withoutForeignLinks(soundBrushes(items) as unknown as Brush[], needs);
      // `needs` gets the same processed brushes, not the raw items.
      return { id: userSourceId(id), name, brushes, needs: { ...needs, brushes } };
    });
    read.set(stored, libraries);
  }
  return libraries;
}
