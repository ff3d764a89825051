import type { AppearanceItem, StyleFields } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

/** The current style as newly drawn artwork takes it. */
export type NewArtStyle = StyleFields & { appearance?: AppearanceItem[] };

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** New artwork starts without the effects and the appearance stack of the current style. */
    basicNewArt?: boolean;
  }
}

/** The style that every drawing tool gives to new paths. */
export function newArtStyle(editor: Editor): NewArtStyle {
  const style: NewArtStyle = { ...editor.style };
  if (!editor.basicNewArt) return style;
  delete style.appearance;
  return style.effects?.length ? { ...style, effects: [] } : style;
}
