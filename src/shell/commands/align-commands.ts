/*
 * Turns two tables of labels into the commands for aligning and distributing objects. Each command
 * passes its edge or mode to the operation, along with options read from the app when it runs, so
 * a change in the Align panel counts from the next run on. Distributing also takes the app's
 * spacing, where null means even distances.
 */
import {
  type AlignEdge,
  type AlignOptions,
  alignedCount,
  alignObjects,
  type DistributeMode,
  distributeObjects,
} from '../../tools/operations/align-objects';
import type { App } from '../app/app';
import { alignTarget } from './align-target';
import type { Command } from './command';
import { hasSelectedObjects, onEditor } from './conditions';

/**
 * The keys become the command ids, such as `align.left`, and their order is the order of the
 * commands. The `Record` type demands a label for each edge.
 */
const ALIGN_LABELS: Record<AlignEdge, string> = {
  left: 'Horizontal Align Left',
  hcenter: 'Horizontal Align Center',
  right: 'Horizontal Align Right',
  top: 'Vertical Align Top',
  vcenter: 'Vertical Align Center',
  bottom: 'Vertical Align Bottom',
};

/**
 * The last two modes have no counterpart among the edges above, so the tables can't be merged.
 */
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

/** What objects align to, as the Align panel has it; a key object counts while it is selected. */
export function alignOptions(app: App): AlignOptions {
  // The app's key object is passed on only if the target is `key`. With another target, `key` is
  // null, even if the app still holds an object.
  const to = alignTarget(app);
  return { to, key: to === 'key' ? app.alignKey : null, previewBounds: app.prefs.get('previewBounds') };
}

/** Fixed distances need two objects, even ones three. */
const canDistribute = ({ editor, distributeSpacing }: App) =>
  !!editor && alignedCount(editor) >= (distributeSpacing === null ? 3 : 2);

/**
 * The casts are needed because `Object.entries` returns its keys as plain strings.
 */
export const ALIGN_COMMANDS: readonly Command[] = [
  ...(Object.entries(ALIGN_LABELS) as [AlignEdge, string][]).map(
    ([edge, label]): Command => ({
      id: `align.${edge}`,
      label,
      enabled: hasSelectedObjects,
      run: onEditor((editor, app) => alignObjects(editor, edge, alignOptions(app))),
    }),
  ),
  ...(Object.entries(DISTRIBUTE_LABELS) as [DistributeMode, string][]).map(
    ([mode, label]): Command => ({
      id: `distribute.${mode}`,
      label,
      enabled: canDistribute,
      run: onEditor((editor, app) =>
        distributeObjects(editor, mode, { ...alignOptions(app), spacing: app.distributeSpacing }),
      ),
    }),
  ),
];
