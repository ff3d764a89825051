import { deepEqual } from '../../base/equal';
import { getOrMake } from '../../base/get-or-make';
import type { Document } from './document';
import { newId } from './ids';
import { recordsNamedIn, renamedIn } from './named-records';
import type { Asset } from './node';

/** A resource that artwork refers to by id: an ink, a pattern, a brush, a symbol or a style. */
export interface Definition {
  id: string;
  name: string;
}

/**
 * Everything that artwork needs when it is copied elsewhere: the definitions that it refers to, those that
 * these refer to, and all their images. Features add their kinds of definitions by declaration merging.
 */
export interface Needs {
  assets?: Readonly<Record<string, Asset>>;
  /** Identifies the open document that they come from: see `sourceOf`. */
  source?: string;
}

/** Tells how definitions of one kind are copied along with artwork. */
export interface DefinitionKind<D extends Definition = Definition> {
  /** The member of `Needs` that lists these definitions. */
  key: Exclude<keyof Needs, 'assets' | 'source'>;
  list(doc: Document): readonly D[];
  /**
   * Whether a document's own definition can replace the given one. By default they may differ only in their
   * ids and in a number at the end of the name.
   */
  isSame?(own: D, given: D): boolean;
  /** Adds a definition under a free name, inside a transaction. Returns its id in the document. */
  add(doc: Document, given: D): string;
  /** Ids within a definition that artwork can also refer to, in a fixed order. */
  parts?(definition: D): readonly string[];
  /**
   * Updates a value to the look of the document's own definitions. `given` are the definitions that the value
   * came with.
   */
  follow?<T>(doc: Document, value: T, given: readonly D[]): T;
}

export const definitionKinds = new Set<DefinitionKind>();

/** Casts a kind whose definitions have fields of their own, for `plug(definitionKinds, …)`. */
export function defineKind<D extends Definition>(kind: DefinitionKind<D>): DefinitionKind {
  return kind as unknown as DefinitionKind;
}

/** Returns everything that a value, such as nodes, a style or a list of ids, needs of its document. */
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
 * Adds everything that a value from elsewhere needs to a document, inside a transaction. Returns the value
 * with updated ids. Equal definitions of the document are reused. Different ones are added, so that neither
 * new nor existing artwork changes its look. Artwork that returns to the document it was copied from uses the
 * current definitions there.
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
      // Add what the definition itself needs first, since the comparison below depends on it.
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

/** Returns the name, with the first free number from 2 if it is taken. */
export function freeName(name: string, others: Iterable<{ name: string }>): string {
  const taken = new Set(Array.from(others, other => other.name));
  if (!taken.has(name)) return name;
  const stem = stemOf(name);
  let number = 2;
  while (taken.has(`${stem} ${number}`)) number++;
  return `${stem} ${number}`;
}

/** Returns the name for a copy: "Logo copy", and for a copy of that "Logo copy 2". */
export function copyName(name: string, others: Iterable<{ name: string }>): string {
  return freeName(`${name.replace(/ copy( \d+)?$/, '')} copy`, others);
}

/** Whether two definitions may be versions of one. Ignores numbers that make names unique. */
export function isNamesake(a: Definition, b: Definition): boolean {
  return a.id === b.id || stemOf(a.name) === stemOf(b.name);
}

const stemOf = (name: string) => name.replace(/ \d+$/, '');

interface Entry {
  kind: DefinitionKind;
  definition: Definition;
}

/** Definitions of different kinds can have the same id. */
function indexed(lists: readonly (readonly [DefinitionKind, readonly Definition[]])[]): Map<string, Entry[]> {
  const entries = new Map<string, Entry[]>();
  for (const [kind, definitions] of lists)
    for (const definition of definitions)
      entries.set(definition.id, [...(entries.get(definition.id) ?? []), { kind, definition }]);
  return entries;
}

/** Returns the document's definition that matches a given one. Adds it if there is none. */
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
  return isNamesake(own, given) && deepEqual({ ...own, id: '', name: '' }, { ...given, id: '', name: '' });
}

function takeAssets(doc: Document, { assets = {} }: Needs, value: unknown): void {
  for (const [id, asset] of recordsNamedIn(value, new Map(Object.entries(assets))))
    if (!doc.assets.has(id)) doc.assets.set(id, asset);
}

const sources = new WeakMap<Document, string>();

/** Identifies an open document, so that copies can be recognized when they return to it. */
export function sourceOf(doc: Document): string {
  return getOrMake(sources, doc, () => newId('doc'));
}
