import { copyName } from '../../core/document/definitions';
import { newId } from '../../core/document/ids';
import type { StyleAttrs, TextStyle } from '../../core/document/text-types';
import { MIXED, valuesEqual } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { applyTextStyle, assignNewStyle, restyleNewType, syncDefaultsWithNormal } from './apply-style';
import type { StyleTarget } from './apply-styles-to-text';
import { styleState } from './style-state';
import { currentTextAttrs, restyleDocument, styleTargets, tellSession } from './style-targets';
import {
  CHAR_STYLE_KEYS,
  documentStyles,
  effectiveCharStyleAttrs,
  findStyle,
  NORMAL,
  nextStyleName,
  PARA_STYLE_KEYS,
  pickKeys,
  resolveParaStyle,
  STYLE_KINDS,
  type StyleKind,
  type StyleLists,
  storeStyles,
} from './text-styles';

/** Creates a style from the targeted text without adding it to the document. */
export function draftStyle(app: App, kind: StyleKind): TextStyle {
  const lists = documentStyles(app.editor!.doc);
  return {
    id: newId(STYLE_KINDS[kind].idPrefix),
    name: nextStyleName(lists[kind], kind),
    basedOn: null,
    attrs: attrsForNewStyle(app, kind, lists),
  };
}

/** Creates a style from the targeted text, applies it and returns its id. */
export function newTextStyle(app: App, kind: StyleKind): string | null {
  const doc = app.editor?.doc;
  if (!doc) return null;
  const style = draftStyle(app, kind);
  const { mode } = styleTargets(app);
  doc.transact(`New ${STYLE_KINDS[kind].one}`, () => {
    const lists = documentStyles(doc);
    storeStyles(doc, { ...lists, [kind]: [...lists[kind], style] });
    assignNewStyle(app, kind, style);
  });
  if (mode === 'defaults') applyTextStyle(app, kind, style.id);
  tellSession(app);
  return style.id;
}

/**
 * Redefines a style from the targeted text and updates all text that uses it. Returns whether anything
 * changed.
 */
export function redefineStyle(app: App, kind: StyleKind): boolean {
  const { id } = styleState(app, kind);
  const doc = app.editor?.doc;
  const lists = doc && documentStyles(doc);
  const style = lists && id && id !== MIXED ? findStyle(lists[kind], id) : null;
  if (!doc || !lists || !style) return false;
  const changes = differencesFrom(app, kind, lists, style.id);
  if (!Object.keys(changes).length) return false;
  const redefined = { ...style, attrs: { ...style.attrs, ...changes } };
  const newLists = { ...lists, [kind]: lists[kind].map(each => (each === style ? redefined : each)) };
  doc.transact(`Redefine ${style.name}`, () => {
    storeStyles(doc, newLists);
    restyleDocument(doc, lists, newLists);
  });
  if (style.id === NORMAL) syncDefaultsWithNormal(app, newLists, kind);
  else restyleNewType(app, lists, newLists);
  tellSession(app);
  return true;
}

/** Inserts a copy after a style and returns its id. */
export function duplicateStyle(app: App, kind: StyleKind, id: string): string | null {
  const doc = app.editor?.doc;
  const lists = doc && documentStyles(doc);
  const style = lists && findStyle(lists[kind], id);
  if (!doc || !style) return null;
  // The Normal style can't be a parent of its copy, so the copy gets all of its attributes.
  const attrs = style.id === NORMAL && kind === 'para' ? resolveParaStyle(lists.para, NORMAL) : style.attrs;
  const copy: TextStyle = {
    ...style,
    id: newId(STYLE_KINDS[kind].idPrefix),
    name: copyName(style.name, lists[kind]),
    attrs: { ...attrs },
  };
  const list = lists[kind].flatMap(each => (each === style ? [each, copy] : each));
  doc.transact(`Duplicate ${STYLE_KINDS[kind].one}`, () => storeStyles(doc, { ...lists, [kind]: list }));
  return copy.id;
}

/**
 * Deletes styles and returns their number. Their text gets the replacement, or keeps its look without a
 * style. Styles based on them keep their attributes.
 */
export function deleteStyles(
  app: App,
  kind: StyleKind,
  ids: Iterable<string>,
  { replaceWith = null }: { replaceWith?: string | null } = {},
): number {
  const doc = app.editor?.doc;
  if (!doc) return 0;
  const lists = documentStyles(doc);
  const wanted = new Set(ids);
  const deleted = new Map(
    lists[kind].filter(({ id }) => id !== NORMAL && wanted.has(id)).map(style => [style.id, style]),
  );
  if (!deleted.size) return 0;

  const replacement = replaceWith && !deleted.has(replaceWith) ? findStyle(lists[kind], replaceWith) : null;
  const instead: StyleTarget = replacement
    ? { id: replacement.id === NORMAL ? null : replacement.id }
    : { id: null, keep: true };
  const target = (id: string | null) => (id && deleted.has(id) ? instead : null);
  const list = lists[kind].filter(({ id }) => !deleted.has(id)).map(style => rebased(style, deleted));
  const { one, title } = STYLE_KINDS[kind];
  doc.transact(`Delete ${deleted.size === 1 ? one : title}`, () => {
    restyleDocument(doc, lists, lists, { kind, target });
    storeStyles(doc, { ...lists, [kind]: list });
  });
  tellSession(app);
  return deleted.size;
}

/** Bases a style on its closest remaining ancestor and copies the attributes of deleted ones in between. */
function rebased(style: TextStyle, deleted: ReadonlyMap<string, TextStyle>): TextStyle {
  let { basedOn, attrs } = style;
  const passed = new Set<string>();
  for (let parent = deleted.get(basedOn ?? ''); parent && !passed.has(parent.id); ) {
    passed.add(parent.id);
    attrs = { ...parent.attrs, ...attrs };
    ({ basedOn } = parent);
    parent = deleted.get(basedOn ?? '');
  }
  if (!passed.size) return style;
  return { ...style, basedOn: basedOn && deleted.has(basedOn) ? null : basedOn, attrs };
}

export function sortTextStyles(app: App, kind: StyleKind): void {
  const doc = app.editor?.doc;
  if (!doc) return;
  const lists = documentStyles(doc);
  const [normal, ...others] = lists[kind];
  const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
  const sorted = [normal, ...others.sort((a, b) => compare(a.name, b.name))];
  doc.transact('Sort by Name', () => storeStyles(doc, { ...lists, [kind]: sorted }));
}

/** Returns the attributes of a new style. Character styles always include the font. */
function attrsForNewStyle(app: App, kind: StyleKind, lists: StyleLists): StyleAttrs {
  const { char, para, paraId } = currentTextAttrs(app);
  if (kind === 'para') {
    const normal = resolveParaStyle(lists.para, NORMAL);
    return { ...diffAttrs(char, normal, CHAR_STYLE_KEYS), ...diffAttrs(para, normal, PARA_STYLE_KEYS) };
  }
  // Leaves out the attributes of the paragraph style, apart from the font.
  return {
    ...diffAttrs(char, resolveParaStyle(lists.para, paraId), CHAR_STYLE_KEYS),
    ...diffAttrs(char, {}, ['fontFamily', 'fontWeight', 'fontStyle', 'fontSize']),
  };
}

/** Returns the overrides of the targeted text relative to a style. */
function differencesFrom(app: App, kind: StyleKind, lists: StyleLists, id: string): StyleAttrs {
  const { char, para, paraId } = currentTextAttrs(app);
  if (kind === 'char') return diffAttrs(char, effectiveCharStyleAttrs(lists, paraId, id), CHAR_STYLE_KEYS);
  const style = resolveParaStyle(lists.para, id);
  // Characters with their own style don't affect the paragraph style.
  const hasOwnStyle = char.charStyle !== null && char.charStyle !== MIXED;
  return {
    ...(!hasOwnStyle && diffAttrs(char, style, CHAR_STYLE_KEYS)),
    ...diffAttrs(para, style, PARA_STYLE_KEYS),
  };
}

function diffAttrs(values: object, base: StyleAttrs, keys: readonly (keyof StyleAttrs)[]): StyleAttrs {
  const known = pickKeys(values, keys) as Record<string, unknown>;
  return Object.fromEntries(
    Object.entries(known).filter(
      ([key, value]) => value !== MIXED && !valuesEqual(value, base[key as keyof StyleAttrs]),
    ),
  );
}
