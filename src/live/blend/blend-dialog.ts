/*
 * Shows one form for two purposes. With blends selected, it edits them through `previewForm` and
 * also remembers the answer for new blends; otherwise it only changes the stored defaults. Both
 * cases share the same fields and the same way of remembering.
 */
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { previewForm } from '../../shell/ui/preview-form';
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

/**
 * Easing and color options are not in the form, so they have to be carried over from elsewhere
 * when an answer is stored.
 */
type Answer = Pick<BlendOptions, 'spacing' | 'steps' | 'distance' | 'orientation'>;

/** Opens the options of the selected blends, or the defaults for new ones. */
export async function openBlendOptionsDialog(app: App): Promise<void> {
  const { editor } = app;
  const targets = selectedBlendGroups(editor);
  // With several blends selected, the first one supplies the values shown, even if the others
  // differ.
  const before = targets.length ? blendOptionsOf(editor!.doc.get(targets[0])) : currentBlendOptions(app);
  const fields: FormField<Answer>[] = [
    { key: 'spacing', label: 'Spacing', type: 'select', options: BLEND_SPACINGS, value: before.spacing },
    {
      key: 'steps',
      label: 'Steps',
      type: 'number',
      integer: true,
      min: 1,
      max: MAX_BLEND_STEPS,
      value: before.steps,
      // Depends on the spacing currently entered, so switching it swaps this field with the
      // distance.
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
  const form = { title: 'Blend Options', fields };
  // Spreading `before` first keeps the options that the form lacks. After editing a selected
  // blend, its easing and colors therefore also become defaults for new ones.
  const keepForNew = (answer: Answer) => app.prefs.set('blendOptions', { ...before, ...answer });
  if (targets.length) {
    await previewForm(app, editor!.doc, {
      ...form,
      previews: false,
      // Each blend keeps its own value for an option that `entered` does not contain.
      apply: (_, entered) => changeBlends(editor!, targets, entered),
      remember: keepForNew,
    });
    return;
  }
  const description = 'No blend is selected: these options apply to new blends.';
  const answer = await app.dialogs.form<Answer>({ ...form, description });
  // Without an answer the stored defaults stay unchanged.
  if (answer) keepForNew(answer);
}
