import { defineKind, freeName } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import type { AppearanceItem, StyleFields } from '../../core/document/node';
import { defaultGraphicStyles } from './default-styles';

/** What a style says of an object; what it leaves out is as on a plain object. */
export interface GraphicStyleFields
  extends Partial<StyleFields>,
    Pick<AppearanceItem, 'brush' | 'widthProfile'> {
  dashAlign?: 'corners';
  /** The stack of single objects. */
  appearance?: AppearanceItem[];
  /** That of a group as a whole. */
  groupAppearance?: AppearanceItem[];
}

/** A look with a name, which objects can be linked to. */
export interface GraphicStyle {
  id: string;
  name: string;
  style: GraphicStyleFields;
}

declare module '../../core/document/node' {
  interface RootRecord {
    /** In the order of the panel; absent until the standard ones are changed. */
    graphicStyles?: GraphicStyle[];
  }
}

declare module '../../core/document/definitions' {
  interface Needs {
    graphicStyles?: readonly GraphicStyle[];
  }
}

/** The document's graphic styles. */
export function graphicStylesOf({ root }: DocumentView): readonly GraphicStyle[] {
  return root.graphicStyles ?? defaultGraphicStyles();
}

/** Changes them, inside a transaction. */
export function setGraphicStyles(doc: Document, styles: readonly GraphicStyle[]): void {
  doc.updateRoot({ graphicStyles: [...styles] });
}

/** Styles go along with the objects that follow them. */
export const GRAPHIC_STYLE_KIND = defineKind<GraphicStyle>({
  key: 'graphicStyles',
  list: graphicStylesOf,
  add(doc, given) {
    const styles = graphicStylesOf(doc);
    setGraphicStyles(doc, [...styles, { ...given, name: freeName(given.name, styles) }]);
    return given.id;
  },
});

export function newGraphicStyleId(): string {
  return newId('gs');
}

const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

export function sortStylesByName(styles: readonly GraphicStyle[]): GraphicStyle[] {
  return styles.toSorted((a, b) => byName.compare(a.name, b.name));
}
