import { loadOnce } from '../base/load-once';
import type { Effect } from '../core/document/node';
import { describeEffect, EFFECT_TYPES, type EffectDialogOptions } from '../core/live/effect-types';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { hasSelectedObjects } from '../shell/commands/conditions';

declare module '../core/live/effect-types' {
  interface EffectType {
    /**
     * Opens a custom dialog. Set by the feature that owns it. Returns whether an effect was applied or
     * changed.
     */
    openDialog?(app: App, options: EffectDialogOptions): boolean | Promise<boolean>;
  }
}

declare module '../shell/app/app' {
  interface AppExtras {
    /** The last values used in each type's dialog. */
    lastEffects?: Map<string, Effect>;
    /** The last applied effect, for the commands that repeat it. */
    lastEffect?: Effect;
  }
}

const dialogs = loadOnce(() => import('./dialogs/effect-dialog'));
const applying = loadOnce(() => import('./apply-effect'));

/** Opens the dialog of an effect, or applies the effect if it has no options. */
export async function openEffectDialog(
  app: App,
  type: string,
  options: EffectDialogOptions = {},
): Promise<boolean> {
  const known = EFFECT_TYPES.get(type);
  // The effect may come from a later version of the program.
  if (!known) return false;
  return known.openDialog?.(app, options) ?? (await dialogs()).openFormOfEffect(app, type, options);
}

/** Registers a command for each type of effect. Features can replace these commands. */
export function installEffectCommands(app: App): void {
  for (const [type, { label, command }] of EFFECT_TYPES) {
    app.commands.register({
      id: command,
      label: `${label}...`,
      givesWay: true,
      enabled: hasSelectedObjects,
      run: () => openEffectDialog(app, type),
    });
  }
  app.commands.register(REPEATING);
}

const canRepeat = (app: App) => app.lastEffect && hasSelectedObjects(app);

const REPEATING: readonly Command[] = [
  {
    id: 'effect.applyLast',
    label: ({ lastEffect }) => `Apply ${lastEffect ? describeEffect(lastEffect) : 'Last Effect'}`,
    shortcut: 'Shift+Mod+E',
    enabled: canRepeat,
    run: async app => (await applying()).applyLastEffect(app, app.lastEffect),
  },
  {
    id: 'effect.last',
    label: ({ lastEffect }) => `${lastEffect ? describeEffect(lastEffect) : 'Last Effect'}...`,
    shortcut: 'Alt+Shift+Mod+E',
    enabled: canRepeat,
    run: app => app.lastEffect && openEffectDialog(app, app.lastEffect.type, { params: app.lastEffect }),
  },
];
