import { paintsInPlace } from '../../core/bounds/paints-in-place';
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Subpath } from '../../core/geometry/types';
import { type BuiltItem, lookOf, nodesFromSubpaths } from '../../editing/operations/results';
import { removeObjects } from '../../editing/operations/selected-objects';
import { cutStroke } from '../../engines/brushes/cut-stroke';
import type { GeomResult } from '../../engines/geometry/geometry-codec';
import { placeEach } from './edit-paths';
import type { Operand } from './operands';

/** The remaining pieces of cut or erased objects, by the ids of these objects. */
export type Pieces = Map<string, BuiltItem[]>;

/**
 * Builds pieces from the engine's results, with the attributes of the shapes that they were cut from.
 * Unchanged objects are left out. `isGone` decides whether a shape without a result was removed or stays
 * unchanged.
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
    // Only one path can clip a group, so all parts of a clipping path stay together.
    const parts = clipsItsGroup(doc, source.id) ? [outlines.flat()] : outlines;
    const lookOfPart = (subpaths: Subpath[]) =>
      subpaths.length === 1 ? { ...look, ...cutStroke(painted, subpaths[0]) } : look;
    const built = parts.flatMap(subpaths => nodesFromSubpaths(subpaths, {}, lookOfPart(subpaths)) ?? []);
    pieces.get(source.id)?.push(...built);
  }
  return pieces;
}

/**
 * Replaces objects with their pieces and deletes those without any. Returns the ids of the pieces. Must run
 * inside a transaction.
 */
export function replaceByPieces(editor: Editor, pieces: Pieces): string[] {
  const gone = [...pieces].flatMap(([id, items]) => (items.length ? [] : id));
  const left = new Map([...pieces].filter(([, items]) => items.length));
  const ids = placeEach(editor.doc, left, 'instead');
  if (gone.length) removeObjects(editor, gone);
  return ids;
}
