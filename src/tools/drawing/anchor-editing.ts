import type { NodeVisitor } from '../../core/document/document-view';
import { liveGeneratorOf } from '../../core/document/live-kinds';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { insertAnchorAt, type nearestOnSubpath } from '../../core/geometry/curves';
import { removeEmptyContainers } from '../base/remove-empty-containers';
import { reshapePath } from '../base/reshape-path';
import { stopClipping } from '../operations/selected-objects';

/** A place on the line of a path. */
export type PathPlace = NonNullable<ReturnType<typeof nearestOnSubpath>>;

/** The selected paths that can be edited; those in selected groups don't count. */
export function selectedEditablePaths({ doc, selection }: Editor): PathNode[] {
  const paths: PathNode[] = [];
  for (const id of selection) {
    const node = doc.get(id);
    if (node?.type === 'path' && !doc.isLocked(id)) paths.push(node);
  }
  return paths;
}

/** All paths that can be seen and edited, bottom to top. */
export function editablePaths(editor: Editor): PathNode[] {
  const paths: PathNode[] = [];
  walkEditable(editor, node => {
    if (node.type === 'path') paths.push(node);
  });
  return paths;
}

/** Visits all nodes that are within reach on the canvas, bottom to top. */
export function walkEditable({ doc, isolation }: Editor, visit: NodeVisitor): void {
  const visitor: NodeVisitor = (node, depth) =>
    !node.hidden && !node.locked && !liveGeneratorOf(node)?.ownSpace && visit(node, depth);
  doc.walk(visitor, isolation ?? undefined);
}

/** Adds an anchor on the line of a path, which keeps its form, and answers its index. */
export function addAnchorPoint({ doc }: Editor, path: PathNode, { index, t }: PathPlace): number {
  doc.transact('Add Anchor Point', () =>
    reshapePath(doc, path, insertAnchorAt(path.anchors, path.closed, index, t)),
  );
  return index + 1;
}

/** Takes an anchor out of a path, and the path with it when nothing but a point would be left. */
export function deleteAnchorPoint({ doc, isolation }: Editor, path: PathNode, index: number): void {
  doc.transact('Delete Anchor Point', () => {
    if (path.anchors.length > 2) {
      reshapePath(doc, path, path.anchors.toSpliced(index, 1));
      return;
    }
    stopClipping(doc, path.id);
    doc.remove(path.id);
    removeEmptyContainers(doc, [path.parent ?? ''], isolation);
  });
}
