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
 * Whether recorded actions and scripts may run a command: what works on artwork does, what
 * arranges the window, saves files or shares documents is left to people.
 */
export function isRecordableCommand(id: string): boolean {
  return !AREAS.test(id) && !SINGLE.has(id);
}
