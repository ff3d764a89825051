import type { AppearanceItem, StyleFields } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

/** The current style, as applied to new artwork. */
export type NewArtStyle = StyleFields & { appearance?: AppearanceItem[] };

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** New artwork doesn't get the effects and appearance of the current style. */
    basicNewArt?: boolean;
  }
}

/** Returns the style for newly drawn paths. */
export function newArtStyle(editor: Editor): NewArtStyle {
  const style: NewArtStyle = { ...editor.style };
  if (!editor.basicNewArt) return style;
  delete style.appearance;
  return style.effects?.length ? { ...style, effects: [] } : style;
}
