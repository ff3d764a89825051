import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import { stepFocus } from '../ui/tab-stop';
import '../commands/menus.css';
import './icon-menu.css';

export interface IconMenuItem {
  icon: string;
  label: string;
  /** As it is shown. */
  shortcut?: string;
  /** Stands for what is in use now. */
  chosen?: boolean;
  /** Set off from the items above. */
  apart?: boolean;
  choose(): unknown;
}

export interface IconMenuOptions {
  label: string;
  /** Shown above the items. */
  title?: string;
  items: readonly IconMenuItem[];
  /** The button that opened the menu. */
  button: HTMLElement;
  /** Where the menu stands in the window, given its own size. */
  place(width: number, height: number): { left: number; top: number };
  /** The arrow that points back at the button and closes the menu. */
  back: 'ArrowLeft' | 'ArrowRight';
  /** What gets the focus; without it the focus stays where it is. */
  focus?: 'first' | 'chosen';
  /** The button closes its menu itself. */
  buttonToggles?: boolean;
  onClose?(): void;
}

export interface IconMenu {
  readonly el: HTMLElement;
  close(returnFocus?: boolean): void;
}

/** A menu of things that are known by their icons: the tools behind a tool button, the panels behind a stack. */
export function iconMenu(options: IconMenuOptions): IconMenu {
  const { button, back } = options;
  const rows = options.items.map(item => makeRow(item, () => choose(item)));
  const el = buildElement(
    'div.menu.icon-menu',
    { role: 'menu', 'aria-label': options.label, tabindex: '-1', popover: 'manual', onkeydown: onKey },
    options.title && buildElement('div.icon-menu-title', { 'aria-hidden': 'true' }, options.title),
    rows.map((row, i) => [
      options.items[i]!.apart && buildElement('div.menu-separator', { role: 'separator' }),
      row,
    ]),
  );

  const pressOutside = (event: PointerEvent): void => {
    const target = event.target as Node;
    if (!el.contains(target) && !(options.buttonToggles && button.contains(target))) close();
  };
  function close(returnFocus = false): void {
    if (!el.isConnected) return;
    document.removeEventListener('pointerdown', pressOutside, true);
    el.remove();
    button.setAttribute('aria-expanded', 'false');
    if (returnFocus) button.focus();
    options.onClose?.();
  }
  function choose(item: IconMenuItem): void {
    close(true);
    item.choose();
  }
  function onKey(event: KeyboardEvent): void {
    event.stopPropagation();
    // The browser then moves on from the button.
    if (event.key === 'Tab') close(true);
    else if (event.key === 'Escape' || event.key === back) {
      event.preventDefault();
      close(true);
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

/** Chosen by a click, or by letting go a pointer that was pressed on the button and held. */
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
      // Not when the menu appears beneath a pointer that rests.
      onpointermove: event => event.pointerType !== 'touch' && row.focus({ preventScroll: true }),
    },
    icon(item.icon, 18),
    buildElement('span.menu-label', item.label),
    item.shortcut && buildElement('kbd.menu-shortcut', item.shortcut),
  );
  return row;
}
