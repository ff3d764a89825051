import { isExpectedError } from '../../base/user-error';
import type { App } from '../app/app';
import type { Command } from './command';
import { type KeyPress, normalizeShortcut, shortcutDisplay, shortcutFromEvent } from './shortcuts';

type CommandChange = (earlier: Command) => Partial<Command>;

/** All commands of the program by id, and which keys run them. */
export class CommandRegistry {
  readonly app: App;
  /** In the order of first registration. */
  readonly commands = new Map<string, Command>();
  readonly byShortcut = new Map<string, string>();
  /** The user's own shortcuts by command id; an empty one means none. */
  overrides = new Map<string, string>();
  /** What is wrapped around commands, also around those that nobody has registered yet. */
  private readonly changes = new Map<string, CommandChange[]>();

  constructor(app: App) {
    this.app = app;
  }

  /**
   * Adds commands, whose ids have to be new unless one of the two `givesWay`: who comes first then makes no difference.
   * A key goes to the command that claims it last.
   */
  register(commands: Command | readonly Command[]): void {
    for (const command of [commands].flat() as Command[]) {
      const known = this.commands.get(command.id);
      if (known && command.givesWay) continue;
      if (known && !known.givesWay) throw new Error(`There is a command ${command.id} already`);
      this.put({
        ...command,
        defaultShortcut: command.shortcut,
        defaultAltShortcuts: command.altShortcuts,
      });
      for (const change of this.changes.get(command.id) ?? []) this.change(command.id, change);
    }
  }

  /**
   * Replaces some members of a command, of one that comes later as soon as it is there. `change` gets the earlier record,
   * so that it can call it.
   */
  wrap(id: string, change: CommandChange): void {
    this.changes.set(id, [...(this.changes.get(id) ?? []), change]);
    if (this.commands.has(id)) this.change(id, change);
  }

  /** Takes a command out again, for those that stand for something the user can delete. */
  unregister(id: string): void {
    if (this.commands.delete(id)) this.indexShortcuts();
  }

  /** Lays the user's shortcuts over those of the features; nothing brings all of the features' own back. */
  setOverrides(overrides?: Readonly<Record<string, string>> | null): void {
    this.overrides = new Map(Object.entries(overrides ?? {}));
    for (const command of this.commands.values()) {
      command.shortcut = command.defaultShortcut;
      command.altShortcuts = command.defaultAltShortcuts;
      this.applyOverride(command);
    }
    this.indexShortcuts();
  }

  get(id: string): Command | undefined {
    return this.commands.get(id);
  }

  isEnabled(id: string, argument?: unknown): boolean {
    const command = this.commands.get(id);
    if (!command) return false;
    try {
      return !command.enabled || !!command.enabled(this.app, argument);
    } catch {
      return false;
    }
  }

  isChecked(id: string, argument?: unknown): boolean {
    return !!this.commands.get(id)?.checked?.(this.app, argument);
  }

  label(id: string): string {
    const label = this.commands.get(id)?.label;
    return typeof label === 'function' ? label(this.app) : (label ?? id);
  }

  /** Runs a command as `attempt` does. */
  run(id: string, argument?: unknown): Promise<unknown> {
    return this.attempt(() => this.perform(id, argument));
  }

  /** Runs an enabled command and lets its errors through; one that is disabled or unknown does nothing. */
  async perform(id: string, argument?: unknown): Promise<unknown> {
    const command = this.commands.get(id);
    if (command && this.isEnabled(id, argument)) return command.run(this.app, argument);
    if (!command) console.warn(`Unknown command ${id}`);
    return undefined;
  }

  /** Does what the user asked for and answers its result. What goes wrong is shown to the user and ends here. */
  async attempt(action: () => unknown): Promise<unknown> {
    try {
      return await action();
    } catch (error) {
      if (!isExpectedError(error)) console.error(error);
      const message = (error as { message?: unknown } | null | undefined)?.message;
      this.app.notify(message ? String(message) : 'Something went wrong.', { error: true });
      return undefined;
    }
  }

  /** The command that the pressed keys run. */
  match(event: KeyPress): string | null {
    return this.byShortcut.get(shortcutFromEvent(event)) ?? null;
  }

  /** The command's first shortcut as it is shown, or the empty text. One that runs another command isn't its own. */
  shortcutLabel(id: string): string {
    const own = (shortcut: string) => this.byShortcut.get(normalizeShortcut(shortcut)) === id;
    return shortcutDisplay(listed(this.commands.get(id)?.shortcut).find(own));
  }

  private change(id: string, change: CommandChange): void {
    const earlier = this.commands.get(id)!;
    this.put({ ...earlier, ...change(earlier) });
  }

  /** Has a command, and its keys, take the place of what was there under its id. */
  private put(command: Command): void {
    if (this.commands.has(command.id)) this.releaseKeys(command.id);
    this.commands.set(command.id, command);
    this.applyOverride(command);
    this.claimKeys(command);
  }

  private applyOverride(command: Command): void {
    const override = this.overrides.get(command.id);
    if (override === undefined) return;
    command.shortcut = override || undefined;
    command.altShortcuts = undefined;
  }

  private indexShortcuts(): void {
    this.byShortcut.clear();
    for (const command of this.commands.values()) this.claimKeys(command);
  }

  private claimKeys(command: Command): void {
    for (const shortcut of [...listed(command.shortcut), ...(command.altShortcuts ?? [])])
      this.byShortcut.set(normalizeShortcut(shortcut), command.id);
  }

  private releaseKeys(id: string): void {
    for (const [keys, owner] of this.byShortcut) if (owner === id) this.byShortcut.delete(keys);
  }
}

function listed(shortcut: string | string[] | undefined): string[] {
  return typeof shortcut === 'string' ? (shortcut ? [shortcut] : []) : (shortcut ?? []);
}
