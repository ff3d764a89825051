/*
 * Builds the toolbar of panel buttons and decides which groups of them fold into a stack with a
 * menu. `setIds` stores the panels and rebuilds at once, then `fit` measures the strip a frame
 * later and rebuilds again only if other groups must fold. `rebuild`, `refresh` and `buttonOf`
 * share the `shown` map from each visible button to its panels, so single buttons and stacks are
 * handled alike. The host owns the flyout, and its `flyoutId` is read afresh whenever it is
 * needed.
 */
import { IS_MAC } from '../../base/platform';
import { isCompactWindow } from '../app/compact-window';
import { shortcutDisplay } from '../commands/shortcuts';
import type { Panel, PanelClass } from '../panels/panel';
import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import { oncePerFrame } from '../ui/once-per-frame';
import { iconButton } from '../ui/small-controls';
import { setTabStop, stepFocus } from '../ui/tab-stop';
import { type IconMenu, iconMenu } from './icon-menu';
import { collapseStripGroups, groupStripPanels, type PanelGroup } from './panel-groups';
import './panel-strip.css';

/** The parts of the dock that the strip uses. */
export interface StripHost {
  readonly panels: ReadonlyMap<string, Panel>;
  readonly flyoutId: string | null;
  openPanel(id: string): void;
  closeFlyout(): void;
}

/** The strip of buttons for all panels that aren't tabs. */
export interface PanelStrip {
  readonly el: HTMLElement;
  readonly ids: readonly string[];
  setIds(ids: readonly string[]): void;
  /** Collapses groups into one button each if there isn't enough space. */
  fit(): void;
  /** Highlights the button of the panel in the flyout. */
  refresh(): void;
  /** Returns the button that opens a panel, or that of its stack. */
  buttonOf(id: string): HTMLButtonElement | null;
}

/**
 * Both pairs of arrow keys work, because the strip runs downwards in a wide window and across in a
 * compact one.
 */
const STEPS = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1, Home: -Infinity, End: Infinity };

export function panelStrip(host: StripHost, signal: AbortSignal): PanelStrip {
  /** One button per panel. Collapsed groups keep theirs for later. */
  const panelButtons = new Map<string, HTMLButtonElement>();
  /** The panels of each visible button. */
  let shown = new Map<HTMLButtonElement, PanelGroup>();
  let ids: readonly string[] = [];
  let collapsed: ReadonlySet<string> = new Set();
  /** The last chosen panel of each stack. */
  const chosen = new Map<string, string>();
  let menu: { group: string; handle: IconMenu } | null = null;

  const el = buildElement('div.panel-strip', {
    role: 'toolbar',
    'aria-label': 'More panels',
    onkeydown: event => stepFocus(event, [...shown.keys()], STEPS),
  });
  // Every id must be registered in `host.panels`, or this throws. Title, icon and shortcut are
  // static, so they are read from the class.
  const panelClass = (id: string): PanelClass => host.panels.get(id)!.constructor as PanelClass;

  // Reuses the button made earlier, so a panel's button stays the same element through every
  // rebuild, even after its group was folded for a while.
  const panelButton = (id: string): HTMLButtonElement => {
    const made = panelButtons.get(id);
    if (made) return made;
    const { icon: iconName, title, shortcut } = panelClass(id);
    const toggle = (): void => (host.flyoutId === id ? host.closeFlyout() : host.openPanel(id));
    const button = iconButton(iconName, title, toggle, { shortcut: shortcutDisplay(shortcut), size: 18 });
    button.setAttribute('aria-expanded', 'false');
    if (shortcut) button.setAttribute('aria-keyshortcuts', ariaShortcut(shortcut));
    panelButtons.set(id, button);
    return button;
  };

  // Unlike panel buttons, a stack button is made anew in each rebuild, so its titles and icon fit
  // the current panels.
  const stackButton = (group: PanelGroup): HTMLButtonElement => {
    const titles = group.panels.map(id => panelClass(id).title).join(', ');
    const button = iconButton(frontIcon(group), `${group.label} panels`, () => toggleMenu(group, button), {
      size: 18,
      className: 'stack',
    });
    button.dataset.tip = `${group.label}: ${titles}`;
    button.setAttribute('aria-haspopup', 'menu');
    button.setAttribute('aria-expanded', 'false');
    return button;
  };
  const frontIcon = ({ id, panels }: PanelGroup): string => {
    // The last choice from the menu wins over the panel in the flyout, and the first panel is the
    // fallback. A choice that has since left the group is ignored.
    const front = [chosen.get(id), host.flyoutId].find(each => each && panels.includes(each));
    return panelClass(front ?? panels[0]).icon;
  };

  const toggleMenu = (group: PanelGroup, button: HTMLButtonElement): void => {
    // Has to be read before closing, since `onClose` sets `menu` to null. Otherwise a second press
    // would open the menu again instead of closing it.
    const wasOpen = menu?.group === group.id;
    menu?.handle.close();
    if (wasOpen) return;
    const handle = iconMenu({
      label: `${group.label} panels`,
      title: group.label,
      button,
      buttonToggles: true,
      back: 'ArrowRight',
      focus: 'chosen',
      place: (width, height) => besideStrip(button.getBoundingClientRect(), width, height),
      items: group.panels.map(id => {
        const { icon: iconName, title, shortcut } = panelClass(id);
        return {
          icon: iconName,
          label: title,
          shortcut: shortcutDisplay(shortcut),
          chosen: id === host.flyoutId,
          choose: () => {
            chosen.set(group.id, id);
            // The icon is changed here because `refresh` only updates the highlight and
            // `aria-expanded`.
            button.replaceChildren(icon(iconName, 18));
            host.openPanel(id);
          },
        };
      }),
      onClose: () => {
        menu = null;
      },
    });
    menu = { group: group.id, handle };
  };

  // Replaces all groups but keeps the tab stop and focus on the same panel where possible. The
  // place is remembered by panels and not by button: if `stroke` had the focus and its group
  // folds, the new stack contains `stroke` and takes over.
  const rebuild = (): void => {
    menu?.handle.close();
    const before = [...shown.keys()];
    // Looked up before the children are replaced, because an element loses focus when it is
    // removed from the document.
    const focused = before.find(button => button === document.activeElement);
    const remembered = focused ?? before.find(button => button.tabIndex === 0);
    const place = remembered && shown.get(remembered);

    shown = new Map();
    const groups = groupStripPanels(ids).map(group => {
      const buttons = collapsed.has(group.id) ? [stackButton(group)] : group.panels.map(panelButton);
      buttons.forEach((button, i) => {
        // A single button gets a copy of the group with just its own panel, so lookups by panel id
        // find that button and not its neighbors.
        shown.set(button, collapsed.has(group.id) ? group : { ...group, panels: [group.panels[i]] });
      });
      return buildElement('div.strip-group', { role: 'group', 'aria-label': group.label }, buttons);
    });
    el.replaceChildren(...groups);
    const stop = [...shown].find(([, { panels }]) => place?.panels.some(id => panels.includes(id)))?.[0];
    setTabStop([...shown.keys()], stop ?? [...shown.keys()][0]);
    // Focus moves only if it was in the strip before, so a resize doesn't take it from elsewhere.
    if (focused) (stop ?? [...shown.keys()][0])?.focus();
    refresh();
  };

  const refresh = (): void => {
    for (const [button, { panels }] of shown) {
      const active = !!host.flyoutId && panels.includes(host.flyoutId);
      button.classList.toggle('active', active);
      // Stacks are skipped because their `aria-expanded` belongs to their menu and not to the
      // flyout.
      if (!button.matches('.stack')) button.setAttribute('aria-expanded', String(active));
    }
  };

  // Measures a visible panel button along the direction of the strip. If there are only stacks or
  // nothing is laid out yet, the size is 0 and a unit of 32 is used.
  const fit = (): void => {
    const across = isCompactWindow();
    const first = [...shown.keys()].find(button => !button.matches('.stack'));
    const size = (first && (across ? first.offsetWidth : first.offsetHeight)) || 0;
    const available = across ? el.clientWidth : el.clientHeight;
    const next = collapseStripGroups(groupStripPanels(ids), available, size > 0 ? size + 2 : 32);
    // Sets of equal size with the same members need no rebuild, which would close an open menu on
    // every resize.
    if (next.size === collapsed.size && [...next].every(id => collapsed.has(id))) return;
    collapsed = next;
    rebuild();
  };
  const fitSoon = oncePerFrame(fit);
  window.addEventListener('resize', fit, { signal });
  new ResizeObserver(fitSoon).observe(el);

  return {
    el,
    get ids() {
      return ids;
    },
    setIds(next) {
      // Copied, so that later changes to the caller's array don't alter the strip.
      ids = [...next];
      rebuild();
      fitSoon();
    },
    fit,
    refresh,
    buttonOf: id => [...shown].find(([, { panels }]) => panels.includes(id))?.[0] ?? null,
  };
}

/** Returns the position of a menu to the left of its button, or above it if the strip is at the bottom. */
function besideStrip(button: DOMRect, width: number, height: number): { left: number; top: number } {
  // Keeps 4 pixels to the button and to the far window edge. In a window 400 wide, a menu of 180
  // starts at 216 at most.
  return isCompactWindow()
    ? { left: Math.min(button.left, window.innerWidth - width - 4), top: button.top - height - 4 }
    : { left: button.left - width - 4, top: Math.min(button.top, window.innerHeight - height - 4) };
}

/** Formats a shortcut for `aria-keyshortcuts`. */
function ariaShortcut(shortcut: string): string {
  // `Mod+K` becomes `Meta+K` on a Mac and `Control+K` elsewhere.
  return shortcut.replace('Mod', IS_MAC ? 'Meta' : 'Control');
}
