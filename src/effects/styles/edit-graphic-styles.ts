import { copyName, type Needs, takeOver } from '../../core/document/definitions';
import type { Editor } from '../../core/editor/editor';
import { selectedObjects } from '../appearance/appearance-target';
import { commonAnswer, commonLook } from '../appearance/common-look';
import { effectTargets } from '../appearance/effect-places';
import { type GraphicStyle, graphicStylesOf, newGraphicStyleId, setGraphicStyles } from './graphic-styles';
import { linkedGraphicStyle } from './match-graphic-style';
import { graphicStyleOf, mergeGraphicStyles } from './read-graphic-style';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The ids of the styles selected in the panel. */
    pickedGraphicStyles?: ReadonlySet<string>;
  }
}

/** Returns the styles selected in the panel, in panel order. */
export function pickedGraphicStyles(editor: Editor): GraphicStyle[] {
  const picked = editor.pickedGraphicStyles;
  return picked?.size ? graphicStylesOf(editor.doc).filter(({ id }) => picked.has(id)) : [];
}

/** Returns the graphic style that the selected objects are linked to, `MIXED` for several, or null. */
export function linkOfSelection(editor: Editor): unknown {
  const ids = selectedObjects(editor);
  if (!commonLook(editor, ids).graphicStyle) return null;
  const styles = graphicStylesOf(editor.doc);
  return commonAnswer(editor, `style:${numberOf(styles)}`, ids, node => linkedGraphicStyle(editor.doc, node));
}

/** Numbers lists, for use in cache keys. */
const numbers = new WeakMap<object, number>();
let listCount = 0;
function numberOf(list: object): number {
  if (!numbers.has(list)) numbers.set(list, ++listCount);
  return numbers.get(list)!;
}

/**
 * Creates a style from the first selected object and links the object to it, or from new artwork if nothing
 * is selected. Returns the style's id.
 */
export function createGraphicStyle(editor: Editor, name: string): string {
  const { doc } = editor;
  const first = doc.get(selectedObjects(editor)[0] ?? '');
  const look = first ? graphicStyleOf(doc, first) : { ...editor.style };
  const style = { id: newGraphicStyleId(), name, style: look };
  doc.transact('New Graphic Style', () => {
    setGraphicStyles(doc, [...graphicStylesOf(doc), style]);
    if (first) doc.update(first.id, { graphicStyle: style.id });
  });
  return style.id;
}

/** Inserts a copy after each style and returns the ids of the copies. */
export function duplicateGraphicStyles(editor: Editor, ids: ReadonlySet<string>): string[] {
  const copies: string[] = [];
  changeStyles(editor, 'Duplicate Graphic Style', styles =>
    styles.flatMap(style => {
      if (!ids.has(style.id)) return style;
      const copy = { ...style, id: newGraphicStyleId(), name: copyName(style.name, styles) };
      copies.push(copy.id);
      return [style, copy];
    }),
  );
  return copies;
}

/** Merges several styles into a new one. */
export function mergeIntoGraphicStyle(editor: Editor, merged: readonly GraphicStyle[], name: string): string {
  const style = mergeGraphicStyles(merged.map(each => each.style));
  const id = newGraphicStyleId();
  changeStyles(editor, 'Merge Graphic Styles', styles => [...styles, { id, name, style }]);
  return id;
}

export function deleteGraphicStyles(editor: Editor, ids: ReadonlySet<string>): void {
  changeStyles(editor, 'Delete Graphic Style', styles => styles.filter(({ id }) => !ids.has(id)));
}

export function renameGraphicStyle(editor: Editor, renamed: string, name: string): void {
  changeStyles(editor, 'Rename Graphic Style', styles =>
    styles.map(style => (style.id === renamed ? { ...style, name } : style)),
  );
}

/** Unlinks the selected objects from their styles, so that they no longer follow changes. */
export function breakStyleLinks(editor: Editor): void {
  const { doc } = editor;
  const linked = effectTargets(editor).filter(node => linkedGraphicStyle(doc, node));
  doc.transact('Break Link to Graphic Style', () => {
    for (const { id } of linked) doc.update(id, { graphicStyle: undefined });
  });
}

/** Adds the styles that the document doesn't have yet. Returns the document's version of each given style. */
export function takeOverStyles(
  { doc }: Editor,
  styles: readonly GraphicStyle[],
  needs: Needs = {},
): GraphicStyle[] {
  const ids = doc.transact('Add Graphic Styles', () =>
    takeOver(
      doc,
      { ...needs, graphicStyles: styles },
      styles.map(({ id }) => id),
    ),
  );
  return ids.map(id => graphicStylesOf(doc).find(style => style.id === id)!);
}

export function changeStyles(
  editor: Editor,
  label: string,
  change: (styles: readonly GraphicStyle[]) => readonly GraphicStyle[],
): void {
  const { doc } = editor;
  doc.transact(label, () => setGraphicStyles(doc, change(graphicStylesOf(doc))));
}
