import { loadOnce } from '../base/load-once';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { applyPreferencesToEditor, applyPreferencesToPage } from './apply-preferences';
import { PREFERENCE_SECTION_NAMES } from './section-names';

const NOTICE_PAUSE = 30_000;

const dialog = loadOnce(() => import('./preferences-dialog'));
const settings = loadOnce(() => import('./settings-file'));
const open = async (app: App, section?: string) => (await dialog()).openPreferences(app, { section });

/** Opens the dialog at a section, by default the last one. */
const PREFERENCES: Command = {
  id: 'edit.preferences',
  label: 'Preferences...',
  shortcut: 'Mod+K',
  run: (app, argument) => open(app, (argument as { section?: string } | undefined)?.section),
};
const SECTIONS = Object.entries(PREFERENCE_SECTION_NAMES).map(
  ([id, label]): Command => ({
    id: `edit.preferences.${id}`,
    label: `${label}...`,
    run: app => open(app, id),
  }),
);

/** Registers the preference commands and applies the stored preferences to each window. */
export function installPreferences(app: App): void {
  app.commands.register([
    PREFERENCES,
    ...SECTIONS,
    {
      id: 'edit.exportSettings',
      label: 'Export Settings...',
      run: async () => (await settings()).exportSettings(app),
    },
    {
      id: 'edit.importSettings',
      label: 'Import Settings...',
      run: async () => (await settings()).importSettings(app),
    },
  ]);
  app.on('started', () => applyPreferencesToPage(app));
  app.on('active-editor', editor => editor && applyPreferencesToEditor(app, editor));
  tellUnwritten(app);
}

/**
 * Reports settings that couldn't be stored. Settings may change many times a minute, so repeated messages are
 * suppressed.
 */
function tellUnwritten(app: App): void {
  let told = Number.NEGATIVE_INFINITY;
  app.prefs.on('unwritten', () => {
    if (performance.now() - told < NOTICE_PAUSE) return;
    told = performance.now();
    const message =
      "Your settings could not be stored, since the browser's storage is full. They last until this window closes.";
    app.notify(message, { error: true, timeout: 8000 });
  });
}
