import type { UserLibrary } from '../../files/libraries/user-libraries';
import type { App } from '../../shell/app/app';
import type { BrushLibrary } from '../brush-catalog';
import { userSourceId } from '../brush-library-menu';
import type { Brush } from '../model/brush';
import { BRUSH_TYPES, brushTypeDefaults } from '../model/brush-types';

const read = new WeakMap<readonly UserLibrary[], readonly BrushLibrary[]>();

/** The libraries that the user has saved; the same list as long as it holds the same. */
export function savedLibraries({ prefs }: App): readonly BrushLibrary[] {
  const stored = prefs.get('userLibraries:brushes');
  let libraries = read.get(stored);
  if (!libraries) {
    libraries = stored.map(({ id, name, items }) => ({
      id: userSourceId(id),
      name,
      brushes: items.flatMap(readBrush),
    }));
    read.set(stored, libraries);
  }
  return libraries;
}

/** A stored brush with all fields of its type. */
function readBrush(item: unknown): Brush | [] {
  const { id, type } = (item ?? {}) as Partial<Brush>;
  const isBrush = typeof id === 'string' && BRUSH_TYPES.some(each => each.id === type);
  return isBrush ? ({ ...brushTypeDefaults(type!), ...(item as Brush) } as Brush) : [];
}
