/*
 * Turns two tables of labels into the commands that align and distribute the selected objects, and
 * adds the commands that choose what to align to. Choosing a target moves nothing; it is read
 * again when an align or distribute command runs, together with the key object and the preview
 * bounds preference. A command's argument can also carry a spacing, which for distributing decides
 * how many objects are needed.
 */
import { isFiniteNumber } from '../../base/numbers';
import type { Editor } from '../../core/editor/editor';
import {
  type AlignEdge,
  type AlignOptions,
  alignObjects,
  type DistributeMode,
  type DistributeOptions,
  distributeObjects,
} from '../../editing/operations/align-objects';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, hasSelectedObjects, minTopSelection, onEditor } from '../../shell/commands/conditions';
import { ALIGN_TO, type AlignTarget, alignTarget, setAlignTarget } from './align-target';

/**
 * Each key becomes part of a command id, such as `align.left`. Menus refer to commands by these
 * ids, so renaming a key breaks their entries.
 */
const ALIGN_LABELS: Record<AlignEdge, string> = {
  left: 'Horizontal Align Left',
  hcenter: 'Horizontal Align Center',
  right: 'Horizontal Align Right',
  top: 'Vertical Align Top',
  vcenter: 'Vertical Align Center',
  bottom: 'Vertical Align Bottom',
};

const DISTRIBUTE_LABELS: Record<DistributeMode, string> = {
  left: 'Horizontal Distribute Left',
  hcenter: 'Horizontal Distribute Center',
  right: 'Horizontal Distribute Right',
  top: 'Vertical Distribute Top',
  vcenter: 'Vertical Distribute Center',
  bottom: 'Vertical Distribute Bottom',
  hspace: 'Horizontal Distribute Space',
  vspace: 'Vertical Distribute Space',
};

/** Returns the options set in the Align panel. */
const alignOptions = (app: App): AlignOptions => ({
  to: alignTarget(app),
  key: app.alignKey,
  previewBounds: app.prefs.get('previewBounds'),
});

/**
 * Reads the distance between objects from a command's argument, which can come from an action. In points;
 * undefined distributes evenly.
 */
function spacingOf(argument: unknown): number | undefined {
  // A missing or null argument counts as an empty one. `{ spacing: 0 }` is kept as a fixed gap of
  // 0, so two objects are enough, while `{ spacing: NaN }` gives undefined and needs three.
  const { spacing } = (argument ?? {}) as { spacing?: unknown };
  return isFiniteNumber(spacing) ? spacing : undefined;
}

/** Creates a command that uses the target of the Align panel. */
function alignCommand(
  command: Pick<Command, 'id' | 'label' | 'enabled'>,
  run: (editor: Editor, options: DistributeOptions) => void,
): Command {
  // The options are gathered at each run, not when the command is created, so a target chosen
  // later still applies.
  return {
    ...command,
    run: onEditor((editor, app, argument) =>
      run(editor, { ...alignOptions(app), spacing: spacingOf(argument) }),
    ),
  };
}

/** Distributing with a fixed gap needs two objects, even distribution three. */
const canDistribute = ({ editor }: App, argument: unknown) =>
  !!editor && editor.topSelection().length >= (spacingOf(argument) === undefined ? 3 : 2);

export const ALIGN_COMMANDS: readonly Command[] = [
  ...(Object.entries(ALIGN_LABELS) as [AlignEdge, string][]).map(([edge, label]) =>
    alignCommand({ id: `align.${edge}`, label, enabled: hasSelectedObjects }, (editor, options) =>
      alignObjects(editor, edge, options),
    ),
  ),
  ...(Object.entries(DISTRIBUTE_LABELS) as [DistributeMode, string][]).map(([mode, label]) =>
    alignCommand({ id: `distribute.${mode}`, label, enabled: canDistribute }, (editor, options) =>
      distributeObjects(editor, mode, options),
    ),
  ),
  alignCommand(
    { id: 'align.center', label: 'Horizontal & Vertical Align Center', enabled: hasSelectedObjects },
    (editor, options) =>
      editor.doc.transact('Align', () => {
        // Each pass aligns along one axis, and the transaction around them keeps both together as
        // one change.
        for (const edge of ['hcenter', 'vcenter'] as const) alignObjects(editor, edge, options);
      }),
  ),
  alignTo('selection', 'Align To Selection', hasEditor),
  alignTo('key', 'Align To Key Object', minTopSelection(2)),
  alignTo('artboard', 'Align To Artboard', hasEditor),
];

function alignTo(target: AlignTarget, label: string, enabled: Command['enabled']): Command {
  return {
    id: ALIGN_TO[target],
    label,
    enabled,
    choice: true,
    // The target is a single value, so at most one of these commands is checked at a time.
    checked: app => alignTarget(app) === target,
    run: app => setAlignTarget(app, target),
  };
}
