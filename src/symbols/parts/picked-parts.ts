import type { Editor } from '../../core/editor/editor';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The selected parts of an instance, by the ids of the symbol's nodes. Paint controls apply to them. */
    symbolParts?: { instance: string; parts: ReadonlySet<string> } | null;
  }
}

export function clearSymbolParts(editor: Editor): void {
  if (!editor.symbolParts) return;
  editor.symbolParts = null;
  editor.emit('overlay');
}
