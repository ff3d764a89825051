import type { Editor } from '../../core/editor/editor';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The parts of one instance that paint controls change, by the ids of the master art. */
    symbolParts?: { instance: string; parts: ReadonlySet<string> } | null;
  }
}

export function clearSymbolParts(editor: Editor): void {
  if (!editor.symbolParts) return;
  editor.symbolParts = null;
  editor.emit('overlay');
}
