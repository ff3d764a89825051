import type { Editor } from '../../core/editor/editor';

/** What panels change of the selection beside its paint. */
export type PanelEditKind = 'transparency' | 'characters' | 'paragraphs' | 'font' | 'graphicStyle' | 'each';

/** Lets a recorder hear of such changes, which can be made again on another selection by the same values. */
export const panelEdits: {
  made?(editor: Editor, kind: PanelEditKind, patch: object, label: string): void;
} = {};
