import { isExpectedError } from '../../base/user-error';
import type { App } from '../app/app';
import type { Command } from './command';
import { type KeyPress, normalizeShortcut, shortcutDisplay, shortcutFromEvent } from './shortcuts';

type CommandChange = (earlier: Command) => Partial<Command>;

/** All commands by id, and their shortcuts. */
export class CommandRegistry {
  readonly app: App;
  /** In the order of their first registration. */
  readonly commands = new Map<string, Command>();
  readonly byShortcut = new Map<string, string>();
  /** The user's shortcuts by command id. An empty string means none. */
  overrides = new Map<string, string>();
  /** Changes by `wrap`, including those for commands that aren't registered yet. */
  private readonly changes = new Map<string, CommandChange[]>();

  constructor(app: App) {
    this.app = app;
  }

  /**
   * Registers commands. Throws if an id is taken, unless one of the two commands has `givesWay`. If two
   * commands have the same shortcut, the last one wins.
   */
  register(commands: Command | readonly Command[]): void {
    for (const command of [commands].flat()) {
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
   * Overrides members of a command, or of one registered later. `change` receives the previous command, so
   * that it can call it.
   */
  wrap(id: string, change: CommandChange): void {
    this.changes.set(id, [...(this.changes.get(id) ?? []), change]);
    if (this.commands.has(id)) this.change(id, change);
  }

  /** Removes a command, for example one for an item that the user has deleted. */
  unregister(id: string): void {
    if (this.commands.delete(id)) this.indexShortcuts();
  }

  /** Applies the user's shortcuts. Without an argument, restores all defaults. */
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

  isChecked(id: string): boolean {
    return !!this.commands.get(id)?.checked?.(this.app);
  }

  label(id: string): string {
    const label = this.commands.get(id)?.label;
    return typeof label === 'function' ? label(this.app) : (label ?? id);
  }

  /** Runs a command and shows its errors to the user. */
  run(id: string, argument?: unknown): Promise<unknown> {
    return this.attempt(() => this.perform(id, argument));
  }

  /** Runs a command and throws its errors. Does nothing if it is disabled or unknown. */
  async perform(id: string, argument?: unknown): Promise<unknown> {
    const command = this.commands.get(id);
    if (command && this.isEnabled(id, argument)) return command.run(this.app, argument);
    if (!command) console.warn(`Unknown command ${id}`);
    return undefined;
  }

  /** Runs an action and returns its result. Shows errors to the user instead of throwing them. */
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

  /** Returns the id of the command with this shortcut. */
  match(event: KeyPress): string | null {
    return this.byShortcut.get(shortcutFromEvent(event)) ?? null;
  }

  /**
   * Returns the first shortcut of a command as shown in menus, or an empty string. Skips shortcuts taken by
   * other commands.
   */
  shortcutLabel(id: string): string {
    const own = (shortcut: string) => this.byShortcut.get(normalizeShortcut(shortcut)) === id;
    return shortcutDisplay(listed(this.commands.get(id)?.shortcut).find(own));
  }

  private change(id: string, change: CommandChange): void {
    const earlier = this.commands.get(id)!;
    this.put({ ...earlier, ...change(earlier) });
  }

  /** Replaces the command with this id and its shortcuts. */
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
