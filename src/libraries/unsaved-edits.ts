import { randomToken } from '../base/random';
import { isRecord } from '../files/format/check-values';
import { isLibraryId } from './library';
import type { LibraryEdits } from './library-edits';

const KEY = 'tessary:library-edits:';

/** Each page has its own key, so that pages don't overwrite each other's edits. */
const page = randomToken();

/**
 * Stores edits that this page may not finish writing, by the location they belong to, for the next page.
 * Edits too large for local storage are not stored.
 */
export function noteUnsaved(place: string, edits: readonly LibraryEdits[]): void {
  try {
    const key = `${KEY}${place}:${page}`;
    if (edits.length) localStorage.setItem(key, JSON.stringify(edits));
    else localStorage.removeItem(key);
  } catch {
    // The page is closing, so there is nobody to notify.
  }
}

/** Returns the stored edits of all pages, and removes them. */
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
