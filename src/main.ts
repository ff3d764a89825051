/*
 * Starts the app once the platform is ready, or shows the closed door if the platform fails. The
 * theme is applied before either, from the preferences alone.
 */
import { loadAhead } from './base/load-once';
import { Preferences } from './core/document/preferences';
import { providePlatform } from './files/platform';
import { installFirst } from './install-first';
import type { App } from './shell/app/app';
import { startApp } from './shell/app/start-app';
import { applyTheme } from './shell/app/themes';

const installLater = async (app: App) => (await import('./install-later')).installLater(app);

const prefs = new Preferences();
applyTheme(prefs.get('theme'));
// The second handler only catches a failure of providePlatform; an error from startApp doesn't
// reach it.
void providePlatform().then(
  () => startApp({ prefs, install: installFirst, installLater }).then(() => loadAhead()),
  async error => (await import('./files/host/closed-door')).showClosedDoor(error),
);
