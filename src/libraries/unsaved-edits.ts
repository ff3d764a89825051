import { randomToken } from '../base/random';
import { isRecord } from '../files/format/check-values';
import { isLibraryId } from './library';
import type { LibraryEdits } from './library-edits';

const KEY = 'tessary:library-edits:';

/** Each page has notes of its own, so that none loses those of another. */
const page = randomToken();

/**
 * Edits of libraries that this page may have no time to write before it is left, by the place that they belong to. The
 * next page takes them up. What is too large for the browser's small store is left to luck.
 */
export function noteUnsaved(place: string, edits: readonly LibraryEdits[]): void {
  try {
    const key = `${KEY}${place}:${page}`;
    if (edits.length) localStorage.setItem(key, JSON.stringify(edits));
    else localStorage.removeItem(key);
  } catch {
    // Whoever leaves can't be told.
  }
}

/** The notes of all pages, which are then gone. */
export function takeUnsaved(place: string): LibraryEdits[] {
  try {
    const keys = Object.keys(localStorage).filter(key => key.startsWith(`${KEY}${place}:`));
    return keys.flatMap(key => {
      const noted: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
      localStorage.removeItem(key);
      return Array.isArray(noted) ? noted.filter(isEdits) : [];
    });
  } catch {
    return [];
  }
}

function isEdits(value: unknown): value is LibraryEdits {
  return isRecord(value) && isLibraryId(value.id) && Array.isArray(value.put) && Array.isArray(value.removed);
}
