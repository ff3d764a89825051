const AREAS = /^(panel|window|theme|help|view|actions|file|collab|comments|edit\.preferences)\./;

const SINGLE = new Set([
  'edit.undo',
  'edit.redo',
  'edit.preferences',
  'edit.keyboardShortcuts',
  'edit.exportSettings',
  'edit.importSettings',
]);

/**
 * Whether a command works on the artwork and what is selected of it. Recorded actions and scripts may run these; what
 * arranges the window, saves files or shares documents is left to people.
 */
export function worksOnArtwork(id: string): boolean {
  return !AREAS.test(id) && !SINGLE.has(id);
}
