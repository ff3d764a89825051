import type { Editor } from '../../../core/editor/editor';
import { docSlices, objectSlicesOf } from './slices';

declare module '../../../core/editor/editor' {
  interface EditorExtras {
    /** Row ids of the slice table. Some may no longer exist. */
    sliceSelection?: ReadonlySet<string>;
    /** The selected objects at the time the slices were selected. */
    selectedBesideSlices?: ReadonlySet<string>;
  }
}

declare module '../../../core/editor/editor-types' {
  interface EditorEvents {
    'slice-selection': undefined;
  }
}

const NOTHING: ReadonlySet<string> = new Set();

/** The selected slices, including automatic ones. Independent of the object selection. */
export function sliceSelection(editor: Editor): ReadonlySet<string> {
  return editor.sliceSelection ?? NOTHING;
}

export function setSliceSelection(editor: Editor, ids: Iterable<string>): void {
  editor.sliceSelection = new Set(ids);
  editor.selectedBesideSlices = new Set(editor.selection);
  editor.emit('overlay');
  editor.emit('slice-selection');
}

/** Clears the slice selection when the user selects other objects. */
export function leaveSlicesWithObjects(editor: Editor): void {
  editor.on('selection', () => {
    const { selection, selectedBesideSlices: before } = editor;
    if (!selection.size || !sliceSelection(editor).size) return;
    const isSame = selection.size === before?.size && [...selection].every(id => before.has(id));
    if (!isSame) setSliceSelection(editor, []);
  });
}

/** Returns the selected slices that exist in the document, without automatic ones. */
export function selectedSlices(editor: Editor): string[] {
  const selected = sliceSelection(editor);
  if (!selected.size) return [];
  const known = new Set(docSlices(editor.doc).map(({ id }) => id));
  return [...selected].filter(id => known.has(id));
}

/** Whether slice commands have a target: selected slices, or slices of selected objects. */
export function hasTargetSlices({ editor }: { editor: Editor | null }): boolean {
  return (
    !!editor &&
    (sliceSelection(editor).size > 0 || objectSlicesOf(editor.doc, editor.topSelection()).length > 0)
  );
}
