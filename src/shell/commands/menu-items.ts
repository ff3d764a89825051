import type { App } from '../app/app';
import type { MenuItem, MenuSpec } from './menu-types';

/** What a menu shows that has nothing to list. */
const NONE: MenuItem = { type: 'cmd', label: 'None', enabled: false, checked: null, shortcut: '' };

/**
 * Makes the entries of a menu as they are now: labels, shortcuts, what is enabled and checked. Commands that no
 * feature has registered, submenus without commands and separators that separate nothing are left out.
 */
export function menuItems(app: App, entries: readonly MenuSpec[]): MenuItem[] {
  const items: MenuItem[] = [];
  for (const entry of entries) {
    if (entry === '-') {
      if (items.length && items.at(-1)!.type !== 'sep') items.push({ type: 'sep' });
      continue;
    }
    const item = resolve(app, entry);
    if (item) items.push(item);
  }
  if (items.at(-1)?.type === 'sep') items.pop();
  return items;
}

/** What a context menu shows: nothing that is disabled, and nothing that is empty without it. */
export function pruneMenu(items: readonly MenuItem[]): MenuItem[] {
  const kept: MenuItem[] = [];
  for (const item of items) {
    if (item.type === 'sep') {
      if (kept.length && kept.at(-1)!.type !== 'sep') kept.push(item);
    } else if (item.type === 'sub') {
      const inner = pruneMenu(item.items ?? []);
      if (inner.length) kept.push({ ...item, items: inner });
    } else if (item.enabled !== false) kept.push(item);
  }
  if (kept.at(-1)?.type === 'sep') kept.pop();
  return kept;
}

function resolve(app: App, entry: Exclude<MenuSpec, '-'>): MenuItem | null {
  if (typeof entry === 'string') return commandItem(app, entry);
  if ('submenu' in entry) {
    const items = menuItems(app, entry.submenu);
    return items.length ? { type: 'sub', label: entry.label, items } : null;
  }
  if ('id' in entry) return commandItem(app, entry.id, entry.label);
  if ('source' in entry) {
    const source = app.menuSources.get(entry.source);
    return source ? filled(entry.label, menuItems(app, source(app) ?? [])) : null;
  }
  if ('items' in entry) return filled(entry.label, entry.items(app));
  if ('run' in entry) {
    const { label, run, enabled, checked = null, choice, shortcut = '' } = entry;
    return { type: 'cmd', label, run, enabled: enabled !== false, checked, choice, shortcut };
  }
  return null;
}

function commandItem(app: App, id: string, label?: string): MenuItem | null {
  const { commands } = app;
  const command = commands.get(id);
  if (!command) return null;
  return {
    type: 'cmd',
    id,
    label: label || commands.label(id),
    shortcut: commands.shortcutLabel(id),
    enabled: commands.isEnabled(id),
    checked: command.checked && !command.labelTells ? commands.isChecked(id) : null,
    choice: command.choice,
  };
}

function filled(label: string, items: MenuItem[]): MenuItem {
  return { type: 'sub', label, items: orNone(items) };
}

/** The items, or what tells that there are none. */
export function orNone(items: MenuItem[]): MenuItem[] {
  return items.length ? items : [NONE];
}
