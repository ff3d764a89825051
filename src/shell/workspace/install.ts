/*
 * Connects views, windows, workspaces and custom toolbars to the app by registering commands, menu
 * sources and event listeners. The window arrangement is restored when the app emits `started`,
 * and the custom toolbars are synced again on `complete`. The menu sources are functions that
 * compute their entries from the current workspaces and toolbars at each call.
 */
import { loadOnce } from '../../base/load-once';
import type { App } from '../app/app';
import type { MenuSpec } from '../commands/menu-types';
import { followFullScreen } from '../views/screen-modes';
import { installViewCommands } from '../views/view-mode-commands';
import { customToolbars, openCustomToolbars } from './custom-toolbars';
import { installDocumentWindows } from './document-windows';
import { setControlBarVisible } from './show-control-bar';
import { installToolbarDragDrop, showToolDrawer } from './tool-drawer';
import { applyToolbarFilter } from './tool-sets';
import { WINDOW_COMMANDS } from './window-commands';
import {
  applyWorkspace,
  currentWorkspaceKey,
  findWorkspace,
  savedKey,
  savedWorkspaces,
  setToolbarVisible,
} from './workspaces';

const dialogs = loadOnce(() => import('./toolbar-dialogs'));

/** Installs the commands for views, windows and workspaces. */
export function installViewAndWindow(app: App): void {
  installViewCommands(app);
  app.commands.register(WINDOW_COMMANDS);
  app.menuSources.set('workspaces', savedWorkspacesMenu);
  app.openToolDrawer = () => showToolDrawer(app);
  installDocumentWindows(app);
  followFullScreen(app);
  app.on('started', () => restoreArrangement(app));
}

/**
 * Restores the arrangement of the window. The layout of the dock comes from its workspace, all else from the
 * preferences.
 */
function restoreArrangement(app: App): void {
  const { prefs } = app;
  // Only switches the bar on; a false preference changes nothing here, unlike the toolbar below,
  // which is set either way.
  if (prefs.get('controlBar')) setControlBarVisible(app, true);
  applyToolbarFilter(app);
  setToolbarVisible(app, prefs.get('toolbarVisible'));
  const key = currentWorkspaceKey(app);
  // Both `essentials` and a key for which no workspace is found leave the dock's layout as it is.
  const workspace = key === 'essentials' ? null : findWorkspace(app, key);
  if (workspace) app.dock.setLayout(workspace);
  installToolbarDragDrop(app);
}

function savedWorkspacesMenu(app: App): MenuSpec[] {
  return savedWorkspaces(app).map(workspace => {
    const key = savedKey(workspace.name);
    return {
      label: workspace.name,
      choice: true,
      checked: currentWorkspaceKey(app) === key,
      run: () => applyWorkspace(app, workspace, key),
    };
  });
}

export function installCustomToolbars(app: App): void {
  app.commands.register([
    {
      id: 'window.toolbar.new',
      label: 'New Toolbar...',
      run: async app => (await dialogs()).newToolbar(app),
    },
    {
      id: 'window.toolbar.manage',
      label: 'Manage Toolbars...',
      enabled: () => customToolbars(app).length > 0,
      run: async app => (await dialogs()).manageToolbars(app),
    },
  ]);
  app.menuSources.set('toolbars', toolbarsMenu);
  const open = openCustomToolbars(app);
  // The entries of toolbarsMenu call setVisible on this object, so it has to be set before one of
  // them is run.
  app.customToolbars = open;
  // Features that are installed later add more tools.
  app.on('complete', open.sync);
}

function toolbarsMenu(app: App): MenuSpec[] {
  return [
    'window.toolbar.advanced',
    'window.toolbar.basic',
    '-',
    ...customToolbars(app).map(({ id, name, visible }) => ({
      label: name,
      checked: visible !== false,
      // A missing `visible` counts as shown: the entry is checked, and running it passes false,
      // which hides the toolbar. If `visible` is false, the entry is unchecked and passes true.
      run: () => app.customToolbars!.setVisible(id, visible === false),
    })),
    '-',
    'window.toolbar.new',
    'window.toolbar.manage',
    '-',
    'window.toolbar.edit',
  ];
}
