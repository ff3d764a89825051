import type { Preferences } from '../core/document/preferences';
import { parseDocument } from './format/read-document';
import type { RecoveryStore, StoredRecoveryEntry } from './recovery-store';
import { renderThumbnail } from './render-thumbnail';

declare module '../core/document/preferences' {
  interface PreferenceValues {
    /** Copies were being drawn when the page ended, or are just now. */
    drawsRecoveryCopies?: boolean;
  }
}

/** Larger copies take too long to draw. */
const MAX_SIZE = 4_194_304;

/**
 * Draws the first artboard of each copy, one after another. A drawing may be just what ended the page: when that
 * happens here, the next start does without pictures, so that the user gets to decide.
 */
export async function drawRecoveryCopies(
  prefs: Preferences,
  store: RecoveryStore,
  entries: readonly StoredRecoveryEntry[],
  show: (id: string, picture: string) => void,
): Promise<void> {
  if (prefs.get('drawsRecoveryCopies')) return;
  prefs.set('drawsRecoveryCopies', true);
  for (const entry of entries) {
    const copy = await store.read(entry);
    if (!copy || copy.size > MAX_SIZE) continue;
    const parsed = await parseDocument(copy).catch(() => null);
    const picture = parsed && (await renderThumbnail(parsed.doc));
    if (picture) show(entry.id, picture);
  }
  prefs.set('drawsRecoveryCopies', false);
}
