import { type Needs, needsOf, takeOver } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { TextStyle } from '../../core/document/text-types';
import type { App } from '../../shell/app/app';
import { restyleNewType } from './apply-style';
import { restyleDocument, tellSession } from './style-targets';
import {
  documentStyles,
  NORMAL,
  STYLE_KINDS,
  type StyleKind,
  type StyleLists,
  storeStyles,
  styleBasedOn,
} from './text-styles';

/**
 * Imports the styles of another document, except for its Normal style. Styles with the same name are
 * redefined, and their text is updated. If `source` is given, its swatches are imported, too.
 */
export function loadStylesFrom(
  app: App,
  kind: StyleKind,
  other: StyleLists,
  source?: Document,
): { added: number; replaced: number } | null {
  const doc = app.editor?.doc;
  if (!doc) return null;
  const given = other[kind].filter(({ id }) => id !== NORMAL);
  if (!given.length) return { added: 0, replaced: 0 };
  const before = documentStyles(doc);
  const { charStyles: _c, paraStyles: _p, ...needs } = source ? needsOf(source, given) : ({} as Needs);
  const counts = doc.transact(`Load ${STYLE_KINDS[kind].title}`, () =>
    addStyles(doc, kind, takeOver(doc, needs, given)),
  );
  restyleNewType(app, before, documentStyles(doc));
  tellSession(app);
  return counts;
}

function addStyles(doc: Document, kind: StyleKind, incoming: readonly TextStyle[]) {
  const lists = documentStyles(doc);
  const known = new Map(
    lists[kind].filter(({ id }) => id !== NORMAL).map(style => [style.name.toLowerCase(), style]),
  );
  const ids = new Map([[NORMAL, NORMAL]]);
  for (const { id, name } of incoming)
    ids.set(id, known.get(name.toLowerCase())?.id ?? newId(STYLE_KINDS[kind].idPrefix));

  const taken = new Map<string, TextStyle>();
  for (const style of incoming) {
    const id = ids.get(style.id)!;
    const name = known.get(style.name.toLowerCase())?.name ?? style.name;
    taken.set(id, { ...style, id, name, basedOn: ids.get(style.basedOn ?? '') ?? null });
  }
  const list = lists[kind].map(style => taken.get(style.id) ?? style);
  const replaced = list.filter(style => taken.delete(style.id)).length;
  const added = taken.size;
  const newLists = { ...lists, [kind]: withoutCircles([...list, ...taken.values()], kind) };
  storeStyles(doc, newLists);
  restyleDocument(doc, lists, newLists);
  return { added, replaced };
}

/** Removes the parent of styles that would be based on themselves. */
function withoutCircles(styles: readonly TextStyle[], kind: StyleKind): TextStyle[] {
  const sound = [...styles];
  sound.forEach(({ id, basedOn }, index) => {
    if (styleBasedOn(sound, id, basedOn, kind === 'para')) sound[index] = { ...sound[index], basedOn: null };
  });
  return sound;
}
