import { loadOnce } from '../../base/load-once';
import type { App } from '../app/app';
import type { Command } from '../commands/command';
import { nextScreenMode, type ScreenMode, setScreenMode } from '../views/screen-modes';
import {
  cascadeWindows,
  floatingWindows,
  floatWindows,
  openNewWindow,
  setArrangement,
} from './document-windows';
import { setControlBarVisible } from './show-control-bar';
import { showToolDrawer } from './tool-drawer';
import { setToolbarSet, toolbarSet } from './tool-sets';
import {
  applyWorkspace,
  BUILTIN_WORKSPACES,
  currentWorkspaceKey,
  findWorkspace,
  resetWorkspace,
  setToolbarVisible,
} from './workspaces';

const dialogs = loadOnce(() => import('./workspace-dialogs'));

const floats = (app: App, editor = app.editor): boolean => !!editor && floatingWindows(app).has(editor);
const isArranged = (app: App): boolean =>
  (app.arrangement ?? 'tabs') !== 'tabs' || floatingWindows(app).size > 0;

const screenMode = (mode: ScreenMode, label: string): Command => ({
  id: `window.screenMode.${mode}`,
  label,
  choice: true,
  checked: app => (app.screenMode ?? 'normal') === mode,
  run: app => setScreenMode(app, mode),
});

export const WINDOW_COMMANDS: readonly Command[] = [
  ...Object.entries(BUILTIN_WORKSPACES).map(
    ([key, workspace]): Command => ({
      id: `window.workspace.${key}`,
      label: workspace.name,
      choice: true,
      checked: app => currentWorkspaceKey(app) === key,
      run: app => applyWorkspace(app, workspace, key),
    }),
  ),
  {
    id: 'window.workspace.new',
    label: 'New Workspace...',
    run: async app => (await dialogs()).newWorkspaceDialog(app),
  },
  {
    id: 'window.workspace.manage',
    label: 'Manage Workspaces...',
    run: async app => (await dialogs()).manageWorkspacesDialog(app),
  },
  {
    id: 'window.resetWorkspace',
    label: app => `Reset ${findWorkspace(app, currentWorkspaceKey(app))?.name ?? 'Standard'}`,
    run: resetWorkspace,
  },
  {
    id: 'window.toolbar.basic',
    label: 'Basic',
    choice: true,
    checked: app => toolbarSet(app) === 'basic',
    run: app => setToolbarSet(app, 'basic'),
  },
  {
    id: 'window.toolbar.advanced',
    label: 'Advanced',
    choice: true,
    checked: app => toolbarSet(app) === 'advanced',
    run: app => setToolbarSet(app, 'advanced'),
  },
  {
    id: 'window.toolbar.edit',
    label: 'Edit Toolbar...',
    run: app => showToolDrawer(app),
  },
  {
    id: 'window.toolbar',
    label: 'Tools',
    checked: ({ prefs }) => prefs.get('toolbarVisible'),
    run: app => setToolbarVisible(app, !app.prefs.get('toolbarVisible')),
  },
  {
    id: 'window.controlBar',
    label: 'Control',
    checked: ({ prefs }) => prefs.get('controlBar'),
    run: app => setControlBarVisible(app, !app.prefs.get('controlBar')),
  },
  {
    id: 'window.newWindow',
    label: 'New Window',
    enabled: app => app.editor,
    run: app => openNewWindow(app),
  },
  {
    id: 'window.arrange.cascade',
    label: 'Cascade',
    enabled: app => app.editors.length > 0,
    run: cascadeWindows,
  },
  {
    id: 'window.arrange.tile',
    label: 'Tile',
    enabled: app => app.editors.length > 1,
    checked: app => app.arrangement === 'tile' && !floatingWindows(app).size,
    run: app => setArrangement(app, 'tile'),
  },
  {
    id: 'window.arrange.float',
    label: 'Float in Window',
    enabled: app => app.editor && !floats(app),
    run: app => floatWindows(app, [app.editor!]),
  },
  {
    id: 'window.arrange.floatAll',
    label: 'Float All in Windows',
    enabled: app => app.editors.some(editor => !floats(app, editor)),
    run: app => floatWindows(app, app.editors),
  },
  {
    id: 'window.arrange.consolidate',
    label: 'Consolidate All Windows',
    enabled: isArranged,
    run: app => setArrangement(app, 'tabs'),
  },
  screenMode('normal', 'Normal Screen Mode'),
  screenMode('menu', 'Full Screen with Menu Bar'),
  screenMode('full', 'Full Screen Mode'),
  {
    id: 'window.screenMode',
    label: 'Change Screen Mode',
    shortcut: 'F',
    run: app => setScreenMode(app, nextScreenMode(app)),
  },
];
