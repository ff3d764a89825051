/*
 * Shows the Magic Wand options as a form and stores them after confirmation. Fields are generated
 * from `WAND_TOLERANCES`, two per attribute, and the same table is walked again to read the
 * answers. The keys `member` and `memberTolerance` link both passes, so they must be changed
 * together.
 */
import { clamp } from '../../base/numbers';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { magicWandOptions, setMagicWandOption, toleranceUnit, WAND_TOLERANCES } from './wand-options';

/** The maximum stroke weight tolerance in the dialog. The panel's slider has a lower limit. */
const HEAVIEST = 1000;

/** Opens the Magic Wand options as a dialog, for windows without the panel. */
export async function magicWandOptionsDialog(app: App): Promise<void> {
  const options = magicWandOptions(app.prefs);
  const fields = WAND_TOLERANCES.flatMap(({ member, label }): FormField[] => {
    const unit = toleranceUnit(member, app.editor?.doc.root.units);
    return [
      { key: member, label, type: 'checkbox', value: options[member].on },
      {
        key: `${member}Tolerance`,
        label: unit ? `Tolerance (${unit})` : 'Tolerance',
        type: 'number',
        value: options[member].tol,
        // Depends on the form's current values, so clearing a checkbox disables its tolerance.
        disabled: values => !values[member],
      },
    ];
  });
  const values = await app.dialogs.form({
    title: 'Magic Wand',
    fields: [
      ...fields,
      {
        key: 'blendMode',
        label: 'Blending Mode',
        type: 'checkbox',
        value: options.blendMode.on,
        help: 'Matches the same mode (Multiply, Screen, ...).',
      },
    ],
  });
  if (!values) return;
  for (const { member, max } of WAND_TOLERANCES) {
    // An entry of 250 stays 250 for the stroke weight but becomes 100 for the opacity, and -5
    // becomes 0.
    const tolerance = clamp(
      Number(values[`${member}Tolerance`]),
      0,
      member === 'strokeWeight' ? HEAVIEST : max,
    );
    // The tolerance is stored even for an attribute that is off, so it is still there when turned
    // on again.
    setMagicWandOption(app, member, { on: !!values[member], tol: tolerance });
  }
  setMagicWandOption(app, 'blendMode', { on: !!values.blendMode });
}
