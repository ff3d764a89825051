import { idsBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import { paintingOf } from '../../core/document/appearance';
import { needsOf } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { Node, PathNode, Subtree } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { segmentCount, subpathBounds } from '../../core/geometry/curves';
import type { Rect } from '../../core/geometry/types';
import { segmentHits, selectedSegment } from '../gestures/segment-selection';
import { type ClipboardData, clipboardHooks, clipboardStore } from './clipboard-hooks';
import { deleteSelection, pieceOf } from './delete-selection';
import { segmentPieces } from './path-pieces';

/**
 * Copies the selected objects, and the selected segments of partly selected paths. Returns false and keeps
 * the clipboard unchanged if there is nothing to copy.
 */
export function copySelection(editor: Editor, { cut = false } = {}): boolean {
  const { doc } = editor;
  const segments = selectedSegments(editor);
  const items: Subtree[] = [];
  const top = editor.topSelection();
  const whole = top.filter(id => !segments.has(id) && editor.anchors.get(id)?.size !== 0);
  const objects = new Map(doc.exportSubtrees(whole).map(object => [object.root, object]));
  let bounds: Rect | null = null;
  for (const id of top) {
    const node = doc.get(id)!;
    const indices = segments.get(id);
    const object = objects.get(id);
    if (object) {
      const [root, ...descendants] = object.nodes;
      items.push({ root: id, nodes: [asObject(doc, root), ...descendants] });
    } else if (indices && node.type === 'path') {
      const path = asObject(doc, node) as PathNode;
      for (const { anchors, closed } of segmentPieces(node, indices)) {
        const piece = pieceOf(path, anchors, closed);
        items.push({ root: piece.id, nodes: [piece] });
        bounds = unionRect(bounds, subpathBounds(anchors, closed));
      }
    }
  }
  if (!items.length) return false;
  clipboardStore.data = { ...copyOf(editor, items, whole, bounds), isCut: cut };
  clipboardStore.words = '';
  if (cut) deleteSelection(editor, 'Cut');
  return true;
}

/** Returns a copy of whole objects with everything they need elsewhere, without changing the clipboard. */
export function copyObjects(editor: Editor, ids: readonly string[]): ClipboardData {
  const { doc } = editor;
  const items = doc
    .exportSubtrees(ids)
    .map(({ root, nodes: [top, ...descendants] }) => ({ root, nodes: [asObject(doc, top), ...descendants] }));
  return copyOf(editor, items, ids, null);
}

/** `whole` holds the ids of wholly copied objects, `around` is the bounding box of the pieces of others. */
function copyOf(
  editor: Editor,
  items: Subtree[],
  whole: readonly string[],
  around: Rect | null,
): ClipboardData {
  const { doc } = editor;
  const bounds = unionRect(around, idsBounds(doc, whole, false));
  const artboard = editor.artboard();
  const data: ClipboardData = { ...needsOf(doc, items), items, bounds, artboard, stamp: Date.now() };
  for (const hook of clipboardHooks) hook.copy?.(doc, [...whole], data);
  return data;
}

/** Returns the selected segments of partly selected paths, by path id. */
function selectedSegments(editor: Editor): Map<string, readonly number[]> {
  const clicked = selectedSegment(editor);
  if (clicked && editor.doc.get(clicked.id)?.type === 'path') return new Map([[clicked.id, [clicked.index]]]);
  const segments = new Map<string, readonly number[]>();
  for (const [id, selected] of editor.anchors) {
    const node = editor.doc.get(id);
    if (node?.type !== 'path' || !editor.isPartiallySelected(id)) continue;
    const { anchors, closed } = node;
    const touched = Array.from({ length: segmentCount(anchors, closed) }, (_, i) => i).filter(
      i => selected.has(i) || selected.has((i + 1) % anchors.length),
    );
    const indices = selected.size ? touched : segmentHits(editor, id);
    if (indices.length) segments.set(id, indices);
  }
  return segments;
}

/**
 * Returns a node as a standalone object. A member of a compound path gets the paints of the compound path.
 */
function asObject(doc: Document, node: Node): Node {
  const parent = doc.parentOf(node.id);
  if (parent?.type !== 'compound') return node;
  return { ...node, ...paintingOf(parent) } as Node;
}
