import type { Needs } from '../core/document/definitions';
import type { Brush } from '../engines/brushes/brush';

/** A collection outside of any document. */
export interface BrushLibrary {
  id: string;
  name: string;
  brushes: readonly Brush[];
  /** The inks and patterns that their artwork is painted with. */
  needs?: Needs;
}

interface BrushCatalog {
  /** The brushes of a document that has no list of its own. */
  defaults: readonly Brush[];
  libraries: readonly BrushLibrary[];
}

let provider = (): BrushCatalog => ({ defaults: [], libraries: [] });
let catalog: BrushCatalog | null = null;
let byId: Map<string, Brush> | null = null;

/** Sets where the built-in brushes come from; they are made when they are first asked for. */
export function setBrushCatalog(provide: () => BrushCatalog): void {
  provider = provide;
  catalog = null;
  byId = null;
}

export function brushLibraries(): readonly BrushLibrary[] {
  return brushCatalog().libraries;
}

export function defaultBrushes(): readonly Brush[] {
  return brushCatalog().defaults;
}

export function findBuiltInBrush(id: string): Brush | undefined {
  if (!byId) {
    const { defaults, libraries } = brushCatalog();
    byId = new Map(
      [...defaults, ...libraries.flatMap(({ brushes }) => brushes)].map(each => [each.id, each]),
    );
  }
  return byId.get(id);
}

function brushCatalog(): BrushCatalog {
  if (!catalog) {
    const { defaults, libraries } = provider();
    catalog = { defaults: Object.freeze([...defaults]), libraries };
  }
  return catalog;
}
