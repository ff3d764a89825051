import { loadOnce } from '../../base/load-once';
import { declarePreferences } from '../../core/document/preferences';
import { pickTextFile } from '../../files/libraries/library-files';
import type { App } from '../../shell/app/app';
import { hasEditor } from '../../shell/commands/conditions';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { SAMPLE_SCRIPTS } from './sample-scripts';

interface RecentScript {
  /** The file name. */
  name: string;
  source: string;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The most recently opened scripts, newest first. */
    recentScripts: readonly RecentScript[];
  }
}
declarePreferences({ recentScripts: [] });

const MOST_RECENT = 5;
/** Longer scripts aren't remembered, since the storage for preferences is small. */
const LONGEST = 65_536;

const running = loadOnce(() => import('./run-script'));

/** Installs the Scripts menu, with the sample scripts and the user's own. */
export function installScripts(app: App): void {
  const run = async (name: string, source: string) => (await running()).runScriptAndNotify(app, name, source);
  app.commands.register([
    {
      id: 'file.otherScript',
      label: 'Other Script...',
      shortcut: 'Mod+F12',
      enabled: hasEditor,
      run: () => openScriptFile(app, run),
    },
    ...SAMPLE_SCRIPTS.map(({ id, name, source }) => ({
      id: `script.${id}`,
      label: name,
      enabled: hasEditor,
      run: () => run(name, source),
    })),
  ]);
  app.menuSources.set('scripts', () => {
    const recent = app.prefs.get('recentScripts').map(
      ({ name, source }): MenuSpec => ({
        label: name,
        enabled: !!app.editor,
        run: () => run(scriptName(name), source),
      }),
    );
    return [
      ...SAMPLE_SCRIPTS.map(({ id }) => `script.${id}`),
      ...(recent.length ? ['-', ...recent] : []),
      '-',
      'file.otherScript',
    ];
  });
}

async function openScriptFile(app: App, run: (name: string, source: string) => unknown): Promise<void> {
  const file = await pickTextFile('.js,.mjs,text/javascript,application/javascript');
  if (!file) return;
  const { name, text: source } = file;
  if (source.length < LONGEST) {
    const others = app.prefs.get('recentScripts').filter(script => script.name !== name);
    app.prefs.set('recentScripts', [{ name, source }, ...others].slice(0, MOST_RECENT));
  }
  await run(scriptName(name), source);
}

const scriptName = (file: string) => file.replace(/\.m?js$/i, '');
