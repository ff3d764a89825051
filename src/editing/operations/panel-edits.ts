import type { Editor } from '../../core/editor/editor';

/** The kinds of changes that panels make to the selection besides its paint. */
export type PanelEditKind = 'transparency' | 'characters' | 'paragraphs' | 'font' | 'graphicStyle' | 'each';

/** Notifies a recorder of these changes. It can repeat them on another selection with the same values. */
export const panelEdits: {
  made?(editor: Editor, kind: PanelEditKind, patch: object, label: string): void;
} = {};
