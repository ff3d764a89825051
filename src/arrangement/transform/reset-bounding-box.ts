/*
 * Sets the stored frame angle of the turned nodes in the selection to 0, in one transaction.
 */
import { frameAngleOf } from '../../core/bounds/frame-angle';
import type { Node } from '../../core/document/node';
import type { Command } from '../../shell/commands/command';
import { onEditor, selectionHas } from '../../shell/commands/conditions';

/**
 * The tolerance keeps rounding residue from counting as a rotation, in either direction.
 */
const isTurned = (node: Node) => Math.abs(frameAngleOf(node)) > 1e-6;

/** Resets the rotation of bounding boxes without changing the objects. */
export const RESET_BOUNDING_BOX: Command = {
  id: 'object.resetBoundingBox',
  label: 'Reset Bounding Box',
  enabled: selectionHas(isTurned),
  run: onEditor(editor => {
    // The selection can mix turned and straight nodes; the straight ones are left untouched.
    const turned = editor.selectedNodes().filter(isTurned);
    editor.doc.transact('Reset Bounding Box', () => {
      for (const { id } of turned) editor.doc.update(id, { frameAngle: 0 });
    });
  }),
};
