import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { changeBlends } from './blend-actions';
import {
  BLEND_ORIENTATIONS,
  BLEND_SPACINGS,
  type BlendOptions,
  blendOptionsOf,
  currentBlendOptions,
  MAX_BLEND_STEPS,
  MIN_BLEND_DISTANCE,
} from './blend-options';
import { selectedBlendGroups } from './selected-blends';

interface Answer extends Pick<BlendOptions, 'spacing' | 'steps' | 'distance' | 'orientation'> {
  preview?: boolean;
}

/** Asks how the selected blends make their steps, or those that come. */
export async function openBlendOptionsDialog(app: App): Promise<void> {
  const { editor } = app;
  const targets = selectedBlendGroups(editor);
  const preview = editor && !editor.doc.readOnly && new PreviewTransaction(editor.doc, 'Blend Options');
  const before = targets.length ? blendOptionsOf(editor!.doc.get(targets[0])) : currentBlendOptions(app);
  const edited = ({ preview: _, steps, ...values }: Answer): BlendOptions => ({
    ...before,
    ...values,
    steps: Math.round(steps),
  });
  const fields: FormField<Answer>[] = [
    { key: 'spacing', label: 'Spacing', type: 'select', options: BLEND_SPACINGS, value: before.spacing },
    {
      key: 'steps',
      label: 'Steps',
      type: 'number',
      min: 1,
      max: MAX_BLEND_STEPS,
      value: before.steps,
      hidden: ({ spacing }) => spacing !== 'steps',
    },
    {
      key: 'distance',
      label: 'Distance',
      type: 'length',
      min: MIN_BLEND_DISTANCE,
      value: before.distance,
      hidden: ({ spacing }) => spacing !== 'distance',
    },
    {
      key: 'orientation',
      label: 'Orientation',
      type: 'radio',
      options: BLEND_ORIENTATIONS,
      value: before.orientation,
    },
  ];
  if (targets.length && preview)
    fields.push({ key: 'preview', label: 'Preview', type: 'checkbox', value: false });
  const answer = await app.dialogs.form<Answer>({
    title: 'Blend Options',
    fields,
    ...(!targets.length && { description: 'No blend is selected: these options apply to new blends.' }),
    ...(targets.length > 0 &&
      preview && {
        onChange(values) {
          if (values.preview) preview.show(() => changeBlends(editor, targets, edited(values)));
          else preview.clear();
        },
      }),
  });
  if (preview) preview.dispose();
  if (!answer) return;
  const options = edited(answer);
  app.prefs.set('blendOptions', options);
  if (targets.length) editor!.doc.transact('Blend Options', () => changeBlends(editor!, targets, options));
}
