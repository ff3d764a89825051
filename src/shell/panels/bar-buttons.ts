import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import type { MenuSpec } from '../commands/menu-types';
import { buildElement, type ElementChild } from '../ui/build-element';
import { icon } from '../ui/icons';

export interface BarButtonOptions {
  /** If false, shows only the icon. The label is then used as accessible name and tooltip. */
  text?: boolean;
  /** True if the button opens a menu. */
  menu?: boolean;
}

/** Functions that create buttons for the task bar. */
export interface BarButtonMakers {
  button(
    label: string,
    iconName: string | null,
    action: (button: HTMLElement) => unknown,
    options?: BarButtonOptions,
  ): HTMLButtonElement;
  /**
   * Creates a button for a command, or returns null if the command isn't registered. Without a label, the
   * button follows the command's label.
   */
  cmdButton(
    command: string,
    label?: string,
    iconName?: string | null,
    options?: BarButtonOptions,
  ): HTMLButtonElement | null;
  menuButton(
    label: string,
    iconName: string | null,
    entries: MenuSpec[],
    options?: BarButtonOptions,
  ): HTMLButtonElement;
}

declare module '../app/app' {
  interface AppExtras {
    /** Functions that add buttons to the task bar for objects of other features. */
    taskbarExtras?: readonly TaskbarExtra[];
  }
}

export type TaskbarExtra = (kind: string, make: BarButtonMakers) => ElementChild;

/** The controls available to the task bar of an object kind. */
export interface BarControls extends BarButtonMakers {
  paints(): ElementChild;
  lock(): ElementChild;
  /** Adds a custom control that is refreshed when the selection changes. */
  field(control: { el: HTMLElement; refresh(editor: Editor): void }): ElementChild;
}

export function barButtonMakers(app: App): BarButtonMakers {
  const button: BarButtonMakers['button'] = (label, iconName, action, { text = true, menu } = {}) => {
    const el: HTMLButtonElement = buildElement(
      'button.bar-button',
      {
        type: 'button',
        'aria-label': text ? null : label,
        'data-tip': text ? null : label,
        'aria-haspopup': menu && 'menu',
        onclick: () => action(el),
      },
      iconName && icon(iconName, 16),
      text && label,
      menu && text && icon('chevron-down', 12),
    );
    return el;
  };
  return {
    button,
    cmdButton(command, label, iconName = null, options = {}) {
      if (!app.commands.get(command)) return null;
      const el = button(
        label ?? app.commands.label(command),
        iconName,
        () => app.commands.run(command),
        options,
      );
      el.dataset.command = command;
      if (!label) el.dataset.followsLabel = '';
      return el;
    },
    menuButton: (label, iconName, entries, options) =>
      button(label, iconName, el => app.showMenuAt(el, entries, label), { ...options, menu: true }),
  };
}
