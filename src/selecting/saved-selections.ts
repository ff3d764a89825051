import type { Document } from '../core/document/document';
import type { Editor } from '../core/editor/editor';
import { selectAgain } from '../editing/operations/select-objects';
import type { App } from '../shell/app/app';
import type { MenuSpec } from '../shell/commands/menu-types';

/** A saved selection. Some of its objects may no longer exist. */
export interface SavedSelection {
  id: string;
  name: string;
  ids: string[];
}

declare module '../core/document/node' {
  interface RootRecord {
    savedSelections?: SavedSelection[];
  }
}

declare module '../core/editor/editor' {
  interface EditorExtras {
    /** The id of the saved selection that was last saved or chosen. */
    activeSavedSelection?: string;
  }
}

export function savedSelectionsOf({ root }: Document): readonly SavedSelection[] {
  return root.savedSelections ?? [];
}

/** Returns the saved selection that was last saved or chosen, or null if it no longer exists. */
export function currentSavedSelection({ doc, activeSavedSelection }: Editor): SavedSelection | null {
  return savedSelectionsOf(doc).find(({ id }) => id === activeSavedSelection) ?? null;
}

/** Selects the remaining objects of a saved selection. */
export function chooseSavedSelection(editor: Editor, { id, ids }: SavedSelection): void {
  editor.activeSavedSelection = id;
  selectAgain(editor, ids);
}

/** Returns the saved selections as entries of the Select menu. */
export function savedSelectionsMenu({ editor }: App): MenuSpec[] {
  if (!editor) return [];
  const current = currentSavedSelection(editor);
  return savedSelectionsOf(editor.doc).map(saved => ({
    label: saved.name,
    checked: saved === current,
    run: () => chooseSavedSelection(editor, saved),
  }));
}
