import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../app/app';

export type ToolSet = 'basic' | 'advanced' | 'custom';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    toolbarSet: ToolSet;
    /** The tools that are hidden in the custom set. */
    toolbarHidden: string[];
  }
}
declarePreferences({ toolbarSet: 'advanced', toolbarHidden: [] });

export const BASIC_TOOLS: readonly string[] = (
  'selection direct-selection lasso magic-wand pen curvature pencil paintbrush sketch-shape eraser scissors ' +
  'rectangle ellipse polygon star line type area-type type-on-path rotate reflect scale width free-transform ' +
  'shape-builder gradient eyedropper blend artboard hand rotate-view zoom comment'
).split(' ');

export function toolbarSet(app: App): ToolSet {
  return app.prefs.get('toolbarSet');
}

/** Returns true if the current tool set contains a tool. */
export function isInToolbar(app: App, toolId: string): boolean {
  switch (toolbarSet(app)) {
    case 'basic':
      return BASIC_TOOLS.includes(toolId);
    case 'custom':
      return !app.prefs.get('toolbarHidden').includes(toolId);
    default:
      return true;
  }
}

/** Rebuilds the toolbar with the current tool set. The filter also applies to tools registered later. */
export function applyToolbarFilter(app: App): void {
  app.toolbarFilter = id => isInToolbar(app, id);
  app.toolbar.rebuild();
}

export function setToolbarSet(app: App, set: ToolSet): void {
  app.prefs.set('toolbarSet', set);
  applyToolbarFilter(app);
}

/** Adds a tool to the toolbar or removes it. Switches to the custom set, based on the visible tools. */
export function setToolVisible(app: App, toolId: string, show: boolean): void {
  const hidden = [...app.toolClasses.keys()].filter(id => (id === toolId ? !show : !isInToolbar(app, id)));
  app.prefs.set('toolbarHidden', hidden);
  setToolbarSet(app, 'custom');
}
