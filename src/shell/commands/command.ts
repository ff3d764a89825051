import type { Needs } from '../../core/document/definitions';
import type { App } from '../app/app';

/** A command as it can be run again on another document. */
export interface RepeatedCommand {
  id: string;
  argument?: unknown;
  /** What the argument names by id. The command gets it with the argument, for documents that don't have it. */
  needs?: Needs;
}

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
  /**
   * Of a command that does again what was done last, or goes by what a panel has chosen: the one that always does what this
   * does now.
   */
  repeats?(app: App, argument?: Argument): RepeatedCommand | null;
  run(app: App, argument?: Argument): unknown;
}
