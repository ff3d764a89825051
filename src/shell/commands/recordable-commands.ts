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
 * Returns true if a command works on the artwork or the selection. Only these can be recorded in actions and
 * run by scripts, not those that arrange the window, save files or share documents.
 */
export function isRecordableCommand(id: string): boolean {
  return !AREAS.test(id) && !SINGLE.has(id);
}
