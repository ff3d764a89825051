import { getOrMake } from '../../base/get-or-make';
import { freeName } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../core/document/node-defaults';
import type { ParaAttrs, ResolvedStyle, StyleAttrs, TextStyle } from '../../core/document/text-types';
import { CHAR_KEYS, NODE_STYLE_KEYS, PARA_KEYS } from '../../engines/type/layout/styled-ranges';

/**
 * Character and paragraph styles. Text stores all of its attributes itself and refers to its styles only by
 * id, so layout never looks them up. Differences from the style are overrides.
 */

export type StyleKind = 'char' | 'para';

/** The names of the two kinds in the interface, their fields in the document root, and how their ids begin. */
export const STYLE_KINDS = {
  char: { title: 'Character Styles', one: 'Character Style', root: 'charStyles', idPrefix: 'cs' },
  para: { title: 'Paragraph Styles', one: 'Paragraph Style', root: 'paraStyles', idPrefix: 'ps' },
} as const;

/** Both lists of a document in display order. Each starts with its Normal style. */
export type StyleLists = Readonly<Record<StyleKind, readonly TextStyle[]>>;

export const NORMAL = 'normal';

export type CharStyleKey = keyof Omit<ResolvedStyle, 'charStyle' | 'altGlyph'>;
export type ParaStyleKey = keyof Omit<ParaAttrs, 'paraStyle'>;

/** The attributes of character styles. */
export const CHAR_STYLE_KEYS = [...CHAR_KEYS, ...NODE_STYLE_KEYS].filter(
  (key): key is CharStyleKey => key !== 'charStyle' && key !== 'altGlyph',
);
/** The additional attributes of paragraph styles, which also include all character attributes. */
export const PARA_STYLE_KEYS = PARA_KEYS.filter((key): key is ParaStyleKey => key !== 'paraStyle');
const ALL_KEYS = [...CHAR_STYLE_KEYS, ...PARA_STYLE_KEYS];

/** The base values of all paragraph styles. */
const NORMAL_PARA_BASE: Readonly<Required<StyleAttrs>> = Object.freeze(
  pickKeys(
    {
      ...CHAR_DEFAULTS,
      ...PARA_DEFAULTS,
      fill: { type: 'solid', color: '#000000' },
      stroke: null,
      strokeWidth: 1,
    },
    ALL_KEYS,
  ) as Required<StyleAttrs>,
);

const BUILT_IN: Readonly<Record<StyleKind, TextStyle>> = {
  char: { id: NORMAL, name: 'Normal Character Style', basedOn: null, attrs: {} },
  para: { id: NORMAL, name: 'Normal Paragraph Style', basedOn: null, attrs: {} },
};

/** Returns the styles of a document. The same record as long as the lists are unchanged. */
export function documentStyles({ root }: Pick<DocumentView, 'root'>): StyleLists {
  const char = withNormal('char', root.charStyles ?? NO_STYLES);
  const para = withNormal('para', root.paraStyles ?? NO_STYLES);
  let lists = listsOf.get(para);
  if (lists?.char !== char) listsOf.set(para, (lists = { char, para }));
  return lists;
}

const NO_STYLES: readonly TextStyle[] = [];
const listsOf = new WeakMap<readonly TextStyle[], StyleLists>();
const completed: Readonly<Record<StyleKind, WeakMap<readonly TextStyle[], readonly TextStyle[]>>> = {
  char: new WeakMap(),
  para: new WeakMap(),
};

function withNormal(kind: StyleKind, stored: readonly TextStyle[]): readonly TextStyle[] {
  let list = completed[kind].get(stored);
  if (!list) {
    const normal = stored.find(({ id }) => id === NORMAL);
    const others = stored.filter(({ id }) => id && id !== NORMAL);
    list = [{ ...BUILT_IN[kind], ...normal, basedOn: null }, ...others];
    completed[kind].set(stored, list);
  }
  return list;
}

/**
 * Replaces the styles of a document. Must run inside a transaction. An unchanged Normal style isn't stored.
 */
export function storeStyles(doc: Document, lists: StyleLists): void {
  const current = documentStyles(doc);
  const stored = (kind: StyleKind): TextStyle[] =>
    lists[kind].filter(
      ({ id, name, attrs }) => id !== NORMAL || name !== BUILT_IN[kind].name || Object.keys(attrs).length > 0,
    );
  for (const kind of ['char', 'para'] as const)
    if (lists[kind] !== current[kind]) doc.updateRoot({ [STYLE_KINDS[kind].root]: stored(kind) });
}

/** Finds a style by id. An empty id refers to the Normal style. */
export function findStyle(list: readonly TextStyle[], id: string | null | undefined): TextStyle | null {
  return list.find(style => style.id === (id || NORMAL)) ?? null;
}

/**
 * Returns a style and its ancestors. For paragraph styles, the chain ends with the Normal style. Stops at
 * circular references.
 */
function styleChain(
  list: readonly TextStyle[],
  id: string | null | undefined,
  endsInNormal: boolean,
): TextStyle[] {
  const chain: TextStyle[] = [];
  let style = findStyle(list, id) ?? (endsInNormal ? findStyle(list, NORMAL) : null);
  while (style && !chain.includes(style)) {
    chain.push(style);
    const parent: string | null = style.basedOn || (endsInNormal && style.id !== NORMAL ? NORMAL : null);
    style = parent ? findStyle(list, parent) : null;
  }
  return chain;
}

/** Whether `candidate` is the style `id` or inherits from it, and so can't become its parent. */
export function styleBasedOn(
  list: readonly TextStyle[],
  id: string,
  candidate: string | null,
  endsInNormal: boolean,
): boolean {
  return (
    !!candidate &&
    (candidate === id || styleChain(list, candidate, endsInNormal).some(each => each.id === id))
  );
}

/** Returns the attributes of a character style, including inherited ones. Empty for an unknown id. */
export function resolveCharStyle(
  list: readonly TextStyle[],
  id: string | null | undefined,
): Readonly<StyleAttrs> {
  return remembered(list, `char ${id || NORMAL}`, () =>
    laidOver({}, styleChain(list, id, false), CHAR_STYLE_KEYS),
  );
}

/** Returns all attributes of a paragraph style. Unknown ids count as Normal. */
export function resolveParaStyle(
  list: readonly TextStyle[],
  id: string | null | undefined,
): Readonly<Required<StyleAttrs>> {
  const resolve = () => laidOver(NORMAL_PARA_BASE, styleChain(list, id, true), ALL_KEYS);
  return remembered(list, `para ${id || NORMAL}`, resolve) as Required<StyleAttrs>;
}

/** Returns the character attributes for a combination of paragraph and character style, without overrides. */
export function effectiveCharStyleAttrs(
  lists: StyleLists,
  paraId: string | null | undefined,
  charId: string | null | undefined,
): Readonly<StyleAttrs> {
  return remembered(lists, JSON.stringify([paraId || NORMAL, charId || NORMAL]), () => ({
    ...pickKeys(resolveParaStyle(lists.para, paraId), CHAR_STYLE_KEYS),
    ...resolveCharStyle(lists.char, charId),
  }));
}

/** Caches resolved attributes by list. Lists are immutable. */
const resolved = new WeakMap<object, Map<string, StyleAttrs>>();

function remembered(source: object, key: string, resolve: () => StyleAttrs): StyleAttrs {
  return getOrMake(
    getOrMake(resolved, source, () => new Map()),
    key,
    resolve,
  );
}

export function inheritedStyleAttrs(
  lists: StyleLists,
  kind: StyleKind,
  { id, basedOn }: TextStyle,
): StyleAttrs {
  if (kind === 'char') return basedOn ? resolveCharStyle(lists.char, basedOn) : {};
  return id === NORMAL ? NORMAL_PARA_BASE : resolveParaStyle(lists.para, basedOn);
}

/** Returns the default name of a new style, such as "Character Style 1". */
export const nextStyleName = (list: readonly TextStyle[], kind: StyleKind): string =>
  freeName(`${STYLE_KINDS[kind].one} 1`, list);

/** Returns the name, with a number appended if it is taken. */
export const uniqueStyleName = (list: readonly TextStyle[], name: string): string => freeName(name, list);

/** Returns the given keys of a record, without missing ones. */
export function pickKeys(record: object, keys: readonly string[]): StyleAttrs {
  const values = record as Record<string, unknown>;
  return Object.fromEntries(keys.filter(key => values[key] !== undefined).map(key => [key, values[key]]));
}

function laidOver(base: StyleAttrs, chain: readonly TextStyle[], keys: readonly string[]): StyleAttrs {
  return Object.assign({}, base, ...chain.toReversed().map(({ attrs }) => pickKeys(attrs, keys)));
}
