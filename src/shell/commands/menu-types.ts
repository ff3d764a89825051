import type { App } from '../app/app';

/**
 * An entry in a menu definition: "-" for a separator, a command id, a command with another label, or a
 * submenu. The entries of a submenu are listed, come from a named source or are created by a function.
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
      /** As displayed. */
      shortcut?: string;
    };

/** A menu entry as displayed. Created each time a menu opens. */
export interface MenuItem {
  type: 'cmd' | 'sep' | 'sub';
  id?: string;
  label?: string;
  shortcut?: string;
  enabled?: boolean;
  /** Null if the item can't be checked. */
  checked?: boolean | null;
  /** True for one of several items that exclude each other, like radio buttons. */
  choice?: boolean;
  run?: (app: App) => unknown;
  items?: MenuItem[];
}

/** Returns the entries of all submenus with its name, each time one opens. */
export type MenuSource = (app: App) => MenuSpec[] | null | undefined;
