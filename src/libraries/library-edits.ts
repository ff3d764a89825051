import type { Library, LibraryItem } from './library';

/**
 * The changes that a window has made to a library since it last read or wrote the file. Applying them to the
 * current file keeps the changes of other windows.
 */
export interface LibraryEdits {
  id: string;
  name?: string;
  modified: number;
  /** New and changed items. */
  put: readonly LibraryItem[];
  removed: readonly string[];
  /** The ids of all items in order, if the order has changed. */
  order?: readonly string[];
  /** Set if there was no file before. */
  isNew?: true;
}

export function editsOf(before: Library | undefined, after: Library): LibraryEdits {
  const { id, name, modified, items } = after;
  if (!before) return { id, name, modified, put: items, removed: [], isNew: true };
  const known = new Map(before.items.map(item => [item.id, item]));
  const left = new Set(items.map(item => item.id));
  const removed = [...known.keys()].filter(each => !left.has(each));
  const sameOrder = isEqualList(
    before.items.flatMap(item => (left.has(item.id) ? item.id : [])),
    items.flatMap(item => (known.has(item.id) ? item.id : [])),
  );
  return {
    id,
    modified,
    removed,
    put: items.filter(item => known.get(item.id) !== item),
    ...(name !== before.name && { name }),
    ...(!sameOrder && { order: items.map(item => item.id) }),
  };
}

export function withEdits(library: Library, edits: LibraryEdits): Library {
  const { name = library.name, modified, put, removed, order } = edits;
  const items = new Map(library.items.map(item => [item.id, item]));
  for (const id of removed) items.delete(id);
  for (const item of put) items.set(item.id, item);
  const places = new Map(order?.map((id, i) => [id, i]));
  const place = ({ id }: LibraryItem) => places.get(id) ?? places.size;
  return { ...library, name, modified, items: [...items.values()].sort((a, b) => place(a) - place(b)) };
}

const isEqualList = (a: readonly string[], b: readonly string[]) =>
  a.length === b.length && a.every((each, i) => each === b[i]);
