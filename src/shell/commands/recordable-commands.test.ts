/*
 * Checks sample command ids against the rule for recording.
 */
import { expect, test } from 'vitest';
import { isRecordableCommand } from './recordable-commands';

test('work on artwork can be recorded; saving, sharing and arranging the window cannot', () => {
  // An area must be followed by a dot, so `viewer.x` passes, and single ids must match whole, so
  // `edit.undoAll` does.
  for (const id of ['path.smooth', 'edit.copy', 'color.grayscale', 'viewer.x', 'edit.undoAll'])
    expect(isRecordableCommand(id), id).toBe(true);
  for (const id of [
    'file.save',
    'panel.layers',
    'view.zoomIn',
    'actions.play',
    'collab.share',
    'comments.add',
    'edit.undo',
    'edit.preferences.general',
    'edit.importSettings',
  ])
    expect(isRecordableCommand(id), id).toBe(false);
});
