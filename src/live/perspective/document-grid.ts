import type { DocumentView } from '../../core/document/document-view';
import type { Artboard } from '../../core/document/node';
import { defaultPerspectiveGrid, normalizePerspectiveGrid, type PerspectiveGrid } from './perspective-grid';

declare module '../../core/document/node' {
  interface RootRecord {
    /** The document's perspective, as it was stored; `docPerspectiveGrid` answers what it comes to. */
    perspective?: PerspectiveGrid;
  }
}

const sound = new WeakMap<object, PerspectiveGrid>();
const usual = new WeakMap<readonly Artboard[], PerspectiveGrid>();

/** The grid that a document has, or would have: the same object as long as it is the same grid. */
export function docPerspectiveGrid({ root, artboards }: DocumentView): PerspectiveGrid {
  if (root.perspective) return soundGrid(root.perspective, artboards?.[0]);
  const key = artboards ?? NO_ARTBOARDS;
  let grid = usual.get(key);
  if (!grid) usual.set(key, (grid = defaultPerspectiveGrid('two', key[0])));
  return grid;
}

/** What a stored grid comes to; the same object for the same record. */
export function soundGrid(stored: PerspectiveGrid, artboard?: Artboard): PerspectiveGrid {
  let grid = sound.get(stored);
  if (!grid) sound.set(stored, (grid = normalizePerspectiveGrid(stored, artboard)));
  return grid;
}

const NO_ARTBOARDS: readonly Artboard[] = [];

export function hasStoredGrid({ root }: DocumentView): boolean {
  return !!root.perspective;
}
