/*
 * Carries preference values from the store to where they take effect: CSS properties of the page,
 * the shared unit options, each open editor and, for grid and units, the active document. A change
 * is stored first and then applied, because the later steps read the store again. Applying to the
 * page ends by refreshing the views, rulers and dock. An editor can be brought up to date
 * repeatedly, except for its alignment guides, which are set once.
 */
import type { NodePatch } from '../core/document/node';
import type { Preferences, PreferenceValues } from '../core/document/preferences';
import { unitOptions } from '../core/document/units';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import { applyTheme } from '../shell/app/themes';
import { guideColorValue } from './guide-colors';

/** Stores preferences and applies them to the page and all open documents. */
export function applyPreferenceValues(app: App, values: Partial<PreferenceValues>): void {
  // All values are written before any is applied, so no step below sees a mix of old and new ones.
  for (const [key, value] of Object.entries(values))
    app.prefs.set(key as keyof PreferenceValues, value as never);
  if (values.theme !== undefined) applyTheme(values.theme);
  if (app.editor) applyToDocument(app.editor, values, app.prefs);
  applyPreferencesToPage(app);
}

/** Applies grid and units to the document, unless it is read-only. */
function applyToDocument({ doc }: Editor, values: Partial<PreferenceValues>, prefs: Preferences): void {
  if (doc.readOnly) return;
  const { grid, units } = doc.root;
  // Each value comes from the change, else from the document's grid, else from the store. Changing
  // just the subdivisions thus keeps the document's own spacing.
  const {
    gridSpacing: spacing = grid?.spacing ?? prefs.get('gridSpacing'),
    gridSubdivisions: subdivisions = grid?.subdivisions ?? prefs.get('gridSubdivisions'),
  } = values;
  const isGridChanged = 'gridSpacing' in values || 'gridSubdivisions' in values;
  const patch: NodePatch = {};
  // A spacing of 0 is ignored. `grid.subdivisions` can be read without a check, since it is
  // reached only if the spacing equals that of an existing grid.
  if (isGridChanged && spacing && (spacing !== grid?.spacing || subdivisions !== grid.subdivisions))
    patch.grid = { ...grid, spacing, subdivisions };
  if (values.units && values.units !== units) patch.units = values.units;
  // With an empty patch no transaction starts, so unchanged values don't touch the undo history.
  if (Object.keys(patch).length) doc.transact('Preferences', () => doc.updateRoot(patch));
}

/** Applies the stored preferences to the whole window. */
export function applyPreferencesToPage(app: App): void {
  const { prefs } = app;
  const { style, dataset } = document.documentElement;
  // An empty string removes the property, so the style sheet's own color applies. This happens for
  // the default name and for a name that is no color: 'cyan' gives '' for guides, 'red' gives
  // '#ff4f4f'.
  const colorUnless = (key: 'guideColor' | 'alignmentGuideColor' | 'gridColor', own: string) =>
    prefs.get(key) === own ? '' : guideColorValue(prefs.get(key), '');
  style.setProperty('--guide-color', colorUnless('guideColor', 'cyan'));
  style.setProperty('--guide-style', prefs.get('guideStyle') === 'dots' ? 'dots' : '');
  style.setProperty('--alignment-guide-color', colorUnless('alignmentGuideColor', 'magenta'));
  style.setProperty('--grid-color', colorUnless('gridColor', 'default'));
  style.setProperty('--pasteboard', prefs.get('canvasColor') === 'white' ? '#ffffff' : '');
  if (!prefs.get('showTooltips')) dataset.tooltips = 'off';
  else delete dataset.tooltips;
  // This object is shared by the whole window, so the setting affects each place that reads units
  // through it.
  unitOptions.bareUnit = prefs.get('bareNumbersArePoints') ? 'pt' : null;

  for (const editor of app.editors) applyPreferencesToEditor(app, editor);
  // Must follow the changes of the style properties above, so that the views refresh with the new
  // colors.
  for (const view of app.views.values()) view.refreshColors();
  app.rulers.refresh();
  app.dock.update();
}

/** Editors that already have the initial setting for alignment guides. */
const introduced = new WeakSet<Editor>();

/**
 * Applies the settings that belong to one editor. It runs again on each change of preferences and
 * whenever the editor becomes active, so it must not reset what the user has switched in the
 * meantime.
 */
export function applyPreferencesToEditor({ prefs }: App, editor: Editor): void {
  const levels = prefs.get('undoLevels');
  // Values below 1 leave the present limit in place.
  if (levels >= 1) editor.doc.historyLimit = Math.round(levels);
  const gridInFront = !prefs.get('gridsInBack');
  // An unset option counts as false, and an equal one isn't set again.
  if (!!editor.viewOptions.gridInFront !== gridInFront) editor.setViewOption('gridInFront', gridInFront);
  // The preference is only a starting value: from the second call on, the editor keeps its own
  // choice of alignment guides.
  if (introduced.has(editor)) return;
  introduced.add(editor);
  if (!prefs.get('alignmentGuides') && editor.viewOptions.alignmentGuides)
    editor.setViewOption('alignmentGuides', false);
}
