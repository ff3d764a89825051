import { newId } from '../core/document/ids';
import { isRecord, isText, type Raw } from '../files/format/check-values';

/** The kinds of items and their headings, in display order. */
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

/** An item in a library. `data` is untrusted: use `read-item.ts` to validate it. */
export interface LibraryItem {
  id: string;
  kind: LibraryItemKind;
  name: string;
  data: Raw;
  /** A picture as a data URL. */
  thumb?: string;
}

export type NewLibraryItem = Omit<LibraryItem, 'id' | 'name'> & { name?: string };

/** Belongs to a user, not to a document. Records are immutable, so that comparing them reveals changes. */
export interface Library {
  format: 'tessary-library';
  version: 1;
  /** Also the file name. */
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

/** Ids become part of a path, so they must be validated. */
export const isLibraryId = (value: unknown): value is string => isText(value) && /^[\w-]{1,100}$/.test(value);

/** Reads a library from parsed JSON and drops unknown items. Returns null if the value isn't a library. */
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
    // A web address would reveal to its server when the panel is opened.
    ...(isText(thumb) && thumb.startsWith('data:image/') && { thumb }),
  };
}
