import type { Document } from './document';

/**
 * What stands on artboards without being artwork. Before an artboard moves with its artwork, each companion answers how
 * to put its things at a distance from where they are now.
 */
export type ArtboardCompanion = (doc: Document, index: number) => (dx: number, dy: number) => void;

export const artboardCompanions: ArtboardCompanion[] = [];

export function companionsOf(doc: Document, index: number): (dx: number, dy: number) => void {
  const moves = artboardCompanions.map(companion => companion(doc, index));
  return (dx, dy) => {
    for (const move of moves) move(dx, dy);
  };
}

/**
 * Makes something else of artwork that was copied for another artboard and wouldn't look the same there, inside the
 * transaction; answers what there is then.
 */
export const artboardCopies = new Set<(doc: Document, ids: readonly string[]) => readonly string[]>();
