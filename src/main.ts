import { Preferences } from './core/document/preferences';
import { providePlatform } from './files/platform';
import { installFeatures } from './install';
import { loadAhead } from './shell/app/load-ahead';
import { startApp } from './shell/app/start-app';
import { applyTheme } from './shell/app/themes';

providePlatform();
const prefs = new Preferences();
applyTheme(prefs.get('theme'));
void startApp({ prefs, install: installFeatures }).then(app => loadAhead(app));
