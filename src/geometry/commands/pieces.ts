import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { clipsItsGroup } from '../../tools/base/placement';
import { removeObjects } from '../../tools/operations/selected-objects';
import type { PathItem } from '../engine/engine-shapes';
import type { GeomResult } from '../engine/geometry-codec';
import { type BuiltItem, lookOf, nodesFromSubpaths } from '../engine/results';
import { paintsInPlace } from './divided-look';
import { placeEach } from './edit-paths';

/** What is left of objects that were cut or erased, by their ids. */
export type Pieces = Map<string, BuiltItem[]>;

/**
 * What the engine has made of each object, in the look that the object has. Those that it has left alone are missing, as
 * are those of which nothing is left.
 */
export function piecesOf(
  doc: Document,
  targets: readonly PathItem[],
  results: readonly GeomResult[],
): Pieces {
  const pieces: Pieces = new Map();
  targets.forEach((target, i) => {
    const own = results.filter(({ owner }) => owner === i);
    if (!own.length || own.some(({ unchanged }) => unchanged)) return;
    const outlines = own.map(({ subpaths }) => subpaths);
    const look = { ...lookOf(target), ...paintsInPlace(doc, target) };
    // One path alone clips a group, so that all parts of a mask have to stay together.
    const parts = clipsItsGroup(doc, target.id) ? [outlines.flat()] : outlines;
    const built = parts.flatMap(subpaths => nodesFromSubpaths(subpaths, {}, look) ?? []);
    if (built.length) pieces.set(target.id, built);
  });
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
