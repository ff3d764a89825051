import { defineKind, freeName } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import type { AppearanceItem, StyleFields } from '../../core/document/node';
import { defaultGraphicStyles } from './default-styles';

/** The fields of a style. Missing ones have their default values. */
export interface GraphicStyleFields
  extends Partial<StyleFields>,
    Pick<AppearanceItem, 'brush' | 'widthProfile'> {
  dashAlign?: 'corners';
  /** The appearance stack of single objects. */
  appearance?: AppearanceItem[];
  /** The appearance stack of a group as a whole. */
  groupAppearance?: AppearanceItem[];
}

/** A named appearance that objects can be linked to. */
export interface GraphicStyle {
  id: string;
  name: string;
  style: GraphicStyleFields;
}

declare module '../../core/document/node' {
  interface RootRecord {
    /** In panel order. Absent until the default styles are changed. */
    graphicStyles?: GraphicStyle[];
  }
}

declare module '../../core/document/definitions' {
  interface Needs {
    graphicStyles?: readonly GraphicStyle[];
  }
}

export function graphicStylesOf({ root }: DocumentView): readonly GraphicStyle[] {
  return root.graphicStyles ?? defaultGraphicStyles();
}

/** Replaces the styles of a document. Must run inside a transaction. */
export function setGraphicStyles(doc: Document, styles: readonly GraphicStyle[]): void {
  doc.updateRoot({ graphicStyles: [...styles] });
}

/** Copies styles together with the objects linked to them. */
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
