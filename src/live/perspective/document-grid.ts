import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import type { Artboard } from '../../core/document/node';
import { defaultPerspectiveGrid, normalizePerspectiveGrid, type PerspectiveGrid } from './perspective-grid';

declare module '../../core/document/node' {
  interface RootRecord {
    /** The grid as stored. Read it through `docPerspectiveGrid`, which fixes invalid values. */
    perspective?: PerspectiveGrid;
  }
}

const sound = new WeakMap<object, PerspectiveGrid>();
const usual = new WeakMap<readonly Artboard[], PerspectiveGrid>();

/**
 * Returns the grid of a document, or the default one. Returns the same object until the grid changes, so it
 * can be used as a cache key.
 */
export function docPerspectiveGrid({ root, artboards }: DocumentView): PerspectiveGrid {
  if (root.perspective) return soundGrid(root.perspective, artboards?.[0]);
  const key = artboards ?? NO_ARTBOARDS;
  return getOrMake(usual, key, () => defaultPerspectiveGrid('two', key[0]));
}

/** Returns a stored grid with invalid values fixed. Cached for each record. */
export function soundGrid(stored: PerspectiveGrid, artboard?: Artboard): PerspectiveGrid {
  return getOrMake(sound, stored, () => normalizePerspectiveGrid(stored, artboard));
}

const NO_ARTBOARDS: readonly Artboard[] = [];

export function hasStoredGrid({ root }: DocumentView): boolean {
  return !!root.perspective;
}
