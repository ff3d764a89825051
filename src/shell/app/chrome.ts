import { PointerInput } from '../../core/editor/pointer-input';
import { menuBar } from '../commands/menu-bar';
import { MENUBAR, type Menu } from '../commands/menu-bar-table';
import { menuItems } from '../commands/menu-items';
import { popupMenu } from '../commands/popup-menu';
import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import { installTooltips } from '../ui/notices/tooltips';
import { scrollByWheel } from '../ui/scroll-across';
import { iconButton } from '../ui/small-controls';
import { createRulers } from '../views/rulers';
import type { Dock, Rulers, StatusBar, Toolbar } from '../workspace/chrome-types';
import { createDock } from '../workspace/dock';
import { createStatusBar } from '../workspace/status-bar';
import { createToolbar } from '../workspace/tool-bar';
import type { App } from './app';
import { keepTabInView } from './document-tabs';
import { THEME_CHOICES } from './themes';
import './window.css';

/** The parts of the window around the canvas. Available once the `App` has started. */
export interface AppChrome {
  topbar: HTMLElement;
  menubar: HTMLElement;
  titleEl: HTMLElement;
  themeBtn: HTMLButtonElement;
  accountEl: HTMLElement;
  toolbar: Toolbar;
  tabsEl: HTMLElement;
  /** Contains the canvases of all open documents and has the keyboard focus for them. */
  canvasHost: HTMLElement;
  /** A text description of the selection, for screen readers. */
  canvasDesc: HTMLElement;
  /** Contains the canvas and the rulers. */
  canvasWrap: HTMLElement;
  rulers: Rulers;
  isolationBar: HTMLElement;
  /** The task bar beside the selection, filled by the code in `taskbar/`. */
  taskbar: HTMLElement;
  home: HTMLElement;
  statusbar: StatusBar;
  docArea: HTMLElement;
  dock: Dock;
  workspace: HTMLElement;
  toastHost: HTMLElement;
  input: PointerInput;
}

/** Builds the window and replaces the loading screen. */
export function buildChrome(app: App): void {
  app.topbar = buildTopBar(app);
  app.toolbar = createToolbar(app);
  buildCanvas(app);
  app.isolationBar = buildElement(
    'div.isolation-bar',
    { hidden: true },
    iconButton('chevron-left', 'Exit Isolation Mode', () => app.commands.run('object.exitIsolation'), {
      shortcut: 'Esc',
    }),
    buildElement('span.isolation-path'),
  );
  app.taskbar = buildElement('div.taskbar', { role: 'toolbar', 'aria-label': 'Task bar', hidden: true });
  app.home = buildElement('div.home', { role: 'region', 'aria-label': 'Start screen', hidden: true });
  app.statusbar = createStatusBar(app);
  app.docArea = buildElement(
    'main#main.doc-area',
    { tabindex: '-1' },
    app.tabsEl,
    buildElement('div.canvas-stack', app.canvasWrap, app.isolationBar, app.taskbar, app.home),
    app.statusbar.el,
    app.canvasDesc,
  );
  app.dock = createDock(app);
  for (const panel of app.panelClasses) app.dock.register(panel);
  app.workspace = buildElement('div.workspace', app.toolbar.el, app.docArea, app.dock.el);
  app.toastHost = buildElement('div.toasts', { role: 'status', 'aria-live': 'polite' });
  app.root.replaceChildren(app.topbar, app.workspace, app.toastHost);
  app.root.classList.toggle('dock-closed', !app.dockOpen);
  app.root.classList.toggle('no-doc', !app.editor);
  app.input = new PointerInput(app, app.canvasHost, app.ended);
  app.dock.start();
  app.renderAccount();
  keepTabInView(app);
  installTooltips(document, app.ended);
}

function buildTopBar(app: App): HTMLElement {
  app.menubar = buildMenuBar(app);
  app.titleEl = buildElement('h1.app-title', 'Tessary');
  app.accountEl = buildElement('div.account');
  app.themeBtn = iconButton('monitor', 'Theme', () => openThemeMenu(app));
  app.themeBtn.setAttribute('aria-haspopup', 'menu');
  const menuButton: HTMLElement = buildElement(
    'button.compact-menu',
    {
      type: 'button',
      'aria-haspopup': 'menu',
      onclick: () => app.whenComplete(() => app.showMenuAt(menuButton, [...MENUBAR], 'Menu')),
    },
    icon('ellipsis-vertical', 16),
    'Menu',
  );
  const keyless = { className: 'keyless' };
  const undo = iconButton('undo', 'Undo', () => app.commands.run('edit.undo'), keyless);
  const redo = iconButton('redo', 'Redo', () => app.commands.run('edit.redo'), keyless);
  return buildElement(
    'header.topbar',
    { 'data-tip-below': true },
    iconButton('home', 'Home', () => app.showHome()),
    app.menubar,
    menuButton,
    app.titleEl,
    buildElement('div.topbar-right', undo, redo, app.themeBtn, app.accountEl),
  );
}

/** Builds the menu bar without empty menus. Until all features are installed, it contains all menus. */
function buildMenuBar(app: App): HTMLElement {
  const isFilled = ({ submenu }: Menu) => !app.isComplete || menuItems(app, submenu).length > 0;
  return menuBar(app, MENUBAR.filter(isFilled));
}

/** Removes menus that are still empty. */
export function refreshMenuBar(app: App): void {
  if (MENUBAR.every(({ submenu }) => menuItems(app, submenu).length > 0)) return;
  const { menubar } = app;
  app.menubar = buildMenuBar(app);
  menubar.replaceWith(app.menubar);
}

function openThemeMenu(app: App): void {
  const { left, bottom } = app.themeBtn.getBoundingClientRect();
  const entries = THEME_CHOICES.map(({ value }) => `theme.${value}`);
  popupMenu(app, menuItems(app, entries), {
    x: left - 120,
    y: bottom + 4,
    anchor: app.themeBtn,
    label: 'Theme',
  });
}

function buildCanvas(app: App): void {
  app.tabsEl = buildElement('div.tabs', { role: 'toolbar', 'aria-label': 'Open documents', hidden: true });
  scrollByWheel(app.tabsEl);
  app.canvasDesc = buildElement('p#canvas-desc.sr-only', 'No selection');
  app.canvasHost = buildElement('div.canvas-host', {
    tabindex: '0',
    role: 'application',
    'aria-roledescription': 'vector canvas',
    'aria-label': 'Canvas',
    'aria-describedby': 'canvas-desc',
  });
  app.canvasWrap = buildElement('div.canvas-wrap', app.canvasHost);
  app.rulers = createRulers(app, app.canvasWrap);
}
