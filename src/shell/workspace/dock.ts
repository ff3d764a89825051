/*
 * Builds the dock and keeps track of where each panel is. A panel is created once, and its single
 * element moves between the tab area and the flyout. `active` names the shown tab and `flyoutId`
 * the panel in the flyout, which holds one at a time. Panels are registered first, then `start`
 * shows a tab; panels that arrive later go through `add`, which applies the remembered layout
 * again. Updates reach visible panels at intervals, and at once before the user touches the dock.
 */
import type { App } from '../app/app';
import { isCompactWindow } from '../app/compact-window';
import { refreshNow } from '../app/editor-events';
import { followInTime } from '../app/follow-in-time';
import type { MenuHandle } from '../commands/popup-menu';
import type { Panel, PanelClass } from '../panels/panel';
import { buildElement } from '../ui/build-element';
import { lastInput } from '../ui/last-input';
import { scrollAcross } from '../ui/scroll-across';
import { iconButton } from '../ui/small-controls';
import { setTabStop, stepFocus } from '../ui/tab-stop';
import type { Dock, DockLayout } from './chrome-types';
import { panelStrip } from './panel-strip';
import './dock.css';

/** While a transaction is open, the panels are updated at this interval, in milliseconds. */
const LIVE_UPDATE = 150;

/** Creates the dock: some panels are tabs, all others are buttons in a strip that open them in a flyout. */
export function createDock(app: App): Dock {
  const panels = new Map<string, Panel>();
  // Panels outlive documents, so each one is told to let go of an editor that was closed.
  app.on('closed', editor => {
    for (const panel of panels.values()) panel.forget(editor);
  });
  const tabs = new Map<string, HTMLButtonElement>();
  let active: string = app.prefs.get('dockTab');
  let flyoutId: string | null = null;
  /** The last requested layout and tab. They can include panels that aren't registered yet. */
  let wished: Partial<DockLayout> | null = null;
  let wishedTab: string | null = active;

  const tabList = buildElement('div.dock-tabs', {
    role: 'tablist',
    'aria-label': 'Panels',
    onkeydown: event => {
      const before = document.activeElement;
      stepFocus(event, [...tabs.values()], { ArrowLeft: -1, ArrowRight: 1 });
      // Selection follows the focus: if the key moved it to another tab, that tab is clicked.
      // Other keys leave the focus where it was and choose nothing.
      if (document.activeElement !== before) (document.activeElement as HTMLElement).click();
    },
  });
  const markTabEnds = scrollAcross(tabList);
  const tabMenu = panelMenuButton(app, () => panels.get(active));
  const closeSheet = iconButton('chevron-down', 'Close panels', () => app.setDockOpen(false), {
    className: 'dock-close',
  });
  const body = buildElement('div.dock-body');

  const flyoutTitle = buildElement('h2.panel-flyout-title');
  const flyoutMenu = panelMenuButton(app, () => (flyoutId ? panels.get(flyoutId) : undefined));
  const flyoutBody = buildElement('div.panel-flyout-body');
  const flyout = buildElement(
    'div.panel-flyout',
    {
      role: 'dialog',
      tabindex: '-1',
      hidden: true,
      onkeydown: event => {
        if (event.key !== 'Escape') return;
        event.preventDefault();
        event.stopPropagation();
        closeFlyout();
      },
    },
    buildElement(
      'header.panel-flyout-head',
      flyoutTitle,
      flyoutMenu.button,
      iconButton('x', 'Close panel', () => closeFlyout()),
    ),
    flyoutBody,
  );

  const showTab = (id: string): void => {
    // Ids without a tab are ignored. `start` relies on this when there are no tabs, and `add` when
    // the wished panel is still not registered.
    if (!tabs.has(id)) return;
    active = id;
    app.prefs.set('dockTab', id);
    for (const [each, tab] of tabs) {
      const panel = panels.get(each)!;
      tab.setAttribute('aria-selected', String(each === id));
      panel.el.hidden = each !== id;
      // The element is already unhidden when the panel is told that it is shown. Among the others,
      // just those that were visible are told that they are hidden.
      if (each === id) panel.shown();
      else if (panel.visible) panel.hidden();
    }
    setTabStop([...tabs.values()], tabs.get(id));
    // Scrolling forces a layout, so wait for the next frame.
    requestAnimationFrame(() => {
      tabs.get(id)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
      markTabEnds();
    });
    tabMenu.refresh();
  };

  const choose = (id: string): void => {
    // A choice by the user ends the wait for the stored tab. Otherwise a later `add` would switch
    // away from the chosen one.
    wishedTab = null;
    showTab(id);
  };

  const addTab = (id: string): void => {
    const { el } = panels.get(id)!;
    const tab = buildElement(
      `button#tab-${id}.dock-tab`,
      { type: 'button', role: 'tab', 'aria-controls': `tabpanel-${id}`, onclick: () => choose(id) },
      titleOf(panels.get(id)!),
    );
    el.id = `tabpanel-${id}`;
    el.hidden = true;
    el.setAttribute('role', 'tabpanel');
    el.setAttribute('aria-labelledby', tab.id);
    tabs.set(id, tab);
    tabList.append(tab);
    body.append(el);
  };

  const removeTabs = (): void => {
    for (const id of tabs.keys()) {
      const panel = panels.get(id)!;
      if (panel.visible) panel.hidden();
      panel.el.remove();
      // Undoes what `addTab` did to the element. If it stayed hidden, the panel would be invisible
      // when it is opened in the flyout later.
      panel.el.hidden = false;
      for (const name of ['id', 'role', 'aria-labelledby']) panel.el.removeAttribute(name);
    }
    tabs.clear();
    tabList.replaceChildren();
  };

  const register = (PanelOfId: PanelClass): Panel => {
    const panel = new PanelOfId(app);
    const { id, placement } = PanelOfId;
    panels.set(id, panel);
    if (placement === 'dock') addTab(id);
    else strip.setIds([...strip.ids, id]);
    return panel;
  };

  const openPanel = (id: string, { focus = true } = {}): void => {
    if (tabs.has(id)) {
      // On phones, the flyout covers the tabs.
      if (isCompactWindow()) closeFlyout();
      app.setDockOpen(true);
      choose(id);
      return;
    }
    // Runs before the panel is looked up, so an unknown id also closes the flyout. It also has to
    // precede the new `flyoutId`, since it needs the old one to tell that panel it is hidden.
    closeFlyout();
    const panel = panels.get(id);
    if (!panel) return;
    flyoutId = id;
    flyoutTitle.textContent = titleOf(panel);
    flyout.setAttribute('aria-label', titleOf(panel));
    flyoutBody.replaceChildren(panel.el);
    flyout.hidden = false;
    strip.refresh();
    panel.shown();
    flyoutMenu.refresh();
    const controls = panel.el.querySelectorAll<HTMLElement>('button, input, select, [tabindex="0"]');
    // The flyout has to be visible by now, because the search rejects controls that aren't
    // rendered.
    const target = [...controls].find(isUsable);
    // After pointer input the focus stays where it is. Otherwise it goes to the first usable
    // control, or to the flyout itself if there is none.
    if (focus && !lastInput.byPointer) (target ?? flyout).focus({ preventScroll: true });
  };

  const closeFlyout = (): void => {
    if (!flyoutId) return;
    // Has to be read before the flyout is hidden, as a hidden element can lose the focus.
    const hadFocus = flyout.contains(document.activeElement);
    const id = flyoutId;
    flyoutId = null;
    panels.get(id)!.hidden();
    flyout.hidden = true;
    strip.refresh();
    // Focus that was inside moves on: to the canvas after pointer input, otherwise back to the
    // button that belongs to the panel. Focus elsewhere is left alone.
    if (hadFocus) (lastInput.byPointer ? app.canvasHost : strip.buttonOf(id))?.focus();
  };

  const setLayout = (layout: Partial<DockLayout>): void => {
    // The request is kept unfiltered, so ids that are unknown today find their place once `add`
    // registers them. A layout without an active tab leaves the earlier wish in force.
    wished = layout;
    wishedTab = layout.active ?? wishedTab;
    arrange(layout);
  };

  const arrange = (layout: Partial<DockLayout>): void => {
    closeFlyout();
    // Drops repeated ids, keeping the first of each, and ids without a registered panel.
    const known = (ids: readonly string[] = []): string[] => [...new Set(ids)].filter(id => panels.has(id));
    const docked = known(layout.dock);
    // Keeps at least one tab: the first current one, or else the first panel. This has to happen
    // before `removeTabs` empties the list.
    if (!docked.length) docked.push([...tabs.keys(), ...panels.keys()][0]);
    removeTabs();
    for (const id of docked) addTab(id);
    // The new tabs exist by now, so a panel named in both lists stays in the dock. With 'layers'
    // docked, a strip of 'layers', 'align', 'align' becomes just 'align'.
    strip.setIds(known(layout.strip).filter(id => !tabs.has(id)));
    // Prefers the requested tab, then the one shown before, then the first in the dock.
    showTab([layout.active, active].find(id => id && tabs.has(id)) ?? docked[0]);
  };

  const add = (panelClasses: readonly PanelClass[]): void => {
    // Remembered because `arrange` closes the flyout. The panel is opened again at the end without
    // taking the focus, unless it has become a tab.
    const inFlyout = flyoutId;
    const tab = wishedTab ?? active;
    for (const each of panelClasses) register(each);
    if (wished) arrange({ ...wished, active: tab });
    else if (tab !== active) showTab(tab);
    if (inFlyout && !tabs.has(inFlyout)) openPanel(inFlyout, { focus: false });
  };

  const update = followInTime(app, LIVE_UPDATE, () => {
    for (const panel of panels.values()) if (panel.visible) panel.update();
  });
  /**
   * Applies pending updates before the user interacts with a panel, which could otherwise still show and
   * change a previous selection.
   */
  const catchUp = (): void => {
    refreshNow(app);
    update.now();
  };

  const dock: Dock = {
    el: buildElement('aside.dock', { 'aria-label': 'Panels' }),
    panels,
    get flyoutId() {
      return flyoutId;
    },
    register,
    add,
    // The stored tab may belong to a panel that is missing or now sits in the strip. The first tab
    // is shown then.
    start: () => showTab(tabs.has(active) ? active : ([...tabs.keys()][0] ?? '')),
    showTab,
    openPanel,
    openPanelMenu: (id, anchor) => openPanelMenu(app, panels.get(id), anchor),
    closeFlyout,
    fitStrip: () => strip.fit(),
    // `active` can hold a stored id that has no tab, so the name alone doesn't prove that the
    // panel is open.
    isOpen: id => id === flyoutId || (id === active && tabs.has(id)),
    getLayout: () => ({ dock: [...tabs.keys()], strip: [...strip.ids], active }),
    setLayout,
    update,
  };
  // The strip needs the finished dock object, so its element is inserted afterwards.
  const strip = panelStrip(dock, app.ended);
  const head = buildElement('div.dock-head', tabList, tabMenu.button, closeSheet);
  dock.el.append(strip.el, buildElement('div.dock-main', head, body), flyout);
  // Listens in the capture phase, so panels are up to date before the handlers of their own
  // controls run.
  for (const event of ['pointerdown', 'focusin']) dock.el.addEventListener(event, catchUp, true);
  return dock;
}

/** Returns true if a control can have the focus. Focusing a disabled or hidden one has no effect. */
const isUsable = (control: HTMLElement): boolean =>
  !control.matches(':disabled, [inert] *') && control.checkVisibility({ visibilityProperty: true });

function titleOf(panel: Panel): string {
  return (panel.constructor as PanelClass).title;
}

/** Opens the menu of a panel. Returns null if it has none. */
function openPanelMenu(app: App, panel: Panel | undefined, anchor: HTMLElement): MenuHandle | null {
  panel?.ensureBuilt();
  const entries = panel?.menu() ?? [];
  return panel && entries.length ? app.showMenuAt(anchor, entries, `${titleOf(panel)} panel menu`) : null;
}

/** Creates the button for the panel menu. It is hidden if the panel has no menu. */
function panelMenuButton(
  app: App,
  panel: () => Panel | undefined,
): { button: HTMLButtonElement; refresh(): void } {
  let menu: MenuHandle | null = null;
  const button = iconButton('menu', 'Panel menu', () => {
    // `menu` still refers to the last menu after it was closed, so its presence in the page tells
    // whether this click opens or closes.
    if (menu?.el.isConnected) menu.close('toggle');
    else menu = openPanelMenu(app, panel(), button);
  });
  button.setAttribute('aria-haspopup', 'menu');
  const refresh = (): void => {
    const current = panel();
    current?.ensureBuilt();
    // Also hides the button if there is no panel at all.
    button.hidden = !current?.menu().length;
    if (!current) return;
    button.dataset.tip = `${titleOf(current)} panel menu`;
    button.setAttribute('aria-label', button.dataset.tip);
  };
  return { button, refresh };
}
