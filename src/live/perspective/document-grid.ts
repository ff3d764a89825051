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
  const stored = root.perspective;
  const [known, key] = stored ? [sound, stored] : [usual, artboards ?? NO_ARTBOARDS];
  let grid = (known as WeakMap<object, PerspectiveGrid>).get(key);
  if (!grid) {
    grid = stored
      ? normalizePerspectiveGrid(stored, artboards?.[0])
      : defaultPerspectiveGrid('two', artboards?.[0]);
    (known as WeakMap<object, PerspectiveGrid>).set(key, grid);
  }
  return grid;
}

const NO_ARTBOARDS: readonly Artboard[] = [];

export function hasStoredGrid({ root }: DocumentView): boolean {
  return !!root.perspective;
}
