import { paintsInPlace } from '../../core/bounds/paints-in-place';
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Subpath } from '../../core/geometry/types';
import { removeObjects } from '../../editing/operations/selected-objects';
import { cutStroke } from '../../engines/brushes/cut-stroke';
import type { GeomResult } from '../../engines/geometry/geometry-codec';
import { type BuiltItem, lookOf, nodesFromSubpaths } from '../../engines/geometry/results';
import { placeEach } from './edit-paths';
import type { Operand } from './operands';

/** What is left of objects that were cut or erased, by their ids. */
export type Pieces = Map<string, BuiltItem[]>;

/**
 * What the engine has made of objects, each piece in the look of the shape that it was cut from. Objects that it has left
 * alone are missing. `isGone` tells whether a shape that it says nothing about is gone; else it stays as it is.
 */
export function piecesOf(
  doc: Document,
  operands: readonly Operand[],
  results: readonly GeomResult[],
  isGone: (operand: Operand) => boolean = () => false,
): Pieces {
  const left = operands.map((operand): Subpath[][] | null => (isGone(operand) ? [] : null));
  for (const { owner, unchanged, subpaths } of results) {
    if (unchanged) left[owner] = null;
    else left[owner] = [...(left[owner] ?? []), subpaths];
  }
  const pieces: Pieces = new Map();
  for (const [i, { source }] of operands.entries()) if (left[i]) pieces.set(source.id, []);
  for (const [i, { source, node, shape }] of operands.entries()) {
    const outlines = left[i] ?? [[...shape.subpaths]];
    const painted = { ...node, ...paintsInPlace(doc, node) } as Node;
    const look = lookOf(painted);
    // One path alone clips a group, so that all parts of a mask have to stay together.
    const parts = clipsItsGroup(doc, source.id) ? [outlines.flat()] : outlines;
    const lookOfPart = (subpaths: Subpath[]) =>
      subpaths.length === 1 ? { ...look, ...cutStroke(painted, subpaths[0]) } : look;
    const built = parts.flatMap(subpaths => nodesFromSubpaths(subpaths, {}, lookOfPart(subpaths)) ?? []);
    pieces.get(source.id)?.push(...built);
  }
  return pieces;
}

/**
 * Puts pieces where their objects were, and takes the objects away that have none, inside an open transaction. Answers
 * the ids of the pieces.
 */
export function replaceByPieces(editor: Editor, pieces: Pieces): string[] {
  const gone = [...pieces].flatMap(([id, items]) => (items.length ? [] : id));
  const left = new Map([...pieces].filter(([, items]) => items.length));
  const ids = placeEach(editor.doc, left, 'instead');
  if (gone.length) removeObjects(editor, gone);
  return ids;
}
