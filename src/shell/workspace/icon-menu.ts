import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import { stepFocus } from '../ui/tab-stop';
import '../commands/menus.css';
import './icon-menu.css';

export interface IconMenuItem {
  icon: string;
  label: string;
  /** As displayed. */
  shortcut?: string;
  /** True for the current item. Undefined if the menu has no current item. */
  chosen?: boolean;
  /** Adds a separator above the item. */
  apart?: boolean;
  choose(): unknown;
}

export interface IconMenuOptions {
  label: string;
  /** A heading above the items. */
  title?: string;
  items: readonly IconMenuItem[];
  /** The button that opened the menu. */
  button: HTMLElement;
  /** Returns the position of the menu in the window, based on its size. */
  place(width: number, height: number): { left: number; top: number };
  /** The arrow key that closes the menu and returns to the button. */
  back: 'ArrowLeft' | 'ArrowRight';
  /** The item to focus. By default the focus doesn't move. */
  focus?: 'first' | 'chosen';
  /** True if a click on the button closes the menu through the button's own handler. */
  buttonToggles?: boolean;
  onClose?(): void;
}

export interface IconMenu {
  readonly el: HTMLElement;
  close(): void;
}

/** Opens a menu of items with icons, for the tools of a tool group or the panels of a stack. */
export function iconMenu(options: IconMenuOptions): IconMenu {
  const { button, back } = options;
  const rows = options.items.map(item => makeRow(item, () => choose(item)));
  const el = buildElement(
    'div.menu.icon-menu',
    { role: 'menu', 'aria-label': options.label, tabindex: '-1', popover: 'manual', onkeydown: onKey },
    options.title && buildElement('div.icon-menu-title', { 'aria-hidden': 'true' }, options.title),
    rows.map((row, i) => [
      options.items[i].apart && buildElement('div.menu-separator', { role: 'separator' }),
      row,
    ]),
  );

  const pressOutside = (event: PointerEvent): void => {
    const target = event.target as Node;
    if (!el.contains(target) && !(options.buttonToggles && button.contains(target))) close();
  };
  function close(): void {
    if (!el.isConnected) return;
    const hadFocus = el.contains(document.activeElement);
    document.removeEventListener('pointerdown', pressOutside, true);
    el.remove();
    button.setAttribute('aria-expanded', 'false');
    if (hadFocus) button.focus();
    options.onClose?.();
  }
  function choose(item: IconMenuItem): void {
    close();
    item.choose();
  }
  function onKey(event: KeyboardEvent): void {
    event.stopPropagation();
    // The browser then moves the focus from the button to the next control.
    if (event.key === 'Tab') close();
    else if (event.key === 'Escape' || event.key === back) {
      event.preventDefault();
      close();
    } else if (event.key === 'Enter' || event.key === ' ') {
      event.preventDefault();
      rows.find(row => row === document.activeElement)?.click();
    } else {
      const onward = back === 'ArrowLeft' ? 'ArrowRight' : 'ArrowLeft';
      stepFocus(event, rows, { ArrowDown: 1, [onward]: 1, ArrowUp: -1, Home: -Infinity, End: Infinity });
    }
  }

  document.body.append(el);
  el.showPopover();
  const { left, top } = options.place(el.offsetWidth, el.offsetHeight);
  Object.assign(el.style, { left: `${Math.max(4, left)}px`, top: `${Math.max(4, top)}px` });
  button.setAttribute('aria-expanded', 'true');
  document.addEventListener('pointerdown', pressOutside, true);
  const chosen = options.focus === 'chosen' ? rows[options.items.findIndex(item => item.chosen)] : undefined;
  if (options.focus) (chosen ?? rows[0])?.focus({ preventScroll: true });
  return { el, close };
}

/**
 * Creates an item. It is chosen by a click, or by releasing a pointer that was pressed on the menu button.
 */
function makeRow(item: IconMenuItem, choose: () => void): HTMLElement {
  let pressed = false;
  const row: HTMLElement = buildElement(
    'div.menu-item',
    {
      role: item.chosen === undefined ? 'menuitem' : 'menuitemradio',
      'aria-checked': item.chosen === undefined ? null : String(item.chosen),
      tabindex: '-1',
      onclick: choose,
      onpointerdown: () => {
        pressed = true;
      },
      onpointerup: () => pressed || choose(),
      // Not on `pointerenter`, which also fires when the menu opens under a resting pointer.
      onpointermove: event => event.pointerType !== 'touch' && row.focus({ preventScroll: true }),
    },
    icon(item.icon, 18),
    buildElement('span.menu-label', item.label),
    item.shortcut && buildElement('kbd.menu-shortcut', item.shortcut),
  );
  return row;
}
