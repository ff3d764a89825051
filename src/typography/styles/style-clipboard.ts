import { type DefinitionKind, defineKind, isNamesake } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import { mapRecords } from '../../core/document/named-records';
import type { TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { TextStyle } from '../../core/document/text-types';
import { applyStylesToText } from './apply-styles-to-text';
import {
  documentStyles,
  NORMAL,
  STYLE_KINDS,
  type StyleKind,
  storeStyles,
  uniqueStyleName,
} from './text-styles';

declare module '../../core/document/definitions' {
  interface Needs {
    charStyles?: readonly TextStyle[];
    paraStyles?: readonly TextStyle[];
  }
}

/**
 * Styles are copied with the text that uses them. Existing styles aren't replaced: pasted text adopts them
 * and keeps its overrides.
 */
export const TEXT_STYLE_KINDS: readonly DefinitionKind[] = [kindOf('char'), kindOf('para')];

function kindOf(kind: StyleKind): DefinitionKind {
  return defineKind<TextStyle>({
    key: STYLE_KINDS[kind].root,
    list: doc => documentStyles(doc)[kind].filter(({ id }) => id !== NORMAL),
    isSame: (own, given) => own.id === given.id,
    follow(doc, value, given) {
      const newLists = documentStyles(doc);
      const before = new Map(given.map(style => [style.id, style]));
      const oldLists = {
        ...newLists,
        [kind]: newLists[kind].map(style => {
          const old = before.get(style.id);
          return old ? { ...old, attrs: { ...old.attrs, ...keptColors(doc, old, style) } } : style;
        }),
      };
      return mapRecords(value, record =>
        isText(record) ? { ...record, ...applyStylesToText(record, { oldLists, newLists }) } : record,
      );
    },
    add(doc, given) {
      const lists = documentStyles(doc);
      const style = { ...given, name: uniqueStyleName(lists[kind], given.name) };
      storeStyles(doc, { ...lists, [kind]: [...lists[kind], style] });
      return given.id;
    },
  });
}

/**
 * Returns the colors that pasted text keeps although its style differs here. If a global swatch with the same
 * name exists in another color, pasted objects get a copy of their own swatch, and the text must match them.
 */
function keptColors(doc: Document, given: TextStyle, own: TextStyle): TextStyle['attrs'] {
  const kept: TextStyle['attrs'] = {};
  for (const key of ['fill', 'stroke'] as const) {
    const [before, now] = [given, own].map(style => swatchOf(doc, style.attrs[key]));
    if (before && now && before !== now && isNamesake(before, now)) kept[key] = own.attrs[key];
  }
  return kept;
}

const swatchOf = ({ root }: Document, paint: Paint | null | undefined) =>
  paint && 'swatchId' in paint ? root.swatches.find(({ id }) => id === paint.swatchId) : undefined;

const isText = (record: object): record is TextNode =>
  (record as Partial<TextNode>).type === 'text' && 'char' in record;
