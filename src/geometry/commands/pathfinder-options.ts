/*
 * Shows the stored Pathfinder settings in a form and writes the answer back to the preferences,
 * where later reads merge it over the defaults.
 */
import type { App } from '../../shell/app/app';
import { PATHFINDER_DEFAULTS, type PathfinderOptions, pathfinderOptions } from './pathfinder-kinds';

/** Opens the options of the Pathfinder commands. */
export async function pathfinderOptionsDialog(app: App): Promise<void> {
  // Already merged with the defaults, so each field has a value even if only some options were
  // stored.
  const options = pathfinderOptions(app.prefs);
  const answer = await app.dialogs.form<PathfinderOptions>({
    title: 'Pathfinder Options',
    fields: [
      {
        key: 'precision',
        label: 'Precision',
        type: 'length',
        value: options.precision,
        min: 0.001,
        max: 100,
        step: 0.001,
        digits: 5,
      },
      {
        key: 'removeRedundant',
        label: 'Remove Redundant Points',
        type: 'checkbox',
        value: options.removeRedundant,
      },
      {
        key: 'removeUnpainted',
        label: 'Divide and Outline Will Remove Unpainted Artwork',
        type: 'checkbox',
        value: options.removeUnpainted,
      },
    ],
    extraButtons: [{ label: 'Defaults', action: 'defaults', left: true }],
  });
  // Without an answer the stored options stay untouched.
  if (!answer) return;
  // The button's action arrives among the field values and is split off so that it is not stored
  // as an option.
  const { __action, ...chosen } = answer;
  // The extra button discards whatever was typed into the fields. The defaults are spread into a
  // new object because the shared one is frozen.
  app.prefs.set('pathfinderOptions', __action ? { ...PATHFINDER_DEFAULTS } : chosen);
}
