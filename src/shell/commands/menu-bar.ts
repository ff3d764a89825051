/*
 * Builds a row of menu buttons and opens a popup below the one that is clicked, hovered over or
 * chosen by key. One variable holds the open popup and its button, and the handlers consult it to
 * decide whether to open, switch or close. Items are resolved at each opening, so they show the
 * current state of the commands.
 */
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { lastInput } from '../ui/last-input';
import type { Menu } from './menu-bar-table';
import { menuItems, orNone } from './menu-items';
import { type MenuHandle, popupMenu } from './popup-menu';

type Focus = 'first' | 'last' | 'menu';

/** Creates the menu bar. While a menu is open, hovering over another one opens that instead. */
export function menuBar(app: App, menus: readonly Menu[]): HTMLElement {
  // At most one menu is recorded here. It is null when none is open.
  let open: { button: HTMLElement; handle: MenuHandle } | null = null;

  const buttons: HTMLElement[] = menus.map(({ label }, index) =>
    buildElement(
      'button.menubar-button',
      {
        type: 'button',
        role: 'menuitem',
        tabindex: index ? '-1' : '0',
        'aria-haspopup': 'menu',
        'aria-expanded': 'false',
        // A click on the button of the open menu closes it; a click on another button switches to
        // that menu.
        onclick: () => {
          if (open && open.button === buttons[index]) open.handle.close('toggle');
          else show(index, 'first');
        },
        onpointerenter: event => {
          // Hovering only switches between menus and never opens the first. Touch is left out
          // because a tap also enters the button before it clicks: the menu would open and the
          // click would close it again.
          if (open && open.button !== buttons[index] && event.pointerType !== 'touch') show(index, 'menu');
        },
        onkeydown: event => onKey(event, index),
      },
      label,
    ),
  );

  const focusButton = (index: number) => {
    // Exactly one button has tabindex 0, so Tab reaches the bar as a single stop and the arrow
    // keys move within it.
    for (const [i, button] of buttons.entries()) button.tabIndex = i === index ? 0 : -1;
    buttons[index].focus();
  };

  // Wraps at both ends: with five menus, going left from index 0 gives (0 - 1 + 5) % 5 = 4.
  const neighbor = (index: number, direction: number) =>
    (index + direction + buttons.length) % buttons.length;

  // Opening waits for whenComplete, so a menu isn't built before the app is ready.
  const show = (index: number, focus: Focus) => app.whenComplete(() => showNow(index, focus));

  const showNow = (index: number, focus: Focus) => {
    open?.handle.close('switch');
    const button = buttons[index];
    // Copied at opening, because the last input may be a key press by the time the menu closes.
    const { byPointer } = lastInput;
    const { left, bottom } = button.getBoundingClientRect();
    const handle = popupMenu(app, orNone(menuItems(app, menus[index].submenu)), {
      x: left,
      y: bottom + 2,
      anchor: button,
      label: menus[index].label,
      focus,
      onClose: reason => {
        // The check protects a newer menu: if this one reports its closing late, the record of its
        // successor stays.
        if (open?.button === button) open = null;
        button.setAttribute('aria-expanded', 'false');
        // After a click, the keys belong to the canvas and the text that is edited there.
        if (reason === 'escape' && !byPointer) focusButton(index);
      },
    });
    // Lets the popup pass a direction back to the bar, which opens the adjacent menu with its
    // first item focused.
    handle.onNavigate = direction => show(neighbor(index, direction), 'first');
    open = { button, handle };
    button.setAttribute('aria-expanded', 'true');
  };

  const onKey = (event: KeyboardEvent, index: number) => {
    const { key } = event;
    if (key === 'ArrowLeft' || key === 'ArrowRight') {
      // Left and right only move the focus here. They don't open a menu.
      focusButton(neighbor(index, key === 'ArrowLeft' ? -1 : 1));
    } else if (key === 'ArrowDown' || key === 'Enter' || key === ' ') show(index, 'first');
    else if (key === 'ArrowUp') show(index, 'last');
    else return;
    // Reached only for keys handled above. Without it, Enter would also click the button, and
    // handlers further up could act on the same key.
    event.preventDefault();
    event.stopPropagation();
  };

  return buildElement('div.menubar', { role: 'menubar', 'aria-label': 'Application menu' }, buttons);
}
