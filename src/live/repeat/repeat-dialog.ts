/*
 * Runs the options dialog for repeats, both to change selected ones and to set what new ones start
 * with. The options on display are held in `working`: a change in the controls replaces it, is
 * reported to the dialog and is then written back to the controls. With repeats selected, previews
 * and the final answer reach the document through `applyToAll`; otherwise the answer goes to the
 * preferences. `ANSWERED` gives the label and the accepted values of the fields.
 */
import { isFiniteNumber } from '../../base/numbers';
import type { App } from '../../shell/app/app';
import { answerFields, oneOf } from '../../shell/ui/recorded-answer';
import { openOptionsDialog } from '../options-dialog';
import { selectedLiveGroups } from '../selected-live-groups';
import { repeatControls } from './repeat-controls';
import { applyRepeatOptions, repeatOptionsOf } from './repeat-operations';
import {
  isRepeat,
  MAX_GRID_CELLS,
  MAX_REPEAT_COUNT,
  REPEAT_DEFAULTS,
  type RepeatMode,
  type RepeatOptions,
  repeatPrefs,
} from './repeat-options';

/**
 * Opens the options of the selected repeats, or the defaults for new ones. Returns false if the user cancels.
 */
export async function repeatOptionsDialog(app: App): Promise<boolean> {
  const { editor } = app;
  const targets = selectedLiveGroups(editor, isRepeat).map(({ id }) => id);
  const prefs = repeatPrefs(app);
  /** Returns the current options of the first repeat, including previewed changes. */
  const firstOptions = (): RepeatOptions => {
    // Looks the repeat up again on each call, because a preview may have replaced its record in
    // the meantime.
    const repeat = targets.length ? editor!.doc.get(targets[0]) : null;
    return isRepeat(repeat) ? repeatOptionsOf(editor!.doc, repeat) : {};
  };
  /** The options of each type, to restore them when the user returns to it. */
  const remembered: Record<RepeatMode, RepeatOptions> = {
    radial: { ...prefs.radial, angle: 0 },
    grid: prefs.grid,
    mirror: { axisAngle: 90 },
  };
  let working: RepeatOptions = { mode: 'radial', ...(targets.length ? firstOptions() : remembered.radial) };
  // `working` is spread last, so the values before it only fill in fields it lacks, such as the
  // radius just after a switch to radial.
  const show = () => controls.set({ radius: 0, angle: 0, axisAngle: 90, ...working });
  // A repeat that changes its type gets the full options, because its record is built anew and
  // missing fields would fall back to defaults. The others get only the entered fields and so keep
  // their differences: if two radial repeats have 6 and 8 instances, entering a span of 180 leaves
  // both counts alone.
  const applyToAll = (options: RepeatOptions, entered: RepeatOptions) => {
    for (const id of targets) {
      const repeat = editor!.doc.get(id);
      const isOther = !!entered.mode && isRepeat(repeat) && repeat.live.mode !== entered.mode;
      applyRepeatOptions(editor!.doc, id, isOther ? options : entered);
    }
  };
  const keepForNew = (options: RepeatOptions) => {
    const mode = options.mode ?? 'radial';
    // Drops fields that have no default in this type, such as `mode` values meant for the dialog
    // only. The entries of the other types survive, because the new one is merged into the stored
    // object.
    const kept = Object.entries(options).filter(([key]) => key in REPEAT_DEFAULTS[mode]);
    app.prefs.set('repeatOptions', { ...app.prefs.get('repeatOptions'), [mode]: Object.fromEntries(kept) });
  };
  const controls = repeatControls({
    unit: editor?.doc.root.units,
    showGeometry: targets.length > 0,
    // Uses `dialog`, which is assigned further down, so the controls must not call this before
    // then.
    onChange(change) {
      const { mode } = change;
      if (mode) {
        // Has to come before `working` is replaced, or the values of the type being left would be
        // lost.
        remembered[working.mode!] = working;
        // Omit the radius and angle: the repeat of the new type derives them from its sources.
        const { radius: _, angle: __, ...kept } = remembered[mode];
        working = { ...kept, mode };
      } else working = { ...working, ...change };
      // Must precede the next step, which takes the derived radius and angle from the repeat: its
      // mode equals the new one only after the change was applied to it. Values already in
      // `working` win over those read back.
      dialog.changed(change);
      if (mode && firstOptions().mode === mode) working = { ...firstOptions(), ...working };
      show();
    },
  });
  show();
  const dialog = openOptionsDialog(app, {
    title: 'Repeat Options',
    step: 'Repeat Options',
    controls: controls.el,
    answer: () => working,
    fields: answerFields<RepeatOptions>({ ...prefs.grid, ...prefs.radial, ...working }, ANSWERED),
    remember: keepForNew,
    ...(targets.length
      ? { preview: entered => applyToAll(working, entered) }
      : { note: 'No repeat is selected: these options apply to new repeats.' }),
  });
  const answer = await dialog.answered;
  if (!answer) return false;
  if (targets.length)
    editor!.doc.transact('Repeat Options', () => applyToAll(answer, dialog.enteredOf(answer)));
  else keepForNew(answer);
  return true;
}

/** A number that may be undefined, because each repeat type has only some of the fields. */
const number = (min = -Infinity, max = Infinity) => ({
  // With limits 1 and 360, for example, 360 and undefined pass, while 0 and 361 don't.
  accepts: (value: unknown) => value === undefined || (isFiniteNumber(value) && value >= min && value <= max),
});
const flip = (label: string) => ({ label: `Flip alternate ${label}`, type: 'checkbox' as const });

/**
 * The limits for count, span, columns and rows equal those the geometry code clamps to. Fractions
 * pass here, but counts are rounded when applied: 2.5 instances become 3.
 */
const ANSWERED: Parameters<typeof answerFields<Required<RepeatOptions>>>[1] = {
  mode: { label: 'Type', ...oneOf('radial', 'grid', 'mirror') },
  count: { label: 'Instances', ...number(1, MAX_REPEAT_COUNT) },
  span: { label: 'Angle span', ...number(1, 360) },
  reverse: { label: 'Reverse overlap', type: 'checkbox' },
  radius: { label: 'Radius', ...number(0) },
  angle: { label: 'Start angle', ...number() },
  cols: { label: 'Columns', ...number(1, MAX_GRID_CELLS) },
  rows: { label: 'Rows', ...number(1, MAX_GRID_CELLS) },
  hSpacing: { label: 'Horizontal spacing', ...number() },
  vSpacing: { label: 'Vertical spacing', ...number() },
  gridType: { label: 'Grid type', ...oneOf('grid', 'brickRow', 'brickCol') },
  flipRowH: flip('rows horizontally'),
  flipRowV: flip('rows vertically'),
  flipColH: flip('columns horizontally'),
  flipColV: flip('columns vertically'),
  axisAngle: { label: 'Axis angle', ...number() },
};
