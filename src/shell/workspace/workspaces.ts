import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../app/app';
import type { DockLayout } from './chrome-types';
import { setControlBarVisible } from './show-control-bar';
import { setToolbarSet, type ToolSet, toolbarSet } from './tool-sets';

/** A named arrangement of panels, tools and bars. */
export interface Workspace extends DockLayout {
  name: string;
  toolbar?: ToolSet;
  /** The tools that are hidden in the custom set. If undefined, the current ones are kept. */
  toolbarHidden?: string[];
  controlBar?: boolean;
  /** `toolbarVisible` and `dockOpen` default to true. */
  toolbarVisible?: boolean;
  dockOpen?: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    workspace: string;
    /** The workspaces that the user has saved. */
    workspaces: Workspace[];
    /** False if the toolbar is hidden. */
    toolbarVisible: boolean;
  }
}
declarePreferences({ workspace: 'essentials', workspaces: [], toolbarVisible: true });

function workspace(
  name: string,
  dock: string,
  strip: string,
  active: string,
  toolbar: ToolSet,
  controlBar = false,
): Workspace {
  return { name, dock: dock.split(' '), strip: strip.split(' '), active, toolbar, controlBar };
}

/** In the order of the Workspace menu. */
export const BUILTIN_WORKSPACES: Readonly<Record<string, Workspace>> = {
  automation: workspace(
    'Automation',
    'properties actions layers',
    'variables history links documentInfo swatches color',
    'actions',
    'advanced',
  ),
  essentials: workspace(
    'Standard',
    'properties layers',
    'color swatches stroke gradient transparency appearance align pathfinder character paragraph',
    'properties',
    'advanced',
  ),
  classic: workspace(
    'Classic',
    'properties layers swatches',
    'color stroke gradient transparency appearance graphicStyles align transform pathfinder character ' +
      'paragraph navigator info artboards',
    'properties',
    'advanced',
    true,
  ),
  gettingStarted: workspace(
    'Getting Started',
    'properties layers',
    'swatches color libraries',
    'properties',
    'basic',
  ),
  layout: workspace(
    'Layout',
    'properties layers artboards',
    'align transform character paragraph characterStyles paragraphStyles swatches color stroke info navigator',
    'artboards',
    'advanced',
    true,
  ),
  painting: workspace(
    'Painting',
    'properties swatches color',
    'brushes gradient transparency appearance graphicStyles stroke layers navigator',
    'color',
    'basic',
  ),
  printing: workspace(
    'Printing and Proofing',
    'properties layers separations',
    'attributes flattenerPreview documentInfo links swatches color artboards',
    'properties',
    'advanced',
    true,
  ),
  tracing: workspace(
    'Tracing',
    'properties traceImage layers',
    'navigator color swatches stroke transparency pathfinder',
    'traceImage',
    'advanced',
  ),
  typography: workspace(
    'Typography',
    'properties character paragraph',
    'characterStyles paragraphStyles glyphs openType tabs layers swatches color align',
    'character',
    'advanced',
    true,
  ),
  web: workspace(
    'Web',
    'properties layers assetExport',
    'swatches color align transform info artboards symbols svgInteractivity navigator',
    'properties',
    'advanced',
    true,
  ),
};

const SAVED = 'saved:';

export const savedKey = (name: string): string => SAVED + name;

export function savedWorkspaces({ prefs }: App): readonly Workspace[] {
  return prefs.get('workspaces');
}

export function currentWorkspaceKey({ prefs }: App): string {
  return prefs.get('workspace');
}

export function findWorkspace(app: App, key: string): Workspace | null {
  if (key.startsWith(SAVED))
    return savedWorkspaces(app).find(({ name }) => name === key.slice(SAVED.length)) ?? null;
  return Object.hasOwn(BUILTIN_WORKSPACES, key) ? BUILTIN_WORKSPACES[key] : null;
}

/** Returns the current arrangement of the window. */
export function captureWorkspace(app: App, name: string): Workspace {
  const { prefs } = app;
  return {
    name,
    ...app.dock.getLayout(),
    toolbar: toolbarSet(app),
    toolbarHidden: prefs.get('toolbarHidden'),
    controlBar: prefs.get('controlBar'),
    toolbarVisible: prefs.get('toolbarVisible'),
    dockOpen: app.dockOpen,
  };
}

/** Applies a workspace. It can open the dock, but never closes it. */
export function applyWorkspace(app: App, workspace: Workspace, key: string): void {
  const { prefs, root } = app;
  app.dock.setLayout(workspace);
  if (workspace.toolbarHidden) prefs.set('toolbarHidden', workspace.toolbarHidden);
  setToolbarSet(app, workspace.toolbar ?? 'advanced');
  setControlBarVisible(app, !!workspace.controlBar);
  setToolbarVisible(app, workspace.toolbarVisible !== false);
  if (workspace.dockOpen !== false && !app.dockOpen) app.setDockOpen(true);
  root.classList.remove('hide-panels', 'hide-dock');
  prefs.set('workspace', key);
  app.refreshChrome();
}

/** Restores the current workspace, or the standard one if it no longer exists. */
export function resetWorkspace(app: App): void {
  const key = currentWorkspaceKey(app);
  const current = findWorkspace(app, key);
  if (current) applyWorkspace(app, current, key);
  else applyWorkspace(app, BUILTIN_WORKSPACES.essentials, 'essentials');
  app.dock.closeFlyout();
}

export function setToolbarVisible(app: App, visible: boolean): void {
  app.prefs.set('toolbarVisible', visible);
  app.root.classList.toggle('hide-toolbar', !visible);
}
