import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Matrix } from '../../core/geometry/types';
import { isLiveNode } from '../../core/live/live-kinds';
import { isComposited } from '../../core/render/blended-artwork';

/** From so many moving records on, a drag shows a moved picture and changes the document once, at its end. */
const MANY = 400;
/** What is generated, such as brush strokes and shadows, takes as long to draw as so many plain objects. */
const GENERATED = 20;

/**
 * Whether a drag of nodes is shown by a moved picture of them. `moving` holds them and all in them; what they stand in
 * must show them as they are.
 */
export function movesAsPicture(
  doc: DocumentView,
  nodes: Iterable<Node>,
  moving: ReadonlyMap<string, Node>,
): boolean {
  if (!isMuch(moving.values())) return false;
  // A mask that stays where it is shows other parts of what moves.
  for (const { opacityMask } of moving.values()) if (opacityMask?.unlinked) return false;
  // Most of what is dragged stands in a few containers.
  const looked = new Set<string>();
  for (const { parent } of nodes) {
    for (let up = doc.get(parent ?? ''); up && !looked.has(up.id); up = doc.get(up.parent ?? '')) {
      if (isComposited(up)) return false;
      looked.add(up.id);
    }
  }
  return true;
}

function isMuch(moving: Iterable<Node>): boolean {
  let weight = 0;
  for (const node of moving) {
    weight += isLiveNode(node) || node.effects?.length ? GENERATED : 1;
    if (weight > MANY) return true;
  }
  return false;
}

/** Shows the moving records where a matrix takes them, without changing the document. */
export function showMovedPicture(editor: Editor, moving: ReadonlyMap<string, Node>, matrix: Matrix): void {
  editor.dragPreview = { session: moving, ids: moving, matrix };
  editor.invalidate();
}

/** Shows the document as it is again, if these records were shown somewhere else. */
export function clearMovedPicture(editor: Editor, moving: ReadonlyMap<string, Node> | null): void {
  if (!moving || editor.dragPreview?.session !== moving) return;
  editor.dragPreview = null;
  editor.invalidate();
}
