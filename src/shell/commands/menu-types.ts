import type { App } from '../app/app';

/**
 * One entry of a menu's description: "-" for a separator, a command's id, a command under another label, or a
 * submenu whose entries are listed, come from a named source, or are made by a function.
 */
export type MenuSpec =
  | string
  | { id: string; label?: string }
  | { label: string; submenu: MenuSpec[] }
  | { label: string; source: string }
  | { label: string; items: (app: App) => MenuItem[] }
  | {
      label: string;
      run: (app: App) => unknown;
      enabled?: boolean;
      checked?: boolean | null;
      choice?: boolean;
      /** As it is shown. */
      shortcut?: string;
    };

/** An entry as it is shown, made each time a menu opens. */
export interface MenuItem {
  type: 'cmd' | 'sep' | 'sub';
  id?: string;
  label?: string;
  shortcut?: string;
  enabled?: boolean;
  /** Null for an item that can't be checked. */
  checked?: boolean | null;
  /** Of several items one is checked at a time. */
  choice?: boolean;
  run?: (app: App) => unknown;
  items?: MenuItem[];
}

/** Fills the submenus that name it, each time one opens. */
export type MenuSource = (app: App) => MenuSpec[] | null | undefined;
