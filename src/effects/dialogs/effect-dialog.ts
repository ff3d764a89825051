/*
 * Asks for the parameters of an effect in a form and hands the resulting effect to chooseEffect,
 * sending each change to the preview on the way.
 */
import { EFFECT_TYPES, type EffectDialogOptions, normalizeEffect } from '../../core/live/effect-types';
import type { App } from '../../shell/app/app';
import type { FormValues } from '../../shell/ui/dialog-types';
import { applyEffect, chooseEffect } from '../apply-effect';
import { effectDialogFields, effectFromDialog } from './effect-fields';

/** Opens a standard form for the parameters of an effect, with a preview. */
export async function openFormOfEffect(
  app: App,
  type: string,
  options: EffectDialogOptions = {},
): Promise<boolean> {
  // The type has to be registered, as a missing entry would throw here.
  const { label, noDialog } = EFFECT_TYPES.get(type)!;
  if (noDialog && !options.edit) return applyEffect(app, type, options.params);
  return chooseEffect(app, type, options, async ({ edited, show, remember }) => {
    // Given parameters win over the edited effect, and that wins over the one last used. The type
    // is spread last so that none of them can replace it.
    const start = normalizeEffect({ ...(options.params ?? edited ?? app.lastEffects?.get(type)), type })!;
    const chosen = (values: FormValues) => effectFromDialog(type, values);
    const values = await app.dialogs.form({
      title: label,
      fields: [
        ...effectDialogFields(start),
        { key: 'preview', label: 'Preview', type: 'checkbox', value: true },
      ],
      previewToggle: true,
      remember: entered => remember(chosen(entered)!),
      // Unticking the preview shows null instead of an effect.
      onChange: current => show(current.preview ? chosen(current) : null),
    });
    return values && chosen(values);
  });
}
