import { recordsNamedIn } from '../../core/document/named-records';
import type { TextStyle } from '../../core/document/text-types';
import type { ClipboardHook } from '../../tools/operations/clipboard-hooks';
import { uniqueStyleName } from './style-names';
import {
  documentStyles,
  findStyle,
  NORMAL,
  type StyleKind,
  type StyleLists,
  storeStyles,
  styleChain,
} from './text-styles';

declare module '../../tools/operations/clipboard-hooks' {
  interface ClipboardData {
    /** The styles that copied text wears, with those that they are based on. */
    textStyles?: StyleLists;
  }
}

/** Takes the styles of copied text along to other documents. One that is there already stays as it is there. */
export const textStyleClipboardHook: ClipboardHook = {
  gather(doc, data) {
    const lists = documentStyles(doc);
    const worn = (kind: StyleKind): TextStyle[] => {
      const others = new Map(lists[kind].filter(({ id }) => id !== NORMAL).map(style => [style.id, style]));
      const named = [...recordsNamedIn(data.items, others).keys()];
      return [...new Set(named.flatMap(id => styleChain(lists[kind], id, false)))].filter(
        ({ id }) => id !== NORMAL,
      );
    };
    data.textStyles = { char: worn('char'), para: worn('para') };
  },
  paste(doc, { textStyles }) {
    if (!textStyles) return null;
    const lists = documentStyles(doc);
    const joined = (kind: StyleKind): readonly TextStyle[] => {
      const missing = textStyles[kind].filter(({ id }) => !findStyle(lists[kind], id));
      if (!missing.length) return lists[kind];
      const list = [...lists[kind]];
      for (const style of missing) list.push({ ...style, name: uniqueStyleName(list, style.name) });
      return list;
    };
    storeStyles(doc, { char: joined('char'), para: joined('para') });
    return null;
  },
};
