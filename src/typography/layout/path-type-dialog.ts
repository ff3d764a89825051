import type { TextNode } from '../../core/document/node';
import type { PathOptions } from '../../core/document/text-types';
import { layoutText } from '../../engines/type/layout/layout';
import { pathMeasure } from '../../engines/type/layout/path-text';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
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
  const [first] = targets;
  const { effect, flip, align, spacing, start } = optionsOf(first);
  const offset: FormField<Required<PathOptions>> = {
    key: 'start',
    label: 'Start Offset',
    type: 'length',
    value: start,
    min: 0,
  };
  await previewForm<Required<PathOptions>>(app, doc, {
    title: 'Type on a Path Options',
    describes: true,
    fields: [
      { key: 'effect', label: 'Effect', type: 'select', value: effect, options: PATH_TYPE_EFFECTS },
      {
        key: 'flip',
        label: 'Flip to the Other Side of the Path',
        type: 'checkbox',
        value: flip,
        // What nobody has entered goes on showing where the type begins.
        onInput(flipped, form) {
          if (!start || form.get('start') !== offset.value) return;
          offset.value = flipped === flip ? start : startOnOtherSide(first, start);
          form.set('start', offset.value as number);
        },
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
      offset,
    ],
    apply(_, entered) {
      for (const { id } of targets) {
        const text = doc.get(id);
        if (text?.type === 'text') doc.update(id, { pathOptions: chosenFor(text, entered) });
      }
    },
    changed: () => activeTypeSession(app)?.changed(),
  });
}

const optionsOf = ({ pathOptions }: TextNode): Required<PathOptions> => ({
  effect: 'rainbow',
  flip: false,
  align: 'baseline',
  spacing: 0,
  start: 0,
  ...pathOptions,
});

/** The options of a text with what was entered. */
function chosenFor(text: TextNode, entered: PathOptions): PathOptions {
  const before = optionsOf(text);
  const now = { ...before, ...entered };
  const turns = before.start && now.flip !== before.flip && entered.start === undefined;
  return turns ? { ...now, start: startOnOtherSide(text, before.start) } : now;
}

/**
 * Where type begins on the other side of its path, which is measured from the other end: around a closed path where it
 * did, else so that it stays on the same piece of the path. A river's name would be gone from sight.
 */
function startOnOtherSide(node: TextNode, start: number): number {
  const { length } = pathMeasure(node);
  if (node.pathClosed) return Math.max(0, length - start);
  const [line] = layoutText(node).lines;
  // What is centered or ends with the path doesn't begin at its start.
  return line?.x === start ? Math.max(0, length - start - line.width) : start;
}
