import { flipSelection, rotateSelection, transformAgain } from '../../editing/operations/transform-selection';
import type { Command } from '../../shell/commands/command';
import { hasSelectedObjects, onEditor } from '../../shell/commands/conditions';
import type { TransformDialogOptions, TransformKind } from '../../shell/ui/dialog-types';

const dialog = (kind: TransformKind, label: string, shortcut?: string): Command => ({
  id: `object.transform.${kind}`,
  label,
  shortcut,
  enabled: hasSelectedObjects,
  run: (app, argument) => app.dialogs.transform(kind, argument as TransformDialogOptions | undefined),
});

export const TRANSFORM_COMMANDS: readonly Command[] = [
  {
    id: 'object.transformAgain',
    label: 'Transform Again',
    shortcut: 'Mod+D',
    enabled: app => hasSelectedObjects(app) && app.editor?.lastTransform,
    run: onEditor(transformAgain),
  },
  dialog('move', 'Move...', 'Shift+Mod+M'),
  dialog('rotate', 'Rotate...'),
  dialog('reflect', 'Reflect...'),
  dialog('scale', 'Scale...'),
  dialog('shear', 'Shear...'),
  dialog('each', 'Transform Each...', 'Alt+Shift+Mod+D'),
  {
    id: 'object.flipH',
    label: 'Flip Horizontal',
    enabled: hasSelectedObjects,
    run: onEditor(editor => flipSelection(editor, 'horizontal')),
  },
  {
    id: 'object.flipV',
    label: 'Flip Vertical',
    enabled: hasSelectedObjects,
    run: onEditor(editor => flipSelection(editor, 'vertical')),
  },
  {
    id: 'object.rotate90cw',
    label: 'Rotate 90° Clockwise',
    enabled: hasSelectedObjects,
    run: onEditor(editor => rotateSelection(editor, 90)),
  },
  {
    id: 'object.rotate90ccw',
    label: 'Rotate 90° Counterclockwise',
    enabled: hasSelectedObjects,
    run: onEditor(editor => rotateSelection(editor, -90)),
  },
];
