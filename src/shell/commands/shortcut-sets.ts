import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { ToolClass } from '../../editing/gestures/tool';
import type { App } from '../app/app';
import { indexToolShortcuts } from '../app/keyboard';
import { MENUBAR } from './menu-bar-table';
import type { MenuSpec } from './menu-types';
import { type KeyPress, keyFromEvent, modifiersOf, normalizeShortcut } from './shortcuts';

/** The user's shortcuts by id. An empty string means none. Missing ids keep their default. */
export interface ShortcutSet {
  commands: Record<string, string>;
  tools: Record<string, string>;
}

export type ShortcutKind = keyof ShortcutSet;

export interface ShortcutSets {
  /** The name of the active set. */
  active: string;
  sets: Record<string, ShortcutSet>;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    shortcutSets: ShortcutSets;
  }
}

/** The name of the default set, which is never stored. */
export const DEFAULT_SHORTCUT_SET = 'Default';
declarePreferences({ shortcutSets: { active: DEFAULT_SHORTCUT_SET, sets: {} } });

export function readShortcutSets(prefs: Preferences): ShortcutSets {
  const stored: Partial<ShortcutSets> = prefs.get('shortcutSets');
  const sets = isRecord(stored.sets) ? stored.sets : {};
  const active = stored.active ?? '';
  return { active: Object.hasOwn(sets, active) ? active : DEFAULT_SHORTCUT_SET, sets };
}

export function writeShortcutSets(prefs: Preferences, { active, sets }: ShortcutSets): void {
  prefs.set('shortcutSets', { active, sets });
}

/** Returns a copy of the active set. */
export function activeShortcutOverrides(prefs: Preferences): ShortcutSet {
  const { active, sets } = readShortcutSets(prefs);
  return copyShortcutSet(Object.hasOwn(sets, active) ? sets[active] : undefined);
}

export function copyShortcutSet(set?: Partial<ShortcutSet>): ShortcutSet {
  return { commands: { ...set?.commands }, tools: { ...set?.tools } };
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return !!value && typeof value === 'object' && !Array.isArray(value);
}

export function applyShortcutOverrides(app: App, set: ShortcutSet): void {
  app.commands.setOverrides(set.commands);
  const tools = [...app.toolClasses.values()];
  // Read all defaults before the first change, since tools can inherit shortcuts from each other.
  tools.forEach(toolDefaultShortcut);
  for (const tool of tools) {
    const changed: { shortcut: string } = tool;
    changed.shortcut = effectiveShortcut(app, 'tools', tool.id, set);
  }
  indexToolShortcuts(app);
  app.toolbar?.refreshTips();
}

const ownToolShortcuts = new WeakMap<ToolClass, string>();

/** Returns the default shortcut of a tool. The first call must come before any change. */
function toolDefaultShortcut(tool: ToolClass): string {
  const known = ownToolShortcuts.get(tool) ?? tool.shortcut ?? '';
  ownToolShortcuts.set(tool, known);
  return known;
}

/**
 * Returns the shortcut of a command or tool in a set. For commands with several shortcuts, returns the first.
 */
export function effectiveShortcut(app: App, kind: ShortcutKind, id: string, set: ShortcutSet): string {
  if (Object.hasOwn(set[kind], id)) return set[kind][id];
  if (kind === 'tools') {
    const tool = app.toolClasses.get(id);
    return tool ? toolDefaultShortcut(tool) : '';
  }
  return [app.commands.get(id)?.defaultShortcut].flat()[0] ?? '';
}

/** A command or tool in the shortcut editor. */
export interface ShortcutTarget {
  kind: ShortcutKind;
  id: string;
  label: string;
  group: string;
}

export type ShortcutOwner = Pick<ShortcutTarget, 'kind' | 'id'>;

/** Returns all other commands and tools with a shortcut, commands first. Includes alternative shortcuts. */
export function findShortcutConflicts(
  app: App,
  shortcut: string,
  set: ShortcutSet,
  target: ShortcutOwner,
): ShortcutOwner[] {
  if (!shortcut) return [];
  const wanted = normalizeShortcut(shortcut);
  const isWanted = (text: string | undefined) => !!text && normalizeShortcut(text) === wanted;
  const commands = [...app.commands.commands.values()].filter(command =>
    Object.hasOwn(set.commands, command.id)
      ? isWanted(set.commands[command.id])
      : [command.defaultShortcut, command.defaultAltShortcuts].flat().some(isWanted),
  );
  const tools = [...app.toolClasses.keys()].filter(id => isWanted(effectiveShortcut(app, 'tools', id, set)));
  return [
    ...commands.map(({ id }): ShortcutOwner => ({ kind: 'commands', id })),
    ...tools.map((id): ShortcutOwner => ({ kind: 'tools', id })),
  ].filter(({ kind, id }) => kind !== target.kind || id !== target.id);
}

const MODIFIER_KEYS = new Set(['Shift', 'Alt', 'Meta', 'Control', 'CapsLock', 'Fn']);

/** Returns a key press as a written shortcut, or null if only modifiers are pressed. */
export function keyEventShortcut(event: KeyPress, isMac: boolean): string | null {
  const { key } = event;
  if (!key || MODIFIER_KEYS.has(key)) return null;
  const pressed = keyFromEvent(event);
  const name = pressed === ' ' ? 'Space' : pressed.length === 1 ? pressed.toUpperCase() : key;
  const { mod, ctrl, alt, shift } = modifiersOf(event, isMac);
  const parts = [mod && 'Mod', ctrl && 'Ctrl', alt && 'Alt', shift && 'Shift', name];
  return parts.filter(Boolean).join('+');
}

/**
 * Returns the menu path of each command, in menu order. Uses the first one if a command is in several menus.
 */
function commandMenuPaths(): Map<string, string> {
  const paths = new Map<string, string>();
  const walk = (entries: readonly MenuSpec[], path: string): void => {
    for (const entry of entries) {
      const id = typeof entry === 'string' ? entry : 'id' in entry ? entry.id : null;
      if (id && id !== '-' && !paths.has(id)) paths.set(id, path);
      if (typeof entry === 'object' && 'submenu' in entry) walk(entry.submenu, `${path} > ${entry.label}`);
    }
  };
  for (const { label, submenu } of MENUBAR) walk(submenu, label);
  return paths;
}

/**
 * Returns the rows of the editor: tools in order of registration, or commands in menu order, followed by
 * those in no menu.
 */
export function shortcutTargets(app: App, kind: ShortcutKind): ShortcutTarget[] {
  if (kind === 'tools')
    return [...app.toolClasses.values()].map(({ id, label }) => ({ kind, id, label, group: 'Tools' }));
  const paths = commandMenuPaths();
  const place = new Map([...paths.keys()].map((id, i) => [id, i]));
  return [...app.commands.commands.keys()]
    .map(id => ({
      kind,
      id,
      label: app.commands.label(id).replace(/\.\.\.$/, '…'),
      group: paths.get(id) ?? 'Other Commands',
    }))
    .filter(({ label }) => label)
    .sort((a, b) => {
      const [first, second] = [place.get(a.id) ?? Infinity, place.get(b.id) ?? Infinity];
      return first === second ? a.label.localeCompare(b.label) : first - second;
    });
}

export function shortcutTargetLabel(app: App, { kind, id }: ShortcutOwner): string {
  return (kind === 'tools' ? app.toolClasses.get(id)?.label : app.commands.label(id)) || id;
}
