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

/** The tools that the tool bar shows; null stands for all there are. */
export function visibleToolSet(app: App): Set<string> | null {
  switch (toolbarSet(app)) {
    case 'basic':
      return new Set(BASIC_TOOLS);
    case 'custom': {
      const hidden = app.prefs.get('toolbarHidden');
      return new Set([...app.toolClasses.keys()].filter(id => !hidden.includes(id)));
    }
    default:
      return null;
  }
}

/** Has the tool bar show what the chosen set holds. */
export function applyToolbarFilter(app: App): void {
  const visible = visibleToolSet(app);
  app.toolbarFilter = visible && (id => visible.has(id));
  app.toolbar.rebuild();
}

export function setToolbarSet(app: App, set: ToolSet): void {
  app.prefs.set('toolbarSet', set);
  applyToolbarFilter(app);
}

/** Adds a tool to the tool bar or takes it out. What the bar shows then becomes the user's own set. */
export function setToolVisible(app: App, toolId: string, show: boolean): void {
  const all = [...app.toolClasses.keys()];
  const visible = visibleToolSet(app) ?? new Set(all);
  if (show) visible.add(toolId);
  else visible.delete(toolId);
  app.prefs.set(
    'toolbarHidden',
    all.filter(id => !visible.has(id)),
  );
  setToolbarSet(app, 'custom');
}
