import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../app/app';

export type ToolSet = 'basic' | 'advanced' | 'custom';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    toolbarSet: ToolSet;
    /** The tools that the custom set leaves out. */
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

/** Whether the tool bar has a place for a tool. */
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

/** Has the tool bar show what the chosen set holds, of the tools that are still to come, too. */
export function applyToolbarFilter(app: App): void {
  app.toolbarFilter = id => isInToolbar(app, id);
  app.toolbar.rebuild();
}

export function setToolbarSet(app: App, set: ToolSet): void {
  app.prefs.set('toolbarSet', set);
  applyToolbarFilter(app);
}

/** Adds a tool to the tool bar or takes it out. What the bar shows then becomes the user's own set. */
export function setToolVisible(app: App, toolId: string, show: boolean): void {
  const hidden = [...app.toolClasses.keys()].filter(id => (id === toolId ? !show : !isInToolbar(app, id)));
  app.prefs.set('toolbarHidden', hidden);
  setToolbarSet(app, 'custom');
}
