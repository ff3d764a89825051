import { UserError } from '../base/user-error';
import type { Preferences, PreferenceValues } from '../core/document/preferences';
import { canSaveToCirrane, deliverFiles } from '../files/deliver-files';
import { isRecord } from '../files/format/check-values';
import { pickWithInput } from '../files/pick-files';
import type { App } from '../shell/app/app';
import { applyTheme } from '../shell/app/themes';
import { activeShortcutOverrides, applyShortcutOverrides } from '../shell/commands/shortcut-sets';
import { applyPreferencesToPage } from './apply-preferences';

declare module '../shell/app/app' {
  interface AppEvents {
    /** Emitted after settings were imported from a file. */
    'settings-imported': Readonly<Partial<PreferenceValues>>;
  }
}

const FORMAT = 'tessary-settings';

/** The file format of exported settings. */
interface SettingsFile {
  format: typeof FORMAT;
  version: 1;
  /** In UTC, as ISO 8601. */
  exported: string;
  prefs: Record<string, unknown>;
}

/** Window state and recent input, which aren't exported. */
const TRANSIENT = /^(?:recentFiles|dockTab|dockOpen|openPanels|prefsSection|last[A-Z].*)$/;
const KEY = /^[a-z][\w.:-]*$/i;

export function settingsFile(prefs: Preferences): SettingsFile {
  const entries = Object.entries(prefs.all()).filter(
    ([key, value]) => value !== undefined && !TRANSIENT.test(key),
  );
  return {
    format: FORMAT,
    version: 1,
    exported: new Date().toISOString(),
    prefs: Object.fromEntries(entries),
  };
}

/** Returns the valid settings of a file. A value of the wrong type would cause an error at every start. */
export function parseSettingsFile(file: unknown, prefs: Preferences): Partial<PreferenceValues> {
  if (!isRecord(file) || file.format !== FORMAT || !isRecord(file.prefs))
    throw new UserError('This file is not a Tessary settings file.');
  const sound = Object.entries(file.prefs)
    .filter(([key, value]) => KEY.test(key) && !TRANSIENT.test(key) && prefs.accepts(key, value))
    // Remove null entries, because lists of settings never contain any.
    .map(([key, value]) => [key, Array.isArray(value) ? value.filter(entry => entry !== null) : value]);
  return Object.fromEntries(sound) as Partial<PreferenceValues>;
}

export async function exportSettings(app: App): Promise<void> {
  const text = JSON.stringify(settingsFile(app.prefs), null, 2);
  const blob = new Blob([text], { type: 'application/json' });
  const dest = canSaveToCirrane(app) ? 'cirrane' : 'device';
  const message = await deliverFiles(app, [{ name: 'Tessary Settings.json', blob }], { dest });
  if (message) app.notify(message);
}

export async function importSettings(app: App): Promise<void> {
  const [file] = await pickWithInput('.json,application/json', { multiple: false });
  if (!file) return;
  const values = parseSettingsFile(await readJson(file), app.prefs);
  const count = Object.keys(values).length;
  const sure = await app.dialogs.confirm({
    title: 'Import Settings',
    message: `Replace your current settings with the ${count} settings in "${file.name}"? This includes preferences, shortcuts, workspaces and actions.`,
    okLabel: 'Import',
  });
  if (sure !== true) return;
  applyImportedSettings(app, values);
  app.notify('Settings imported.');
}

async function readJson(file: File): Promise<unknown> {
  try {
    return JSON.parse(await file.text());
  } catch {
    throw new UserError('This settings file could not be read.');
  }
}

/** Applies imported settings. All others keep their values. */
function applyImportedSettings(app: App, values: Partial<PreferenceValues>): void {
  const { prefs } = app;
  for (const [key, value] of Object.entries(values)) prefs.set(key as keyof PreferenceValues, value as never);
  applyTheme(prefs.get('theme'));
  applyPreferencesToPage(app);
  applyShortcutOverrides(app, activeShortcutOverrides(prefs));
  app.emit('settings-imported', values);
  app.refreshChrome();
}
