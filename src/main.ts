import { loadAhead } from './base/load-once';
import { Preferences } from './core/document/preferences';
import { providePlatform } from './files/platform';
import { installFeatures } from './install';
import { startApp } from './shell/app/start-app';
import { applyTheme } from './shell/app/themes';

providePlatform();
const prefs = new Preferences();
applyTheme(prefs.get('theme'));
void startApp({ prefs, install: installFeatures }).then(() => loadAhead());
