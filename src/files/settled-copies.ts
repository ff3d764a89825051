const KEY = 'tessary:settled-copies';

/**
 * Marks a recovery copy as no longer needed after its document was saved or closed. This is synchronous: a
 * page that closes right after saving has no time to delete the copy, and it would be offered as lost work.
 */
export function noteSettled(id: string, savedAt: number): void {
  change(notes => ({ ...notes, [id]: savedAt }));
}

/** Removes the mark after the copy was deleted. */
export function forgetSettled(id: string): void {
  change(({ [id]: _, ...others }) => others);
}

/** Whether everything in the copy was saved or discarded. */
export function isSettled({ id, saved }: { id: string; saved: number }): boolean {
  return saved <= (read()[id] ?? Number.NEGATIVE_INFINITY);
}

function change(edit: (notes: Record<string, number>) => Record<string, number>): void {
  try {
    localStorage.setItem(KEY, JSON.stringify(edit(read())));
  } catch {
    // Without storage, the copy may be offered although it isn't needed.
  }
}

function read(): Record<string, number> {
  try {
    const notes: unknown = JSON.parse(localStorage.getItem(KEY) ?? '{}');
    return notes && typeof notes === 'object' ? (notes as Record<string, number>) : {};
  } catch {
    return {};
  }
}
