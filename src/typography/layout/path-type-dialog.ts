import type { TextNode } from '../../core/document/node';
import type { PathOptions } from '../../core/document/text-types';
import { pathMeasure } from '../../engines/type/layout/path-text';
import type { App } from '../../shell/app/app';
import { previewForm } from '../../shell/ui/preview-form';
import { activeTypeSession } from '../../type/attributes/type-targets';
import { PATH_TYPE_EFFECTS } from './path-type-effects';
import { pathTypeTargets } from './type-frames';

const ALIGNMENTS = [
  { value: 'baseline', label: 'Baseline' },
  { value: 'ascender', label: 'Ascender' },
  { value: 'descender', label: 'Descender' },
  { value: 'center', label: 'Center' },
] as const;

/** Asks how the targeted type follows its path; the dialog begins with what the first one has. */
export async function pathTypeOptionsDialog(app: App): Promise<void> {
  const targets = pathTypeTargets(app);
  const doc = app.editor?.doc;
  if (!targets.length || !doc || doc.tx) return;
  const {
    effect = 'rainbow',
    flip = false,
    align = 'baseline',
    spacing = 0,
    start = 0,
  } = targets[0].pathOptions ?? {};
  await previewForm<Required<PathOptions>>(app, doc, {
    title: 'Type on a Path Options',
    describes: true,
    fields: [
      { key: 'effect', label: 'Effect', type: 'select', value: effect, options: PATH_TYPE_EFFECTS },
      { key: 'flip', label: 'Flip to the Other Side of the Path', type: 'checkbox', value: flip },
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
    apply(chosen) {
      for (const target of targets)
        doc.update(target.id, { pathOptions: { ...target.pathOptions, ...keepingStart(target, chosen) } });
    },
    changed: () => activeTypeSession(app)?.changed(),
  });
}

/** Around a closed path, flipped type begins where it did. */
function keepingStart(node: TextNode, chosen: Required<PathOptions>): Required<PathOptions> {
  const { flip = false, start = 0 } = node.pathOptions ?? {};
  if (!node.pathClosed || chosen.flip === flip || chosen.start !== start || !start) return chosen;
  return { ...chosen, start: Math.max(0, pathMeasure(node).length - start) };
}
