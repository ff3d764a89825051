import { type DefinitionKind, defineKind } from '../../core/document/definitions';
import type { TextStyle } from '../../core/document/text-types';
import { uniqueStyleName } from './style-names';
import { documentStyles, NORMAL, STYLE_KINDS, type StyleKind, storeStyles } from './text-styles';

declare module '../../core/document/definitions' {
  interface Needs {
    charStyles?: readonly TextStyle[];
    paraStyles?: readonly TextStyle[];
  }
}

/** Styles go along with the text that wears them. One that is there already stays as it is there. */
export const TEXT_STYLE_KINDS: readonly DefinitionKind[] = [kindOf('char'), kindOf('para')];

function kindOf(kind: StyleKind): DefinitionKind {
  return defineKind<TextStyle>({
    key: STYLE_KINDS[kind].root,
    list: doc => documentStyles(doc)[kind].filter(({ id }) => id !== NORMAL),
    isSame: (own, given) => own.id === given.id,
    add(doc, given) {
      const lists = documentStyles(doc);
      const style = { ...given, name: uniqueStyleName(lists[kind], given.name) };
      storeStyles(doc, { ...lists, [kind]: [...lists[kind], style] });
      return given.id;
    },
  });
}
