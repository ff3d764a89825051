import type { App } from '../app/app';
import { isCompactWindow } from '../app/compact-window';
import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import { overlayHost } from '../ui/top-dialog';
import { menuItems, pruneMenu } from './menu-items';
import type { MenuItem, MenuSpec } from './menu-types';
import { aimsAt } from './pointer-aim';
import './menus.css';

export type MenuCloseReason =
  'activate' | 'sub' | 'switch' | 'toggle' | 'escape' | 'back' | 'tab' | 'outside' | 'close';

export interface PopupMenuOptions {
  /** In window coordinates. */
  x?: number;
  y?: number;
  /** The element that opened the menu. Clicks on it don't close the menu. */
  anchor?: HTMLElement | null;
  onClose?(reason: MenuCloseReason): void;
  parentMenu?: MenuHandle | null;
  label?: string;
  /** What to focus: an item, or the menu itself. */
  focus?: 'first' | 'last' | 'menu';
  /** Places the bottom edge of the menu at `y`. */
  above?: boolean;
}

/** An open menu or submenu. */
export interface MenuHandle {
  readonly el: HTMLElement;
  readonly parentMenu: MenuHandle | null;
  /** The element to focus after an item is chosen. Null for submenus. */
  readonly returnFocus: HTMLElement | null;
  child: MenuHandle | null;
  /** The row of the parent menu that opened this submenu. */
  row: HTMLElement | null;
  /** Shows the adjacent menu. Set by the menu bar. */
  onNavigate: ((direction: 1 | -1) => void) | null;
  close(reason?: MenuCloseReason): void;
  closeAll(reason?: MenuCloseReason): void;
  /** Focuses the row of the submenu that has just closed. */
  refocus(): void;
}

const MARGIN = 4;
/** How long a submenu stays open while the pointer crosses other rows on its way to it, in milliseconds. */
const AIM_TIME = 200;

export function popupMenu(app: App, items: readonly MenuItem[], options: PopupMenuOptions = {}): MenuHandle {
  return new PopupMenu(app, items, options);
}

/** Opens a context menu with all enabled entries. Returns null if there are none. */
export function contextMenu(
  app: App,
  entries: readonly MenuSpec[],
  x: number,
  y: number,
  label: string,
): MenuHandle | null {
  const items = pruneMenu(menuItems(app, entries));
  return items.length ? popupMenu(app, items, { x, y, label }) : null;
}

class PopupMenu implements MenuHandle {
  readonly el: HTMLElement;
  readonly parentMenu: MenuHandle | null;
  readonly returnFocus: HTMLElement | null;
  child: MenuHandle | null = null;
  row: HTMLElement | null = null;
  onNavigate: ((direction: 1 | -1) => void) | null = null;

  private readonly app: App;
  private readonly options: PopupMenuOptions;
  private readonly items = new Map<HTMLElement, MenuItem>();
  private open = true;
  private pointer = { x: 0, y: 0 };
  /** The row under the pointer. Null until the pointer moves. */
  private pointed: HTMLElement | null = null;
  private aimTimer = 0;

  constructor(app: App, items: readonly MenuItem[], options: PopupMenuOptions) {
    this.app = app;
    this.options = options;
    this.parentMenu = options.parentMenu ?? null;
    this.returnFocus = this.parentMenu ? null : this.focusAfterwards();
    this.el = buildElement('div.menu', {
      role: 'menu',
      'aria-label': options.label ?? 'Menu',
      tabindex: '-1',
      popover: 'manual',
      onclick: () => this.keepKeys(),
      onkeydown: event => this.onKey(event),
      onpointermove: event => this.onMove(event),
      onpointerleave: () => {
        this.pointed = null;
      },
      oncontextmenu: event => event.preventDefault(),
    });
    if (this.parentMenu) this.el.append(this.backRow(options.label ?? ''));
    for (const item of items) this.el.append(this.makeRow(item));
    this.show();
  }

  close(reason: MenuCloseReason = 'close'): void {
    if (!this.open) return;
    this.open = false;
    window.clearTimeout(this.aimTimer);
    this.child?.close('sub');
    this.el.remove();
    document.removeEventListener('pointerdown', this.onOutsidePress, true);
    this.row?.setAttribute('aria-expanded', 'false');
    if (!this.parentMenu && (reason === 'escape' || reason === 'tab') && isFocusLost())
      this.returnFocus?.focus({ preventScroll: true });
    this.options.onClose?.(reason);
  }

  closeAll(reason: MenuCloseReason = 'activate'): void {
    this.close(reason);
    this.parentMenu?.closeAll(reason);
  }

  refocus(): void {
    const row = this.child?.row ?? this.navigable()[0];
    this.child = null;
    row?.focus();
  }

  private hangsFromBar(): boolean {
    return !!this.options.anchor?.closest('[role="menubar"]');
  }

  private focusAfterwards(): HTMLElement | null {
    if (this.hangsFromBar()) return this.app.editor ? this.app.canvasHost : this.options.anchor!;
    return document.activeElement instanceof HTMLElement ? document.activeElement : null;
  }

  private show(): void {
    overlayHost().append(this.el);
    this.el.showPopover();
    this.place();
    if (!this.parentMenu) document.addEventListener('pointerdown', this.onOutsidePress, true);
    const { focus = 'first' } = this.options;
    const rows = this.navigable();
    const target = focus === 'first' ? rows[0] : focus === 'last' ? rows.at(-1) : null;
    (target ?? this.el).focus({ preventScroll: true });
  }

  private place(): void {
    const [right, bottom] = [window.innerWidth - MARGIN, window.innerHeight - MARGIN];
    let { x = 0, y = 0 } = this.options;
    // A long menu scrolls instead of covering the menu bar.
    if (this.hangsFromBar()) this.el.style.maxHeight = `${bottom - y}px`;
    // Firefox doesn't reserve space for an automatic scroll bar.
    if (this.el.scrollHeight > this.el.clientHeight) this.el.style.overflowY = 'scroll';
    const { offsetWidth: width, offsetHeight: height } = this.el;
    if (this.parentMenu && isCompactWindow()) ({ x, y } = this.parentMenu.el.getBoundingClientRect());
    if (this.options.above) y = Math.max(MARGIN, y - height);
    if (x + width > right) {
      const beside = this.parentMenu && x - width - (this.parentMenu.el.offsetWidth - MARGIN);
      x = Math.max(MARGIN, beside ?? right - width);
    }
    if (!this.hangsFromBar() && y + height > bottom) {
      // Open above the anchor if there is enough space, so that the anchor stays visible.
      const over = (this.options.anchor?.getBoundingClientRect().top ?? 0) - MARGIN - height;
      y = over >= MARGIN ? over : Math.max(MARGIN, bottom - height);
    }
    Object.assign(this.el.style, { left: `${x}px`, top: `${y}px` });
  }

  /**
   * Creates the row that leads back to the parent menu. Visible on phones, where submenus cover their parent.
   */
  private backRow(label: string): HTMLElement {
    return buildElement(
      'div.menu-back',
      { role: 'menuitem', 'aria-label': `Back from ${label}`, onclick: () => this.back() },
      icon('chevron-left', 16),
      label,
    );
  }

  private makeRow(item: MenuItem): HTMLElement {
    if (item.type === 'sep') return buildElement('div.menu-separator', { role: 'separator' });
    const { label = '', checked = null, choice } = item;
    const isSubmenu = item.type === 'sub';
    const row: HTMLElement = buildElement(
      'div.menu-item',
      {
        role: checked === null ? 'menuitem' : choice ? 'menuitemradio' : 'menuitemcheckbox',
        tabindex: '-1',
        'aria-checked': checked === null ? null : String(checked),
        'aria-disabled': !isSubmenu && item.enabled === false ? 'true' : null,
        'aria-haspopup': isSubmenu ? 'menu' : null,
        'aria-expanded': isSubmenu ? 'false' : null,
        onclick: () => this.choose(row),
      },
      buildElement('span.menu-check', checked && icon('check', 14)),
      buildElement('span.menu-label', label),
      isSubmenu
        ? icon('chevron-right', 14, 'menu-arrow')
        : item.shortcut && buildElement('kbd.menu-shortcut', item.shortcut),
    );
    this.items.set(row, item);
    return row;
  }

  /** Returns the rows that the keyboard can focus: enabled commands and all submenus. */
  private navigable(): HTMLElement[] {
    return [...this.items].filter(([, item]) => isEnabled(item)).map(([row]) => row);
  }

  private choose(row: HTMLElement): void {
    const item = this.items.get(row)!;
    if (item.type === 'sub') this.openSubmenu(row, 'first');
    else if (isEnabled(item)) this.activate(item);
  }

  private activate(item: MenuItem): void {
    let top: MenuHandle = this;
    while (top.parentMenu) top = top.parentMenu;
    this.closeAll('activate');
    const { returnFocus } = top;
    if (returnFocus?.isConnected && isFocusLost()) returnFocus.focus({ preventScroll: true });
    const { run, id } = item;
    if (run) void this.app.commands.attempt(() => run(this.app));
    else if (id) void this.app.commands.run(id);
  }

  private openSubmenu(row: HTMLElement, focus: 'first' | 'menu'): void {
    if (this.child?.row === row && this.child.el.isConnected) {
      if (focus === 'first')
        this.child.el.querySelector<HTMLElement>('.menu-item:not([aria-disabled])')?.focus();
      return;
    }
    this.child?.close('sub');
    const { right, top } = row.getBoundingClientRect();
    const item = this.items.get(row)!;
    const focused = document.activeElement as HTMLElement | null;
    const child = popupMenu(this.app, item.items ?? [], {
      x: right - 2,
      y: top - 4,
      parentMenu: this,
      label: item.label,
      focus,
    });
    child.row = row;
    this.child = child;
    row.setAttribute('aria-expanded', 'true');
    if (focus === 'menu') focused?.focus({ preventScroll: true });
  }

  /** Highlights rows only when the pointer moves. A resting pointer would interfere with keyboard use. */
  private onMove(event: PointerEvent): void {
    const row = (event.target as Element).closest<HTMLElement>('.menu-item');
    if (row !== this.pointed) {
      this.pointed = row;
      if (row) this.onEnter(row, event);
    }
    this.pointer = { x: event.clientX, y: event.clientY };
  }

  private onEnter(row: HTMLElement, event: PointerEvent): void {
    window.clearTimeout(this.aimTimer);
    // A touched row is chosen by the click that follows.
    if (event.pointerType === 'touch') return;
    const at = { x: event.clientX, y: event.clientY };
    if (this.child?.el.isConnected && aimsAt(this.child.el.getBoundingClientRect(), this.pointer, at))
      this.aimTimer = window.setTimeout(() => row.matches(':hover') && this.point(row), AIM_TIME);
    else this.point(row);
  }

  private point(row: HTMLElement): void {
    row.focus({ preventScroll: true });
    if (this.items.get(row)!.type === 'sub') {
      // In a narrow window, the submenu would cover this menu and receive the click.
      if (!isCompactWindow()) this.openSubmenu(row, 'menu');
    } else {
      this.child?.close('sub');
      this.child = null;
    }
  }

  private back(): void {
    const parent = this.parentMenu;
    this.close('back');
    parent?.refocus();
  }

  /** A click gives the keys to the canvas. If it chose nothing, the menu is still open and takes them back. */
  private keepKeys(): void {
    if (this.open && !document.activeElement?.closest('[role="menu"]')) (this.child ?? this).el.focus();
  }

  private readonly onOutsidePress = (event: PointerEvent): void => {
    const target = event.target as Node | null;
    if (this.options.anchor?.contains(target)) return;
    for (let level: MenuHandle | null = this; level; level = level.child)
      if (level.el.contains(target)) return;
    this.close('outside');
  };

  private onKey(event: KeyboardEvent): void {
    event.stopPropagation();
    const rows = this.navigable();
    const at = rows.indexOf(document.activeElement as HTMLElement);
    const row = rows[at];
    const isSubmenu = !!row && this.items.get(row)!.type === 'sub';
    const focus = (index: number) => rows.at(index % rows.length)?.focus();
    switch (event.key) {
      case 'ArrowDown':
        focus(at + 1);
        break;
      case 'ArrowUp':
        focus(at < 0 ? -1 : at - 1);
        break;
      case 'Home':
        focus(0);
        break;
      case 'End':
        focus(-1);
        break;
      case 'ArrowRight':
        if (isSubmenu) this.openSubmenu(row, 'first');
        else if (!this.parentMenu) this.onNavigate?.(1);
        break;
      case 'ArrowLeft':
        if (this.parentMenu) this.back();
        else this.onNavigate?.(-1);
        break;
      case 'Escape': {
        const parent = this.parentMenu;
        this.close('escape');
        parent?.refocus();
        break;
      }
      case 'Tab':
        this.closeAll('tab');
        break;
      case 'Enter':
      case ' ':
        if (row) this.choose(row);
        break;
      default:
        if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) this.typeAhead(event.key, rows, at);
        return;
    }
    event.preventDefault();
  }

  /** Focuses the next item that starts with the typed character. */
  private typeAhead(key: string, rows: HTMLElement[], at: number): void {
    const wanted = key.toLowerCase();
    const following = [...rows.slice(at + 1), ...rows.slice(0, at + 1)];
    following.find(row => this.items.get(row)!.label?.toLowerCase().startsWith(wanted))?.focus();
  }
}

/** Returns true if no element has the focus. */
function isFocusLost(): boolean {
  return !document.activeElement || document.activeElement === document.body;
}

function isEnabled(item: MenuItem): boolean {
  return item.type === 'sub' || item.enabled !== false;
}
