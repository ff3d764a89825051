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
} from '../../editing/operations/engine-shapes';
import {
  applyToUnchanged,
  type BuiltItem,
  type Placement,
  snapshotRecords,
} from '../../editing/operations/results';
import type { App } from '../../shell/app/app';
import { withGeometryBusy } from '../geometry-busy';
import { ChosenObjects } from './chosen-objects';

/** Shared helpers of the path commands: they find the input and apply the results to the document. */

/**
 * Returns the selected paths and compound paths, bottom to top. For commands that are about to run; use
 * `cachedSelectedPathItems` to enable them.
 */
export function selectedPathItems(editor: Editor): PathItem[] {
  return pathfinderLeaves(editor.doc, editor.topSelection());
}

/**
 * Like `selectedPathItems`, but for commands that only reshape: of a compound path, only the selected members
 * are included.
 */
export function reshapedPathItems(editor: Editor): PathItem[] {
  return pathfinderLeaves(editor.doc, editor.topSelection(), { members: true });
}

/** Returns the outermost live group around a path, up to the last ancestor that matches `reach`. */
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

/** Enables a command if any selected path or compound path matches the test. */
export const somePathItem =
  (test: (item: PathItem) => unknown = () => true) =>
  ({ editor }: App): boolean =>
    !!editor && cachedSelectedPathItems(editor).some(test);

/** An undo step that several transactions can share by its key. */
export interface UndoStep {
  /** The undo text, also shown while the engine is working. */
  label: string;
  coalesce?: string;
}

export function undoStep(label: string): UndoStep {
  return { label, coalesce: newId('step') };
}

/** Runs a change as part of the undo step. */
export function addToStep<T>(doc: Document, { label, coalesce }: UndoStep, change: () => T): T {
  if (coalesce) doc.continueStep(coalesce);
  return doc.transact(label, change, { coalesce });
}

/** An edit of paths that waits for the geometry engine. `R` is the engine's result. */
export interface PathEdit<R> extends UndoStep {
  /** Defaults to the selection when the edit begins. */
  chosen?: ChosenObjects;
  /** The nodes that the results are computed from. */
  sources: readonly Node[];
  /** Runs the engine without changing the document. */
  compute(): Promise<R>;
  /** Called before the document is changed. Returns false if the edit was undone meanwhile. */
  isWanted?(): boolean;
  /**
   * Changes the document inside the edit's transaction. Returns the ids to select, or none to keep the
   * selection. They aren't selected if the user has selected something else meanwhile.
   */
  apply(result: R): Iterable<string>;
}

/**
 * Computes an edit in the background and applies it as one undo step. Returns the ids of the results, or null
 * if a source has changed meanwhile or the edit is no longer wanted. Then the document stays unchanged.
 */
export async function editPaths<R>(app: App, editor: Editor, edit: PathEdit<R>): Promise<string[] | null> {
  const { doc } = editor;
  const { label, sources, coalesce, chosen = new ChosenObjects(editor) } = edit;
  const snapshot = snapshotRecords(doc, sources);
  const result = await withGeometryBusy(app, label, () => edit.compute());
  if (edit.isWanted && !edit.isWanted()) return null;
  const apply = () => {
    const before = new Set(chosen.top);
    const results = [...edit.apply(result)];
    // A selected group stays selected as a whole if its paths have changed. New paths next to them don't
    // stand for the group.
    const haveChanged = sources.some(source => doc.get(source.id) !== source);
    const wholeOf = (id: string) => doc.ancestors(id).find(above => before.has(above.id))?.id ?? id;
    const ids = haveChanged ? [...new Set(results.map(wholeOf))] : results;
    if (ids.length) chosen.become(ids);
    return ids;
  };
  return applyToUnchanged(doc, snapshot, label, apply, { coalesce });
}

/** Returns the position directly above a node. */
export function placementAbove(doc: Document, node: Node): Placement {
  const parent = doc.parentOf(node.id)!;
  return { parentId: parent.id, index: parent.children!.indexOf(node.id) + 1 };
}

/** Replaces a node with items and returns their ids. Must run inside a transaction. */
export function replaceInPlace(doc: Document, node: Node, items: readonly BuiltItem[]): string[] {
  return placeEach(doc, new Map([[node.id, items]]), 'instead');
}

/**
 * Places items instead of nodes or directly next to them, and returns the ids of all items. Must run inside a
 * transaction. The first item that replaces a node gets its id. Nothing is placed above a clipping path,
 * because the topmost path of a group clips it.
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
