import type { App } from '../app/app';

/** An action that menus, shortcuts, buttons and other features can run by its id. */
export interface Command<Argument = unknown> {
  /** Area and action, separated by a dot. */
  id: string;
  label: string | ((app: App) => string);
  shortcut?: string | string[];
  altShortcuts?: string[];
  /** The default shortcuts, restored when the user removes an override. */
  defaultShortcut?: string | string[];
  defaultAltShortcuts?: string[];
  enabled?(app: App, argument?: Argument): unknown;
  checked?(app: App): unknown;
  /** True for one of several commands that exclude each other, like radio buttons. */
  choice?: boolean;
  /** True if the label shows the state. Menus then omit the check mark. */
  labelTells?: boolean;
  /** True if another command with this id replaces it, regardless of the order of registration. */
  givesWay?: boolean;
  /** True if the command changes the document, whatever its id. Viewers can't use it. */
  edits?: boolean;
  run(app: App, argument?: Argument): unknown;
}
