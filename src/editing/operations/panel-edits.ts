import type { Editor } from '../../core/editor/editor';

/** The kinds of changes that panels make to the selection besides its style. */
export type PanelEditKind = 'transparency' | 'characters' | 'paragraphs' | 'font' | 'graphicStyle' | 'each';

type PanelEditListener = (
  editor: Editor,
  kind: 'style' | PanelEditKind,
  patch: object,
  label: string,
  coalesce?: string | null,
) => void;

/** Called for each of these changes. A recorder can repeat them on another selection with the same values. */
export const panelEdits = new Set<PanelEditListener>();

export const tellPanelEdit: PanelEditListener = (...edit) => {
  for (const hear of panelEdits) hear(...edit);
};
