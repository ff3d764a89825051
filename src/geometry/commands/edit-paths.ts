import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import { insteadOf } from '../../core/document/in-place-of';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { artworkKindOf } from '../../core/live/live-kinds';
import {
  cachedSelectedPathItems,
  type PathItem,
  pathfinderLeaves,
} from '../../engines/geometry/engine-shapes';
import {
  applyToUnchanged,
  type BuiltItem,
  type Placement,
  snapshotRecords,
} from '../../engines/geometry/results';
import type { App } from '../../shell/app/app';
import { withGeometryBusy } from '../geometry-busy';
import { ChosenObjects } from './chosen-objects';

/** What all commands on paths have in common: how they find their input, and how their results get into the document. */

/** The paths and compound paths under the selection, bottom to top, for a command that is about to run. */
export function selectedPathItems(editor: Editor): PathItem[] {
  return pathfinderLeaves(editor.doc, editor.topSelection());
}

/** The same for a command that only reshapes: of a compound path the members that are selected. */
export function reshapedPathItems(editor: Editor): PathItem[] {
  return pathfinderLeaves(editor.doc, editor.topSelection(), { members: true });
}

/** The outermost live group around a path, as far up as the last one that passes `reach`. */
export function liveGroupAround(
  doc: Document,
  path: PathItem,
  reach: (above: Node) => boolean,
): Node | undefined {
  const above = doc.ancestors(path.id);
  return above
    .slice(0, above.findLastIndex(reach) + 1)
    .findLast(node => node.type === 'group' && artworkKindOf(node));
}

export function hasStroke({ stroke, strokeWidth }: Node): boolean {
  return !!stroke && strokeWidth! > 0;
}

/** A condition for commands: some path or compound path under the selection passes the test. */
export const somePathItem =
  (test: (item: PathItem) => unknown = () => true) =>
  ({ editor }: App): boolean =>
    !!editor && cachedSelectedPathItems(editor).some(test);

/** An undo step that a command may make in several goes: those with one key become one. */
export interface UndoStep {
  /** The undo text, and what the window says while the engine works. */
  label: string;
  coalesce?: string;
}

export function undoStep(label: string): UndoStep {
  return { label, coalesce: newId('step') };
}

/** Changes the document at once. */
export function addToStep<T>(doc: Document, { label, coalesce }: UndoStep, change: () => T): T {
  if (coalesce) doc.continueStep(coalesce);
  return doc.transact(label, change, { coalesce });
}

/** One edit of paths whose geometry takes a while. `R` is what the engine finds out for it. */
export interface PathEdit<R> extends UndoStep {
  /** Absent means what is selected as the edit begins. */
  chosen?: ChosenObjects;
  /** The nodes that the results are made of. */
  sources: readonly Node[];
  /** Asks the engine, and changes nothing. */
  compute(): Promise<R>;
  /** Asked before the document changes: what the edit is for may have been taken back meanwhile. */
  isWanted?(): boolean;
  /**
   * Changes the document, inside the edit's transaction. Answers what is selected afterwards, unless somebody has selected
   * something else meanwhile; nothing keeps the selection.
   */
  apply(result: R): Iterable<string>;
}

/**
 * Computes an edit while the user goes on working, and then makes it in one undo step. Answers the ids of what has come
 * of it. When one of the sources has changed meanwhile, or nobody wants the edit any more, it answers null, and the document
 * stays as it is.
 */
export async function editPaths<R>(app: App, editor: Editor, edit: PathEdit<R>): Promise<string[] | null> {
  const { doc } = editor;
  const { label, sources, coalesce, chosen = new ChosenObjects(editor) } = edit;
  const snapshot = snapshotRecords(doc, sources);
  const result = await withGeometryBusy(app, label, () => edit.compute());
  if (edit.isWanted && !edit.isWanted()) return null;
  const apply = () => {
    const before = new Set(chosen.top);
    // A group that was selected stays so, whatever has become of what it holds.
    const wholeOf = (id: string) => doc.ancestors(id).find(above => before.has(above.id))?.id ?? id;
    const ids = [...new Set(Array.from(edit.apply(result), wholeOf))];
    if (ids.length) chosen.become(ids);
    return ids;
  };
  return applyToUnchanged(doc, snapshot, label, apply, { coalesce });
}

/** The place directly above a node, or directly below it. */
export function placementAbove(doc: Document, node: Node, above = true): Placement {
  const parent = doc.parentOf(node.id)!;
  return { parentId: parent.id, index: parent.children!.indexOf(node.id) + (above ? 1 : 0) };
}

/** Puts items exactly where one node was, inside an open transaction. Answers their ids. */
export function replaceInPlace(doc: Document, node: Node, items: readonly BuiltItem[]): string[] {
  return placeEach(doc, new Map([[node.id, items]]), 'instead');
}

/**
 * Puts items where each of several nodes is, or directly beside it, inside an open transaction. Answers the ids of them
 * all. What stands instead of a node takes over its id with the first item. Nothing goes above a path that clips its group, since it would take over the clipping.
 */
export function placeEach(
  doc: Document,
  placed: ReadonlyMap<string, readonly BuiltItem[]>,
  where: 'instead' | 'above' | 'below',
): string[] {
  const places: { parentId: string; index: number; items: readonly BuiltItem[] }[] = [];
  for (const parent of new Set([...placed.keys()].flatMap(id => doc.parentOf(id) ?? []))) {
    let index = 0;
    for (const id of parent.children ?? []) {
      const [first, ...others] = placed.get(id) ?? [];
      const items = first ? [where === 'instead' ? insteadOf(doc.get(id)!, first) : first, ...others] : [];
      const isAbove = where === 'above' && !clipsItsGroup(doc, id);
      if (items.length) places.push({ parentId: parent.id, index: isAbove ? index + 1 : index, items });
      index += items.length + (where === 'instead' && placed.has(id) ? 0 : 1);
    }
  }
  if (where === 'instead') doc.removeAll(placed.keys());
  return places.flatMap(({ parentId, index, items }) =>
    doc.insertAll(items, parentId, index).map(({ id }) => id),
  );
}
