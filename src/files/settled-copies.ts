const KEY = 'tessary:settled-copies';

/**
 * Recovery copies whose documents have been saved or closed. They are noted here at once, since a page that is left
 * right after saving has no time to delete its copy, which the next one would then offer as lost work.
 */
export function noteSettled(id: string, savedAt: number): void {
  change(notes => ({ ...notes, [id]: savedAt }));
}

/** The copy is gone, and its note with it. */
export function forgetSettled(id: string): void {
  change(({ [id]: _, ...others }) => others);
}

/** Whether all that the copy holds was saved, or given up. */
export function isSettled({ id, saved }: { id: string; saved: number }): boolean {
  return saved <= (read()[id] ?? Number.NEGATIVE_INFINITY);
}

function change(edit: (notes: Record<string, number>) => Record<string, number>): void {
  try {
    localStorage.setItem(KEY, JSON.stringify(edit(read())));
  } catch {
    // Without a store the copy is offered once too often, and nothing is lost.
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
