/*
 * Builds the dialog body from two radio groups that start with the given options and report edits
 * through the same `changed` callback.
 */
import type { DeinterlaceOptions } from '../../engines/filters/video-filters';
import type { EffectDialog } from '../dialogs/custom-effect-dialog';
import { fxRadioGroup } from '../dialogs/fx-controls';

export const deinterlaceDialog: EffectDialog<DeinterlaceOptions> = {
  build({ start, changed }) {
    // The values must match the `enums` with which the effect is registered.
    const eliminate = fxRadioGroup({
      label: 'Eliminate',
      value: start.eliminate,
      options: [
        { value: 'odd', label: 'Odd lines' },
        { value: 'even', label: 'Even lines' },
      ],
      onChange: changed,
    });
    const create = fxRadioGroup({
      label: 'Create new lines by',
      value: start.create,
      options: [
        { value: 'duplication', label: 'Duplication' },
        { value: 'interpolation', label: 'Interpolation' },
      ],
      onChange: changed,
    });
    return {
      body: [eliminate.el, create.el],
      // Asks the groups on each call, so no separate state can get out of step.
      read: () => ({ eliminate: eliminate.get(), create: create.get() }),
    };
  },
};
