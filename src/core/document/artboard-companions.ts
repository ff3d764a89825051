import type { Document } from './document';

/**
 * Moves things on artboards that aren't artwork, such as a perspective grid. Called before an artboard moves
 * with its artwork. Returns a function that moves them to a distance from their original place.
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
 * Replaces copied artwork that wouldn't look the same on its new artboard. Called inside the transaction with
 * the ids of the copies. Returns the resulting ids.
 */
export const artboardCopies = new Set<(doc: Document, ids: readonly string[]) => readonly string[]>();
