import { deepEqual } from '../../base/equal';
import type { Document } from '../document/document';
import type { SelectionBridge, SelectionSnapshot } from '../document/history';
import type { StyleFields } from '../document/node';
import { VersionedSet } from '../document/versioned';

/** The parts of an editor that undo and redo change. */
interface Selecting {
  readonly doc: Document;
  selection: VersionedSet<string>;
  anchors: Map<string, Set<number>>;
  justMade: boolean;
  style: StyleFields;
  setStyle(patch: Partial<StyleFields>): void;
}

/**
 * Makes undo and redo save and restore the selection, and the style of new artwork if a step has changed it.
 */
export function selectionInSteps(editor: Selecting, changed: () => void): SelectionBridge {
  let listed = { selection: editor.selection, version: -1, ids: [] as readonly string[] };
  return {
    get() {
      const { selection, anchors, justMade, style } = editor;
      // Steps that don't change a large selection share its list.
      if (listed.selection !== selection || listed.version !== selection.version)
        listed = { selection, version: selection.version, ids: [...selection] };
      return {
        ids: listed.ids,
        anchors: Array.from(anchors, ([id, indexes]) => [id, [...indexes]]),
        justMade,
        style,
      };
    },
    set(snapshot, left) {
      restoreSelection(editor, snapshot);
      changed();
      if (snapshot.style && left?.style) restoreStyle(editor, snapshot.style, left.style);
    },
  };
}

function restoreSelection(editor: Selecting, { ids, anchors, justMade }: SelectionSnapshot): void {
  editor.justMade = !!justMade;
  const drawn = ids.filter(id => isDrawn(editor.doc, id));
  // Keep an unchanged selection, since features store with it which parts of the objects are selected.
  if (!deepEqual(drawn, [...editor.selection])) editor.selection = new VersionedSet(drawn);
  editor.anchors = new Map(
    anchors.flatMap(([id, indexes]) => (isDrawn(editor.doc, id) ? [[id, new Set(indexes)]] : [])),
  );
}

/** Reverts what a step has changed of the style. Attributes that were chosen since stay. */
function restoreStyle(editor: Selecting, style: StyleFields, left: StyleFields): void {
  if (style === left) return;
  const now: Readonly<Record<string, unknown>> = { ...editor.style };
  const [to, from] = [style, left] as unknown as (typeof now)[];
  const changed = Object.keys({ ...to, ...from }).filter(
    key => !deepEqual(to[key], from[key]) && deepEqual(now[key], from[key]),
  );
  if (changed.length) editor.setStyle(Object.fromEntries(changed.map(key => [key, to[key]])));
}

/** Whether a node is in the drawing, not in a symbol that was put back, where nobody sees it. */
export function isDrawn(doc: Document, id: string): boolean {
  return doc.has(id) && doc.isAncestor('root', id);
}
