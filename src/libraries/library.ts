import { newId } from '../core/document/ids';
import { isRecord, isText, type Raw } from '../files/format/check-values';

/** What can be kept, in the order in which it is shown, with the heading of each kind. */
export const LIBRARY_KIND_LABELS = {
  color: 'Colors',
  gradient: 'Gradients',
  graphic: 'Graphics',
  characterStyle: 'Character Styles',
  paragraphStyle: 'Paragraph Styles',
  graphicStyle: 'Graphic Styles',
  text: 'Text',
} as const;

export type LibraryItemKind = keyof typeof LIBRARY_KIND_LABELS;

export const LIBRARY_ITEM_KINDS = Object.keys(LIBRARY_KIND_LABELS) as readonly LibraryItemKind[];

/** One thing in a library. What is in `data` may come from anybody: `read-item.ts` makes sure of it before it is used. */
export interface LibraryItem {
  id: string;
  kind: LibraryItemKind;
  name: string;
  data: Raw;
  /** A picture as a data address. */
  thumb?: string;
}

export type NewLibraryItem = Omit<LibraryItem, 'id' | 'name'> & { name?: string };

/** What belongs to a user and not to a document. Records never change, so that windows can compare them. */
export interface Library {
  format: 'tessary-library';
  version: 1;
  /** Also the name of its file. */
  id: string;
  name: string;
  /** Milliseconds since 1970. */
  modified: number;
  items: readonly LibraryItem[];
}

export function newLibrary(name: string): Library {
  return {
    format: 'tessary-library',
    version: 1,
    id: newId('lib'),
    name,
    modified: Date.now(),
    items: [],
  };
}

/** An id becomes part of a path, which no file may choose freely. */
export const isLibraryId = (value: unknown): value is string => isText(value) && /^[\w-]{1,100}$/.test(value);

/** A library from a file, without the items that nobody knows; null for what is none. */
export function normalizeLibrary(value: unknown): Library | null {
  if (!isRecord(value) || !Array.isArray(value.items)) return null;
  return {
    format: 'tessary-library',
    version: 1,
    id: isLibraryId(value.id) ? value.id : newId('lib'),
    name: String(value.name || 'Library').slice(0, 120),
    modified: Number(value.modified) || Date.now(),
    items: value.items.flatMap(item => readItem(item) ?? []),
  };
}

function readItem(value: unknown): LibraryItem | null {
  if (!isRecord(value) || !isRecord(value.data)) return null;
  const { id, kind, name, data, thumb } = value;
  if (!isText(kind) || !Object.hasOwn(LIBRARY_KIND_LABELS, kind)) return null;
  return {
    id: String(id || newId('li')),
    kind: kind as LibraryItemKind,
    name: String(name ?? '').slice(0, 200),
    data,
    // An address on the web would tell somebody whenever the panel is opened.
    ...(isText(thumb) && thumb.startsWith('data:image/') && { thumb }),
  };
}
