import type { Needs } from '../core/document/definitions';
import type { Brush } from '../engines/brushes/brush';

/** A collection of brushes outside of documents. */
export interface BrushLibrary {
  id: string;
  name: string;
  brushes: readonly Brush[];
  /** The swatches and patterns used by the brushes. */
  needs?: Needs;
}

interface BrushCatalog {
  /** The brushes of documents without their own list. */
  defaults: readonly Brush[];
  libraries: readonly BrushLibrary[];
}

let provider = (): BrushCatalog => ({ defaults: [], libraries: [] });
let catalog: BrushCatalog | null = null;
let byId: Map<string, Brush> | null = null;

/** Sets the provider of the built-in brushes. It is called on first use. */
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
