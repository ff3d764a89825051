import type { Editor } from '../../../core/editor/editor';
import { docSlices, objectSlicesOf } from './slices';

declare module '../../../core/editor/editor' {
  interface EditorExtras {
    /** Ids of rows of the slice table, some of which may be gone by now. */
    sliceSelection?: ReadonlySet<string>;
    /** The objects that were selected at that time. */
    selectedBesideSlices?: ReadonlySet<string>;
  }
}

declare module '../../../core/editor/editor-types' {
  interface EditorEvents {
    'slice-selection': undefined;
  }
}

const NOTHING: ReadonlySet<string> = new Set();

/** The selected slices and spaces between slices. Objects have a selection of their own. */
export function sliceSelection(editor: Editor): ReadonlySet<string> {
  return editor.sliceSelection ?? NOTHING;
}

export function setSliceSelection(editor: Editor, ids: Iterable<string>): void {
  editor.sliceSelection = new Set(ids);
  editor.selectedBesideSlices = new Set(editor.selection);
  editor.emit('overlay');
  editor.emit('slice-selection');
}

/** Whoever selects other objects means the slices of these from then on. */
export function leaveSlicesWithObjects(editor: Editor): void {
  editor.on('selection', () => {
    const { selection, selectedBesideSlices: before } = editor;
    if (!selection.size || !sliceSelection(editor).size) return;
    const isSame = selection.size === before?.size && [...selection].every(id => before.has(id));
    if (!isSame) setSliceSelection(editor, []);
  });
}

/** The selected ones that are slices of the document. */
export function selectedSlices(editor: Editor): string[] {
  const selected = sliceSelection(editor);
  if (!selected.size) return [];
  const known = new Set(docSlices(editor.doc).map(({ id }) => id));
  return [...selected].filter(id => known.has(id));
}

/** Whether slice commands have anything to work on: selected slices, or slices of selected objects. */
export function hasTargetSlices({ editor }: { editor: Editor | null }): boolean {
  return (
    !!editor &&
    (sliceSelection(editor).size > 0 || objectSlicesOf(editor.doc, editor.topSelection()).length > 0)
  );
}
