import { loadAhead } from './base/load-once';
import { Preferences } from './core/document/preferences';
import { providePlatform } from './files/platform';
import { installFeatures } from './install';
import { startApp } from './shell/app/start-app';
import { applyTheme } from './shell/app/themes';

const prefs = new Preferences();
applyTheme(prefs.get('theme'));
void providePlatform().then(
  () => startApp({ prefs, install: installFeatures }).then(() => loadAhead()),
  async error => (await import('./files/host/closed-door')).showClosedDoor(error),
);
