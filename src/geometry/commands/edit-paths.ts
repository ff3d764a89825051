import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { cachedSelectedPathItems, type PathItem, pathfinderLeaves } from '../engine/engine-shapes';
import {
  applyToUnchanged,
  type BuiltItem,
  type Placement,
  replaceNodes,
  snapshotRecords,
} from '../engine/results';
import { withGeometryBusy } from '../geometry-busy';

/** What all commands on paths have in common: how they find their input, and how their results get into the document. */

/** The paths and compound paths under the selection, bottom to top, for a command that is about to run. */
export function selectedPathItems(editor: Editor): PathItem[] {
  return pathfinderLeaves(editor.doc, editor.topSelection());
}

/** A condition for commands: some path or compound path under the selection passes the test. */
export const somePathItem =
  (test: (item: PathItem) => unknown = () => true) =>
  ({ editor }: App): boolean =>
    !!editor && cachedSelectedPathItems(editor).some(test);

/** One edit of paths whose geometry takes a while. `R` is what the engine finds out for it. */
export interface PathEdit<R> {
  /** The undo text, and what the window says while the engine works. */
  label: string;
  /** The nodes that the results are made of. */
  sources: readonly Node[];
  /** Asks the engine, and changes nothing. */
  compute(): Promise<R>;
  /** Changes the document, inside the edit's transaction. Answers what is selected afterwards. */
  apply(result: R): Iterable<string>;
}

/**
 * Computes an edit while the user goes on working, and then makes it in one undo step. Answers the ids that are selected
 * now. When one of the sources has changed meanwhile it answers null, and the document stays as it is.
 */
export async function editPaths<R>(app: App, editor: Editor, edit: PathEdit<R>): Promise<string[] | null> {
  const { doc } = editor;
  const { label, sources } = edit;
  const snapshot = snapshotRecords(doc, sources);
  const result = await withGeometryBusy(app, label, () => edit.compute());
  return applyToUnchanged(doc, snapshot, label, () => {
    const ids = [...edit.apply(result)];
    editor.select(ids);
    return ids;
  });
}

/** The place directly above a node, or directly below it. */
export function placementAbove(doc: Document, node: Node, above = true): Placement {
  const parent = doc.parentOf(node.id)!;
  return { parentId: parent.id, index: parent.children!.indexOf(node.id) + (above ? 1 : 0) };
}

/** Puts items exactly where one node was, inside an open transaction. Answers their ids. */
export function replaceInPlace(doc: Document, node: Node, items: readonly BuiltItem[]): string[] {
  return replaceNodes(doc, [node], items, placementAbove(doc, node));
}
