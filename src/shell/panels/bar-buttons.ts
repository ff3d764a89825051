import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import type { MenuSpec } from '../commands/menu-types';
import { buildElement, type ElementChild } from '../ui/build-element';
import { icon } from '../ui/icons';

export interface BarButtonOptions {
  /** False shows only the icon; the label is the name and the tooltip then. */
  text?: boolean;
  /** The button opens a menu. */
  menu?: boolean;
}

/** What features build their buttons of the task bar with. */
export interface BarButtonMakers {
  button(
    label: string,
    iconName: string | null,
    action: (button: HTMLElement) => unknown,
    options?: BarButtonOptions,
  ): HTMLButtonElement;
  /**
   * Runs a command, which has to be enabled; nothing for one that no feature has registered. Without a label it goes by
   * that of the command, which may change.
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
    /** What features add to the task bar for a kind of selection, whoever has the buttons before it. */
    taskbarExtras?: readonly TaskbarExtra[];
  }
}

export type TaskbarExtra = (kind: string, make: BarButtonMakers) => ElementChild;

/** What the task bar is built with for the selected object. */
export interface BarControls extends BarButtonMakers {
  /** Fill and stroke. */
  paints(): ElementChild;
  lock(): ElementChild;
  /** Shows a control of the feature's own, and has it follow the selection. */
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
