import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Anchor } from '../../core/geometry/types';
import { removeEmptyContainers } from '../base/remove-empty-containers';
import { reshapePath } from '../base/reshape-path';
import { segmentHits, selectedSegment } from '../base/segment-selection';
import { withoutAnchors, withoutSegments } from './path-pieces';
import { stopClipping } from './selected-objects';

/** Deletes the selected objects, and of partly selected paths only those parts. Answers whether there was anything. */
export function deleteSelection(editor: Editor, label = 'Clear'): boolean {
  const { doc, isolation } = editor;
  const top = editor.topSelection();
  if (!top.length) return false;
  const parents = top.flatMap(id => doc.get(id)?.parent ?? []);
  const segment = selectedSegment(editor);
  const partial = [...editor.anchors].filter(([id]) => editor.isPartiallySelected(id));
  const apart = new Set(partial.map(([id]) => id));
  doc.transact(label, () => {
    if (segment) deleteSegments(doc, segment.id, [segment.index]);
    else {
      for (const [id, anchors] of partial)
        if (anchors.size) deleteAnchors(doc, id, anchors);
        else deleteSegments(doc, id, segmentHits(editor, id));
      for (const id of top) if (!apart.has(id)) deleteObject(doc, id);
    }
    removeEmptyContainers(doc, parents, isolation);
    editor.clearSelection();
  });
  return true;
}

function deleteObject(doc: Document, id: string): void {
  stopClipping(doc, id);
  doc.remove(id);
}

function deleteAnchors(doc: Document, id: string, anchors: ReadonlySet<number>): void {
  const path = doc.get(id) as PathNode;
  replacePath(doc, path, withoutAnchors(path, anchors));
}

function deleteSegments(doc: Document, id: string, indices: readonly number[]): void {
  if (!indices.length) return;
  const path = doc.get(id) as PathNode;
  const pieces = withoutSegments(path, indices);
  // A closed path that is opened in one place is still the same path.
  if (path.closed && pieces.length === 1 && pieces[0].length === path.anchors.length)
    reshapePath(doc, path, pieces[0], { closed: false });
  else replacePath(doc, path, pieces);
}

/** Puts the pieces that are left of a path in its place, each with its look. */
function replacePath(doc: Document, path: PathNode, pieces: readonly Anchor[][]): void {
  const parent = doc.parentOf(path.id);
  if (!parent) return;
  if (!pieces.length) stopClipping(doc, path.id);
  const index = parent.children!.indexOf(path.id);
  for (const [i, anchors] of pieces.entries())
    doc.insert(pieceOf(path, anchors, false), parent.id, index + i);
  doc.remove(path.id);
}

/** A part of a path as a path of its own, which looks the same and is no live shape. */
export function pieceOf({ shape: _, ...path }: PathNode, anchors: Anchor[], closed: boolean): PathNode {
  return { ...path, id: newId('p'), anchors, closed };
}
