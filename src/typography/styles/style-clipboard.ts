import { type DefinitionKind, defineKind } from '../../core/document/definitions';
import { mapRecords } from '../../core/document/named-records';
import type { TextNode } from '../../core/document/node';
import type { TextStyle } from '../../core/document/text-types';
import { applyStylesToText } from './apply-styles-to-text';
import { uniqueStyleName } from './style-names';
import { documentStyles, NORMAL, STYLE_KINDS, type StyleKind, storeStyles } from './text-styles';

declare module '../../core/document/definitions' {
  interface Needs {
    charStyles?: readonly TextStyle[];
    paraStyles?: readonly TextStyle[];
  }
}

/**
 * Styles go along with the text that wears them. One that is there already stays as it is there, and the
 * text follows it in all that was no override.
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
      const oldLists = { ...newLists, [kind]: newLists[kind].map(style => before.get(style.id) ?? style) };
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

const isText = (record: object): record is TextNode =>
  (record as Partial<TextNode>).type === 'text' && 'char' in record;
