import { isEqual } from '../../base/equal';
import type { Document } from './document';
import { newId } from './ids';
import { recordsNamedIn, renamedIn } from './named-records';
import type { Asset } from './node';

/** What a document says once and its artwork names by id: an ink, a pattern, a brush, a symbol, a style. */
export interface Definition {
  id: string;
  name: string;
}

/**
 * What artwork needs beyond itself wherever it goes: the definitions that it names, those that these name, and all their
 * pictures. Features declare their kinds of definitions here.
 */
export interface Needs {
  assets?: Readonly<Record<string, Asset>>;
  /** The open document that they come from. */
  source?: string;
}

/** Has one kind of definitions go with the artwork that names them. */
export interface DefinitionKind<D extends Definition = Definition> {
  /** Its list among the `Needs`. */
  key: Exclude<keyof Needs, 'assets' | 'source'>;
  list(doc: Document): readonly D[];
  /** Whether a document's own definition can stand for the given one; by default, if they differ in nothing but their ids. */
  isSame?(own: D, given: D): boolean;
  /** Gives the document a definition under a free name, inside a transaction, and answers its id there. */
  add(doc: Document, given: D): string;
  /** Ids within a definition that artwork names, too, in their order. */
  parts?(definition: D): readonly string[];
  /** Has a value that names definitions of the document look as these do there, and not as the given ones did. */
  follow?<T>(doc: Document, value: T, given: readonly D[]): T;
}

export const definitionKinds = new Set<DefinitionKind>();

/** Adds a kind, as `plug(definitionKinds, …)` does with one whose definitions have no fields of their own. */
export function defineKind<D extends Definition>(kind: DefinitionKind<D>): DefinitionKind {
  return kind as unknown as DefinitionKind;
}

/** All that a value, be it nodes, a style or a list of ids, needs of its document. */
export function needsOf(doc: Document, value: unknown): Needs {
  const known = indexed([...definitionKinds].map(kind => [kind, kind.list(doc)]));
  const needs: Record<string, unknown> = {};
  const found: unknown[] = [value];
  for (let named = recordsNamedIn(value, known); named.size; ) {
    const entries = [...named.values()].flat();
    for (const id of named.keys()) known.delete(id);
    for (const { kind, definition } of entries)
      needs[kind.key] = [...((needs[kind.key] as Definition[]) ?? []), definition];
    const definitions = entries.map(({ definition }) => definition);
    found.push(definitions);
    named = recordsNamedIn(definitions, known);
  }
  const assets = Object.fromEntries(recordsNamedIn(found, doc.assets));
  return { ...needs, assets, source: sourceOf(doc) };
}

/**
 * Gives a document what a value from elsewhere needs, inside a transaction, and answers the value as it is to be there: it
 * names the document's own definitions where these are the same. What differs is added beside them, so that neither the
 * artwork that comes nor that which is there changes its look. Back in the document that it was copied from, artwork
 * follows what was edited meanwhile.
 */
export function takeOver<T>(doc: Document, needs: Needs, value: T): T {
  const listOf = ({ key }: DefinitionKind) => (needs[key] as readonly Definition[] | undefined) ?? [];
  const given = indexed([...definitionKinds].map(kind => [kind, listOf(kind)]));
  const isBack = needs.source === sourceOf(doc);
  const ids = new Map<string, string>();
  const met = new Set<Definition>();
  const named = new Set<DefinitionKind>();
  const followed = <V>(part: V): V => {
    let result = renamedIn(part, ids);
    for (const kind of named)
      if (kind.follow) result = kind.follow(doc, result, renamedIn(listOf(kind), ids));
    return result;
  };
  const settle = (part: unknown): void => {
    takeAssets(doc, needs, part);
    for (const { kind, definition } of [...recordsNamedIn(part, given).values()].flat()) {
      if (met.has(definition)) continue;
      met.add(definition);
      named.add(kind);
      // What it is made of comes first, by which it then is compared.
      settle(definition);
      const own = settled(doc, kind, followed(definition), isBack);
      if (isBack && own.id === definition.id) continue;
      if (own.id !== definition.id) ids.set(definition.id, own.id);
      const parts = kind.parts?.(own) ?? [];
      for (const [i, id] of (kind.parts?.(definition) ?? []).entries())
        if (parts[i] && parts[i] !== id) ids.set(id, parts[i]);
    }
  };
  settle(value);
  return followed(value);
}

/** The name, or with the first free number from 2 behind it. */
export function freeName(name: string, others: Iterable<{ name: string }>): string {
  const taken = new Set(Array.from(others, other => other.name));
  if (!taken.has(name)) return name;
  const stem = stemOf(name);
  let number = 2;
  while (taken.has(`${stem} ${number}`)) number++;
  return `${stem} ${number}`;
}

/** What a copy is called: "Logo copy", and a copy of that "Logo copy 2". */
export function copyName(name: string, others: Iterable<{ name: string }>): string {
  return freeName(`${name.replace(/ copy( \d+)?$/, '')} copy`, others);
}

/** Whether two definitions can have been one, before one of them had to take a free name. */
export function isNamesake(a: Definition, b: Definition): boolean {
  return a.id === b.id || stemOf(a.name) === stemOf(b.name);
}

const stemOf = (name: string) => name.replace(/ \d+$/, '');

interface Entry {
  kind: DefinitionKind;
  definition: Definition;
}

/** Several kinds may use one id. */
function indexed(lists: readonly (readonly [DefinitionKind, readonly Definition[]])[]): Map<string, Entry[]> {
  const entries = new Map<string, Entry[]>();
  for (const [kind, definitions] of lists)
    for (const definition of definitions)
      entries.set(definition.id, [...(entries.get(definition.id) ?? []), { kind, definition }]);
  return entries;
}

/** The document's own definition that stands for a given one, added if there is none. */
function settled(doc: Document, kind: DefinitionKind, given: Definition, isBack: boolean): Definition {
  const { isSame = isEqualButForIds } = kind;
  const present = kind.list(doc);
  const sameId = present.find(({ id }) => id === given.id);
  if (sameId && isBack) return sameId;
  const own = sameId && isSame(sameId, given) ? sameId : present.find(each => isSame(each, given));
  if (own) return own;
  const id = sameId ? newId(given.id.match(/^[a-z]{1,3}/)?.[0]) : given.id;
  const added = kind.add(doc, { ...given, id });
  return kind.list(doc).find(each => each.id === added)!;
}

function isEqualButForIds(own: Definition, given: Definition): boolean {
  return isNamesake(own, given) && isEqual({ ...own, id: '', name: '' }, { ...given, id: '', name: '' });
}

function takeAssets(doc: Document, { assets = {} }: Needs, value: unknown): void {
  for (const [id, asset] of recordsNamedIn(value, new Map(Object.entries(assets))))
    if (!doc.assets.has(id)) doc.assets.set(id, asset);
}

const sources = new WeakMap<Document, string>();

/** By what copies know the open document that they were made in. */
export function sourceOf(doc: Document): string {
  let source = sources.get(doc);
  if (!source) sources.set(doc, (source = newId('doc')));
  return source;
}
