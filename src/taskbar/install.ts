import { loadOnce } from '../base/load-once';
import { declarePreferences } from '../core/document/preferences';
import type { Point } from '../core/geometry/types';
import type { App } from '../shell/app/app';
import type { TaskBar } from './task-bar';

declare module '../core/document/preferences' {
  interface PreferenceValues {
    /** Where the user has put the task bar, in pixels of the canvas area; null while it follows the selection. */
    taskbarPos: Point | null;
  }
}
declarePreferences({ taskbarPos: null });

const bar = loadOnce(() => import('./task-bar'));

/** Installs the bar beside the selection. It comes with the first document. */
export function installTaskbar(app: App): void {
  let made: TaskBar | undefined;
  const taskBar = async (): Promise<TaskBar> => {
    const { TaskBar } = await bar();
    made ??= new TaskBar(app);
    return made;
  };
  app.on('active-editor', editor => {
    // Without a connection it comes with the next one.
    if (editor && !made) taskBar().catch(() => {});
  });
  app.commands.register([
    {
      id: 'window.contextualTaskbar',
      label: 'Task Bar',
      checked: ({ prefs }) => prefs.get('contextualTaskbar'),
      run: ({ prefs }) => prefs.set('contextualTaskbar', !prefs.get('contextualTaskbar')),
    },
    {
      id: 'window.focusTaskbar',
      label: 'Focus Task Bar',
      shortcut: 'Alt+F10',
      enabled: ({ editor, prefs }) => editor && prefs.get('contextualTaskbar'),
      run: async () => (await taskBar()).focus(),
    },
  ]);
}
