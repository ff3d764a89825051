import type { App } from '../../shell/app/app';
import { normalizeShortcut } from '../../shell/commands/shortcuts';
import type { ActionsEngine } from './actions-engine';

const PREFIX = 'actions.run.';

export const actionCommandId = (id: string): string => `${PREFIX}${id}`;

/** Registers a command for each action with an unused shortcut. Replaces earlier registrations. */
export function registerActionShortcuts(app: App, engine: ActionsEngine): void {
  const { commands } = app;
  for (const id of [...commands.commands.keys()]) if (id.startsWith(PREFIX)) commands.unregister(id);
  for (const { id, name, shortcut } of engine.sets.flatMap(set => set.actions)) {
    if (!shortcut || shortcutConflict(app, shortcut, actionCommandId(id))) continue;
    commands.register({
      id: actionCommandId(id),
      label: name,
      shortcut,
      enabled: ({ editor }) => !!editor,
      run: () => engine.play(id),
    });
  }
}

/** Returns the label of the command or tool that already uses a shortcut, or null if it is free. */
export function shortcutConflict(app: App, shortcut: string, ownId: string): string | null {
  if (!shortcut) return null;
  const keys = normalizeShortcut(shortcut);
  const command = app.commands.byShortcut.get(keys);
  if (command && command !== ownId) return app.commands.label(command);
  const tool = app.toolKeys.get(keys);
  return tool ? app.toolClasses.get(tool)?.label || tool : null;
}
