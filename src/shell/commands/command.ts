import type { App } from '../app/app';

/** An action that menus, shortcuts, buttons and other features can run by its id. */
export interface Command<Argument = unknown> {
  /** Dotted: area, then action. */
  id: string;
  label: string | ((app: App) => string);
  shortcut?: string | string[];
  altShortcuts?: string[];
  /** The feature's own shortcuts, which return when the user removes an override. */
  defaultShortcut?: string | string[];
  defaultAltShortcuts?: string[];
  enabled?(app: App, argument?: Argument): unknown;
  checked?(app: App, argument?: Argument): unknown;
  /** Of several commands one is checked at a time. */
  choice?: boolean;
  /** The label itself says whether it is checked, so that menus put no tick beside it. */
  labelTells?: boolean;
  /** Another command of this id takes its place, whichever of them is registered first. */
  givesWay?: boolean;
  /** It changes the document, whatever its id says: those who may only look can't use it. */
  edits?: boolean;
  run(app: App, argument?: Argument): unknown;
}
