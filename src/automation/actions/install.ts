import { wrap } from '../../base/plug';
import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons } from '../../shell/ui/icons';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { registerActionShortcuts } from './action-shortcuts';
import { ActionsEngine } from './actions-engine';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The ids of the expanded sets and actions. */
    actionsExpanded: string[];
    /** Whether the panel shows a button for each action. */
    actionsButtonMode: boolean;
  }
}
declarePreferences({ actionsExpanded: [], actionsButtonMode: false });

/**
 * Installs actions, their panel and their shortcuts. Must run last: the recorder must wrap commands outside
 * all other features to see only what the user does.
 */
export function installActions(app: App): void {
  const engine = new ActionsEngine(
    app,
    oncePerFrame(() => app.dock?.update()),
  );
  app.actions = engine;
  addIcons({
    'panel-actions': [
      ['rect', { x: '3.5', y: '3.5', width: '17', height: '17', rx: '2.5' }],
      ['path', { d: 'M10 8.5v7l5.5-3.5z' }],
    ],
    play: [['path', { d: 'M7 4.5v15l12-7.5z' }]],
    stop: [['rect', { x: '6', y: '6', width: '12', height: '12', rx: '1.5' }]],
    record: [['circle', { cx: '12', cy: '12', r: '6', fill: 'currentColor', stroke: 'none' }]],
    'modal-dialog': [
      ['rect', { x: '3', y: '5', width: '18', height: '14', rx: '2' }],
      ['path', { d: 'M3 9h18M7 13h6' }],
    ],
    'folder-plus-2': [
      ['path', { d: 'M3.5 18.5v-13h6l2 2.5h9v10.5z' }],
      ['path', { d: 'M12 10.5v5M9.5 13h5' }],
    ],
    'file-plus-2': [
      ['path', { d: 'M6 3.5h8l4 4v13H6z' }],
      ['path', { d: 'M12 10.5v6M9 13.5h6' }],
    ],
  });
  app.registerPanel(
    lazyPanel(
      { id: 'actions', title: 'Actions', icon: 'panel-actions' },
      async () => (await import('./actions-panel')).ActionsPanel,
    ),
  );
  app.commands.register({
    id: 'actions.play',
    label: 'Play Action',
    enabled: ({ editor }, argument) => !!editor && !!playedId(argument),
    run: (_, argument) => engine.play(playedId(argument)!),
  });
  // The user's own shortcuts take priority. Tools get theirs right after the commands.
  const register = () => registerActionShortcuts(app, engine);
  app.own(
    wrap(app.commands, 'setOverrides', setOverrides => overrides => {
      setOverrides(overrides);
      queueMicrotask(register);
    }),
  );
  app.whenComplete(register);
  app.on('settings-imported', settings => {
    if (!('actionSets' in settings)) return;
    engine.reload();
    register();
  });
}

const playedId = (argument: unknown) => (argument as { action?: string } | undefined)?.action;
