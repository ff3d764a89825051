import { loadOnce } from '../base/load-once';
import { declarePreferences } from '../core/document/preferences';
import type { Point } from '../core/geometry/types';
import type { App } from '../shell/app/app';
import type { TaskBar } from './task-bar';

declare module '../core/document/preferences' {
  interface PreferenceValues {
    /**
     * The position that the user has given the task bar, in pixels of the canvas area. Null if it follows the
     * selection.
     */
    taskbarPos: Point | null;
  }
}
declarePreferences({ taskbarPos: null });

const bar = loadOnce(() => import('./task-bar'));

/** Installs the task bar, which is loaded with the first document. */
export function installTaskbar(app: App): void {
  let made: TaskBar | undefined;
  const taskBar = async (): Promise<TaskBar> => {
    const { TaskBar } = await bar();
    made ??= new TaskBar(app);
    return made;
  };
  app.on('active-editor', editor => {
    // If loading fails, it is tried again with the next document.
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
