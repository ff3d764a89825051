/*
 * Defines the pattern commands and when they are available: making and editing a pattern only
 * outside pattern editing; finishing, canceling and saving a copy only during it. The work itself
 * is in two modules that load when a command first runs, so only the conditions are needed up
 * front. `patternToEdit` decides both whether a pattern can be edited and which one. Leaving
 * isolation mode is also handled here, one step at a time.
 */
import { loadOnce } from '../../../base/load-once';
import { plug } from '../../../base/plug';
import { declarePreferences } from '../../../core/document/preferences';
import { commonStyleValue } from '../../../editing/operations/apply-paint';
import { patternOfPaint } from '../../../engines/paint/pattern-definitions';
import type { App } from '../../../shell/app/app';
import type { Command } from '../../../shell/commands/command';
import { hasEditor, onEditor } from '../../../shell/commands/conditions';
import { editedPlaces } from '../../../tools/commands/edited-places';
import { editWithin, patternEditLayer } from './edit-layer';

declare module '../../../core/document/preferences' {
  interface PreferenceValues {
    /** The color of the tile's outline during pattern editing. */
    patternTileEdgeColor: string;
  }
}
// Gives the preference declared above its default value; the two keys must match.
declarePreferences({ patternTileEdgeColor: '#3c8cff' });

const editing = loadOnce(() => import('./pattern-editing'));
const dialogs = loadOnce(() => import('./pattern-dialogs'));

/**
 * Asks the document instead of `editor.patternLayerId`, so the answer doesn't depend on
 * `syncPatternEditing` having run.
 */
export const isEditingPattern = ({ editor }: App): boolean => !!editor && !!patternEditLayer(editor.doc);

const COMMANDS: readonly Command[] = [
  {
    id: 'pattern.make',
    label: 'Make',
    enabled: app => hasEditor(app) && !isEditingPattern(app),
    run: onEditor(async (editor, app) => (await editing()).makePattern(app, editor)),
  },
  {
    id: 'pattern.edit',
    label: 'Edit Pattern',
    enabled: (app, argument) => !isEditingPattern(app) && !!patternToEdit(app, argument),
    run: onEditor(async (editor, app, argument) => {
      // Looked up before the module is awaited, so a selection that changes during loading doesn't
      // change which pattern opens.
      const id = patternToEdit(app, argument);
      if (id) (await editing()).editPattern(editor, id);
    }),
  },
  {
    id: 'pattern.tileEdgeColor',
    label: 'Tile Edge Color...',
    // Needs no editor, since the color is a preference and not part of a document.
    run: async app => (await dialogs()).askTileEdgeColor(app),
  },
  {
    id: 'pattern.done',
    label: 'Done',
    enabled: isEditingPattern,
    run: onEditor(async (editor, app) => (await editing()).finishPatternEditing(app, editor)),
  },
  {
    id: 'pattern.cancel',
    label: 'Cancel Pattern Editing',
    enabled: isEditingPattern,
    run: onEditor(async (editor, app) => (await editing()).cancelPatternEditing(app, editor)),
  },
  {
    id: 'pattern.saveCopy',
    label: 'Save a Copy...',
    enabled: isEditingPattern,
    run: onEditor(async (editor, app) => (await dialogs()).saveCopyAs(app, editor)),
  },
];

/**
 * Registers the pattern commands. Exit Isolation Mode first goes from a nested group to the pattern, then
 * ends pattern editing.
 */
export function registerPatternCommands(app: App): void {
  app.commands.register(COMMANDS);
  app.own(
    plug(editedPlaces, {
      is: 'pattern',
      // Calls `further` if no pattern is edited here, which leaves the step to other kinds of
      // edited places.
      leave({ editor, commands }, further) {
        const layer = editor && patternEditLayer(editor.doc);
        if (!layer) return further();
        const { isolation, doc } = editor;
        // Nothing nested is open, so leaving means finishing the pattern.
        if (!isolation || isolation === layer.id) return commands.run('pattern.done');
        const inner = editWithin(doc, layer);
        // From a group inside a symbol that is edited within the pattern, this goes back to the
        // symbol. From any other nested place it goes straight to the pattern's layer, skipping
        // groups in between.
        editor.isolation = inner && doc.isAncestor(inner, isolation) ? inner : layer.id;
        editor.isolationLeaf = null;
        editor.clearSelection();
        editor.emit('isolation');
        editor.invalidate();
      },
    }),
  );
}

/**
 * Returns the id of the pattern in `argument`, otherwise that of the selected swatch or of the selection's
 * paint.
 */
function patternToEdit({ editor, selectedSwatches }: App, argument?: unknown): string | null {
  if (!editor) return null;
  const { doc } = editor;
  const named = (argument as { patternId?: string } | null | undefined)?.patternId;
  // An id passed explicitly is final: if no pattern is found for it, the result is null, not the
  // pattern of the selection.
  if (named) return patternOfPaint(doc, { type: 'pattern', id: named })?.id ?? null;
  const swatches = selectedSwatches?.() ?? [];
  // Counts only if exactly one swatch is selected; with two, the selected objects decide.
  const chosen = swatches.length === 1 && patternOfPaint(doc, swatches[0].paint);
  if (chosen) return chosen.id;
  if (!editor.hasSelection()) return null;
  const focus = editor.focusPaint;
  // Tries the focused paint first: with the focus on the stroke, the stroke's pattern wins and the
  // fill is the fallback.
  for (const key of [focus, focus === 'fill' ? 'stroke' : 'fill'] as const) {
    const paint = commonStyleValue(editor, key);
    // If the selected objects differ in this paint, it is passed over and the other one is tried.
    const pattern = paint && paint !== 'mixed' && patternOfPaint(doc, paint);
    if (pattern) return pattern.id;
  }
  return null;
}
