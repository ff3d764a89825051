/*
 * Edits the options of type on a path in a form with preview. The fields show the first target's
 * options, and the entries are applied to all targets, each on top of its own current options.
 */
import type { PathOptions } from '../../core/document/text-types';
import type { App } from '../../shell/app/app';
import { previewForm } from '../../shell/ui/preview-form';
import { activeTypeSession } from '../../type/attributes/type-targets';
import { PATH_TYPE_EFFECTS, pathOptionsOf, pathTypeTargets } from './path-type';

const ALIGNMENTS = [
  { value: 'baseline', label: 'Baseline' },
  { value: 'ascender', label: 'Ascender' },
  { value: 'descender', label: 'Descender' },
  { value: 'center', label: 'Center' },
] as const;

/** Asks for the path options of the targeted type. Starts with those of the first one. */
export async function pathTypeOptionsDialog(app: App): Promise<void> {
  const targets = pathTypeTargets(app);
  const doc = app.editor?.doc;
  // Also does nothing while `doc.tx` is set.
  if (!targets.length || !doc || doc.tx) return;
  const { effect, flip, align, spacing, start } = pathOptionsOf(targets[0]);
  await previewForm<Required<PathOptions>>(app, doc, {
    title: 'Type on a Path Options',
    fields: [
      { key: 'effect', label: 'Effect', type: 'select', value: effect, options: PATH_TYPE_EFFECTS },
      {
        key: 'flip',
        label: 'Flip to the Other Side of the Path',
        type: 'checkbox',
        value: flip,
      },
      { key: 'align', label: 'Align to Path', type: 'select', value: align, options: ALIGNMENTS },
      {
        key: 'spacing',
        label: 'Spacing',
        type: 'length',
        value: spacing,
        min: -1000,
        max: 1000,
        help: 'Evens out the gaps between characters where the path bends.',
      },
      { key: 'start', label: 'Start Offset', type: 'length', value: start, min: 0 },
    ],
    apply(_, entered) {
      // Only the ids from opening time are used. Each node is read again, because it may have
      // changed, disappeared or stopped being text since then.
      for (const { id } of targets) {
        const text = doc.get(id);
        // Entries win over current options, so `entered` may only hold what the user altered.
        // Otherwise, the first target's values would overwrite those of the others.
        if (text?.type === 'text') doc.update(id, { pathOptions: { ...pathOptionsOf(text), ...entered } });
      }
    },
    changed: () => activeTypeSession(app)?.changed(),
  });
}
