/*
 * Builds the ready-made actions as plain records; nothing is run here. Most steps name a command
 * by its id, some with a stored dialog answer, and others set appearance through a patch. The
 * actions are written as short rows of id, name and steps, which are turned into records at the
 * end.
 */
import { makeEffect } from '../../core/live/effect-types';
import { type Action, type ActionSet, type ActionStep, actionStep, commandStep } from './action-records';

/**
 * Makes the stored answer to one dialog. `preview` comes after the spread, so it is off whatever
 * `value` says. When played, keys that the form doesn't have are dropped.
 */
const dialog = (title: string, value: object) => ({
  dialogs: [{ title, value: { ...value, preview: false } }],
});
/**
 * A patch names just what it sets. Hairline Outline has `fill: null` to remove the fill, while
 * Soft Drop Shadow leaves the fill out.
 */
const look = (patch: Record<string, unknown>): ActionStep =>
  actionStep('style', { label: 'Set Appearance', patch });
/**
 * A function, so that each action that duplicates makes its own step.
 */
const duplicate = () => commandStep('edit.duplicate', 'Duplicate');

/** Returns the action sets of a new installation. */
export function defaultActionSets(): ActionSet[] {
  // Order matters within a row, as each step works on what the one before it left. The last row
  // sets `modal` and has no stored answer, so its dialog is shown.
  const actions: [id: string, name: string, ...steps: ActionStep[]][] = [
    [
      'act-center',
      'Center on Artboard',
      // Grouped, the objects keep their relative positions.
      commandStep('object.group', 'Group'),
      commandStep('align.toArtboard', 'Align To Artboard'),
      commandStep('align.center', 'Horizontal & Vertical Align Center'),
      commandStep('align.toSelection', 'Align To Selection'),
      commandStep('object.ungroup', 'Ungroup'),
    ],
    [
      'act-offset',
      'Duplicate and Offset',
      duplicate(),
      commandStep('object.transform.move', 'Move', dialog('Move', { dx: 12, dy: 12 })),
    ],
    [
      'act-rotate45',
      'Rotate 45°',
      commandStep('object.transform.rotate', 'Rotate', dialog('Rotate', { angle: 45 })),
    ],
    [
      'act-half',
      'Scale to 50%',
      commandStep(
        'object.transform.scale',
        'Scale',
        dialog('Scale', { mode: 'uniform', uniformPct: 50, sx: 50, sy: 50, corners: false, strokes: true }),
      ),
    ],
    ['act-mirror', 'Mirror Copy', duplicate(), commandStep('object.flipH', 'Flip Horizontal')],
    ['act-gray', 'Grayscale Copy', duplicate(), commandStep('color.grayscale', 'Convert to Grayscale')],
    [
      'act-hairline',
      'Hairline Outline',
      look({ fill: null, stroke: { type: 'solid', color: '#1f1f1f' }, strokeWidth: 0.25 }),
    ],
    [
      'act-shadow',
      'Soft Drop Shadow',
      look({ effects: [makeEffect('dropShadow', { x: 3, y: 4, blur: 6, opacity: 0.3 })] }),
    ],
    ['act-trim', 'Trim Marks Around Selection', commandStep('object.trimMarks', 'Create Trim Marks')],
    [
      'act-focus',
      'Focus on Selection',
      commandStep('object.lockOthers', 'Lock Others'),
      commandStep('object.hideAbove', 'Hide All Artwork Above'),
    ],
    ['act-assets', 'Collect as Assets', commandStep('assetExport.multiple', 'As Multiple Assets')],
    ['act-two', 'Reduce to Two Colors', commandStep('color.preset.two', '2 Colors', { modal: true })],
  ];
  // Ids are fixed strings, so they are the same at each call.
  return [
    {
      id: 'set-default',
      name: 'Default Actions',
      actions: actions.map(([id, name, ...steps]): Action => ({ id, name, steps })),
    },
  ];
}
