import { isFiniteNumber } from '../../base/numbers';
import type { Editor } from '../../core/editor/editor';
import {
  type AlignEdge,
  type AlignOptions,
  alignedCount,
  alignObjects,
  type DistributeMode,
  type DistributeOptions,
  distributeObjects,
} from '../../editing/operations/align-objects';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, hasSelectedObjects, minTopSelection, onEditor } from '../../shell/commands/conditions';
import { ALIGN_TARGETS, ALIGN_TO, type AlignTarget, alignTarget, setAlignTarget } from './align-target';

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

/** What align and distribute commands can be told; recorded steps tell it. */
interface AlignArgument {
  /** By default what the Align panel has. */
  to?: AlignTarget;
  /** The room between objects, in points; by default it becomes even. */
  spacing?: number;
}

/** What objects align to. A key object counts while it is selected; the topmost one stands for it. */
function alignOptions(app: App, { to = alignTarget(app) }: AlignArgument): AlignOptions {
  const previewBounds = app.prefs.get('previewBounds');
  if (to !== 'key') return { to, previewBounds };
  const key = alignTarget(app) === 'key' ? app.alignKey : app.editor?.topSelection().at(-1);
  return { to, key, previewBounds };
}

/** Arguments also come from files with actions. */
function readArgument(given: unknown): AlignArgument {
  const { to, spacing } = (given ?? {}) as Record<string, unknown>;
  return {
    ...(ALIGN_TARGETS.includes(to as AlignTarget) && { to: to as AlignTarget }),
    ...(isFiniteNumber(spacing) && { spacing }),
  };
}

/** A command that goes by the target of the Align panel unless it is told another one. */
function alignCommand(
  command: Pick<Command, 'id' | 'label' | 'enabled'>,
  run: (editor: Editor, options: DistributeOptions) => void,
): Command {
  return {
    ...command,
    repeats: (app, argument) => ({
      id: command.id,
      argument: { to: alignTarget(app), ...readArgument(argument) },
    }),
    run: onEditor((editor, app, argument) => {
      const given = readArgument(argument);
      run(editor, { ...alignOptions(app, given), spacing: given.spacing });
    }),
  };
}

/** Fixed distances need two objects, even ones three. */
const canDistribute = ({ editor }: App, argument: unknown) =>
  !!editor && alignedCount(editor) >= (readArgument(argument).spacing === undefined ? 3 : 2);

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
    checked: app => alignTarget(app) === target,
    run: app => setAlignTarget(app, target),
  };
}
