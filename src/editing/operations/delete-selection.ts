import { newId } from '../../core/document/ids';
import type { PathNode, TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Anchor } from '../../core/geometry/types';
import { arrowheadsInRow } from '../../engines/paint/arrowheads';
import { editablePath } from '../../engines/type/layout/editable-path';
import { reshapePath } from '../gestures/reshape-path';
import { segmentHits, selectedSegment } from '../gestures/segment-selection';
import { keptAlong, withoutAnchors, withoutSegments } from './path-pieces';
import { removeObject, removeObjects } from './selected-objects';

/**
 * Deletes the selected objects, and only the selected parts of partly selected paths. Returns false if
 * nothing is selected.
 */
export function deleteSelection(editor: Editor, label = 'Clear'): boolean {
  const { doc } = editor;
  const top = editor.topSelection();
  if (!top.length) return false;
  const segment = selectedSegment(editor);
  const partial = [...editor.anchors].filter(([id]) => editor.isPartiallySelected(id));
  const apart = new Set(partial.map(([id]) => id));
  doc.transact(label, () => {
    if (segment) deleteSegments(editor, segment.id, [segment.index]);
    else {
      for (const [id, anchors] of partial)
        if (anchors.size) deleteAnchors(editor, id, anchors);
        else deleteSegments(editor, id, segmentHits(editor, id));
      removeObjects(
        editor,
        top.filter(id => !apart.has(id)),
      );
    }
    editor.clearSelection();
  });
  return true;
}

function deleteAnchors(editor: Editor, id: string, anchors: ReadonlySet<number>): void {
  const node = editor.doc.get(id)!;
  if (node.type === 'text') {
    deleteTextAnchors(editor, node, anchors);
    return;
  }
  const path = node as PathNode;
  replacePath(editor, path, withoutAnchors(path, anchors));
}

function deleteSegments(editor: Editor, id: string, indices: readonly number[]): void {
  const { doc } = editor;
  if (!indices.length) return;
  const node = doc.get(id)!;
  if (node.type === 'text') {
    deleteTextAnchors(editor, node, editor.selectedAnchors(id));
    return;
  }
  const path = node as PathNode;
  const pieces = withoutSegments(path, indices);
  // A closed path that is opened in one place remains the same path.
  if (path.closed && pieces.length === 1 && pieces[0].length === path.anchors.length) {
    const piece = { anchors: pieces[0], closed: false };
    reshapePath(doc, path, piece.anchors, { closed: false, ...keptAlong(path, piece) });
  } else replacePath(editor, path, pieces);
}

/**
 * Deletes anchors from the path of a text. The path stays in one piece. If too few anchors remain, the text
 * is deleted.
 */
function deleteTextAnchors(editor: Editor, text: TextNode, anchors: ReadonlySet<number>): void {
  const path = editablePath(text)!;
  const left = path.anchors.filter((_, i) => !anchors.has(i));
  if (left.length < (text.kind === 'area' ? 3 : 2)) removeObject(editor, text.id);
  else reshapePath(editor.doc, path, left);
}

/** Replaces a path by its remaining pieces, which keep its appearance. */
function replacePath(editor: Editor, path: PathNode, pieces: readonly Anchor[][]): void {
  const { doc } = editor;
  const parent = doc.parentOf(path.id);
  if (!parent) return;
  if (!pieces.length) {
    removeObject(editor, path.id);
    return;
  }
  const index = parent.children!.indexOf(path.id);
  const [first, ...others] = pieces.map((anchors, i) => {
    const headed = { ...path, ...arrowheadsInRow(path, i, pieces.length) } as PathNode;
    return pieceOf(headed, anchors, false);
  });
  doc.remove(path.id);
  doc.insert({ ...first, id: path.id }, parent.id, index);
  others.forEach((piece, i) => void doc.insert(piece, parent.id, index + 1 + i));
}

/** Creates a path from a part of another one, with the same appearance, but not as a live shape. */
export function pieceOf(path: PathNode, anchors: Anchor[], closed: boolean): PathNode {
  const { shape: _, ...look } = { ...path, ...keptAlong(path, { anchors, closed }) } as PathNode;
  return { ...look, id: newId('p'), anchors, closed };
}
