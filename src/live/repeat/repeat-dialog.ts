import type { App } from '../../shell/app/app';
import { openOptionsDialog } from '../options-dialog';
import { selectedLiveGroups } from '../selected-live-groups';
import { repeatControls } from './repeat-controls';
import { applyRepeatOptions, repeatOptionsOf } from './repeat-operations';
import {
  isRepeat,
  REPEAT_DEFAULTS,
  type RepeatMode,
  type RepeatOptions,
  repeatPrefs,
} from './repeat-options';

/** Asks how the selected repeats run, or those that come; answers whether the person pressed OK. */
export async function repeatOptionsDialog(app: App): Promise<boolean> {
  const { editor } = app;
  const targets = selectedLiveGroups(editor, isRepeat).map(({ id }) => id);
  const prefs = repeatPrefs(app);
  /** The first repeat as it is now, a preview included. */
  const firstOptions = (): RepeatOptions => {
    const first = targets.length ? editor!.doc.get(targets[0]) : null;
    return isRepeat(first) ? repeatOptionsOf(editor!.doc, first) : {};
  };
  let working: RepeatOptions = {
    mode: 'radial',
    ...(targets.length ? firstOptions() : { ...prefs.radial, angle: 0 }),
  };
  const remembered: Record<RepeatMode, RepeatOptions> = {
    radial: { ...prefs.radial, angle: 0 },
    grid: prefs.grid,
    mirror: { axisAngle: 90 },
  };
  const remember = () => {
    remembered[working.mode!] = { ...remembered[working.mode!], ...working };
  };
  remember();

  const show = () =>
    controls.set({ ...remembered[working.mode!], radius: 0, angle: 0, axisAngle: 90, ...working });
  const applyToAll = () => {
    for (const id of targets) applyRepeatOptions(editor!.doc, id, working);
  };
  const controls = repeatControls({
    unit: editor?.doc.root.units,
    showGeometry: targets.length > 0,
    onChange(change) {
      const { mode } = change;
      if (mode) {
        remember();
        // Where the sources stand is what the repeat of the other kind will tell.
        const { radius: _, angle: __, ...kept } = remembered[mode];
        working = { ...kept, mode };
      } else working = { ...working, ...change };
      dialog.changed();
      if (mode && firstOptions().mode === mode) working = { ...firstOptions(), ...working };
      show();
    },
  });
  show();
  const dialog = openOptionsDialog(app, {
    title: 'Repeat Options',
    step: 'Repeat Options',
    controls: controls.el,
    ...(targets.length
      ? { preview: applyToAll }
      : { note: 'No repeat is selected: these options apply to new repeats.' }),
  });
  if (!(await dialog.confirmed)) return false;
  const mode = working.mode!;
  const keys = Object.keys(REPEAT_DEFAULTS[mode]) as (keyof RepeatOptions)[];
  const kept = Object.fromEntries(
    keys.flatMap(key => (working[key] === undefined ? [] : [[key, working[key]]])),
  );
  app.prefs.set('repeatOptions', { ...app.prefs.get('repeatOptions'), [mode]: kept });
  if (targets.length) editor!.doc.transact('Repeat Options', applyToAll);
  return true;
}
