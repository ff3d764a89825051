/*
 * Turns menu definitions into displayable items by looking up commands and sources in the app.
 * Submenus are resolved recursively, so an item tree is complete before it's shown. Pruning is a
 * separate second pass for context menus that works on resolved items and needs no app. Both
 * passes add a separator only after another item and drop one left at the end.
 */
import type { App } from '../app/app';
import type { MenuItem, MenuSpec } from './menu-types';

/** The placeholder in an empty menu. */
const NONE: MenuItem = { type: 'cmd', label: 'None', enabled: false, checked: null, shortcut: '' };

/**
 * Resolves menu entries to items with their current labels, shortcuts and states. Omits unregistered
 * commands, empty submenus and redundant separators.
 */
export function menuItems(app: App, entries: readonly MenuSpec[]): MenuItem[] {
  const items: MenuItem[] = [];
  for (const entry of entries) {
    if (entry === '-') {
      // Skips a separator at the start or after another one. Omitted entries leave no trace in the
      // list, so separators on both sides of an unknown command collapse into one.
      if (items.length && items.at(-1)!.type !== 'sep') items.push({ type: 'sep' });
      continue;
    }
    const item = resolve(app, entry);
    if (item) items.push(item);
  }
  // One removal is enough, because two separators never follow each other.
  if (items.at(-1)?.type === 'sep') items.pop();
  return items;
}

/** Returns the items of a context menu, without disabled items and empty submenus. */
export function pruneMenu(items: readonly MenuItem[]): MenuItem[] {
  const kept: MenuItem[] = [];
  for (const item of items) {
    if (item.type === 'sep') {
      // Tests the kept items and not the original neighbors, since items in between may have been
      // dropped.
      if (kept.length && kept.at(-1)!.type !== 'sep') kept.push(item);
    } else if (item.type === 'sub') {
      // Prunes the inside first: a submenu that holds only disabled items becomes empty and
      // disappears. The placeholder is disabled too, so a submenu with nothing but "None" goes as
      // well.
      const inner = pruneMenu(item.items ?? []);
      // Copies the item, so the list passed in keeps its full submenus.
      if (inner.length) kept.push({ ...item, items: inner });
    } else if (item.enabled !== false) kept.push(item);
  }
  if (kept.at(-1)?.type === 'sep') kept.pop();
  return kept;
}

/**
 * Tells the kinds of entry apart by the property they have. Null means that the entry is left out.
 */
function resolve(app: App, entry: Exclude<MenuSpec, '-'>): MenuItem | null {
  if (typeof entry === 'string') return commandItem(app, entry);
  if ('submenu' in entry) {
    const items = menuItems(app, entry.submenu);
    // A listed submenu without items vanishes, unlike those from a source or function, which show
    // the placeholder.
    return items.length ? { type: 'sub', label: entry.label, items } : null;
  }
  if ('id' in entry) return commandItem(app, entry.id, entry.label);
  if ('source' in entry) {
    const source = app.menuSources.get(entry.source);
    // An unregistered source drops the entry. A registered one that returns null or nothing counts
    // as an empty list.
    return source ? filled(entry.label, menuItems(app, source(app) ?? [])) : null;
  }
  // The function returns finished items, so they aren't resolved again and their separators stay
  // as given.
  if ('items' in entry) return filled(entry.label, entry.items(app));
  if ('run' in entry) {
    const { label, run, enabled, checked = null, choice, shortcut = '' } = entry;
    // An entry without `enabled` is enabled; only an explicit false disables it.
    return { type: 'cmd', label, run, enabled: enabled !== false, checked, choice, shortcut };
  }
  return null;
}

function commandItem(app: App, id: string, label?: string): MenuItem | null {
  const { commands } = app;
  const command = commands.get(id);
  if (!command) return null;
  // The item carries the command's id and no run function. An empty label counts as none, so the
  // command's own is used.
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

/** Returns the items, or a placeholder if there are none. */
export function orNone(items: MenuItem[]): MenuItem[] {
  // The same placeholder object goes into every empty menu, so callers mustn't modify it.
  return items.length ? items : [NONE];
}
