/*
 * Describes the symbol commands to the app and decides when each is enabled. The conditions run
 * synchronously on the store and selection modules, so menus can be drawn before the actions are
 * loaded. Most commands run through `act`, which waits for the actions module and then passes it
 * on with the editor, the app and the argument. Registration also plugs symbol editing into
 * `editedPlaces`, so that leaving a place steps out of nested isolation before it ends the
 * editing.
 */
import { artworkReady } from '../base/artwork-modules';
import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import { declarePreferences } from '../core/document/preferences';
import {
  isInstance,
  isSymbolSet,
  type SymbolInstance,
  type SymbolKind,
} from '../core/document/symbol-records';
import type { Editor } from '../core/editor/editor';
import { IDENTITY_MATRIX } from '../core/geometry/matrix';
import type { Point } from '../core/geometry/types';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { onEditor } from '../shell/commands/conditions';
import { editedPlaces } from '../tools/commands/edited-places';
import { editingSymbolId } from './editing/symbol-editing-mode';
import type { RegistrationCode } from './model/symbol-bounds';
import { getSymbol, symbolDefinitions, symbolEditingStack, unusedSymbols } from './model/symbol-store';
import {
  type SymbolArgument,
  selectedInstances,
  selectSymbolInstances,
  setPanelSymbols,
  symbolArtSelection,
  targetSymbol,
  targetSymbols,
} from './symbol-selection';

/**
 * Adds the two keys to the shared preference type, so `app.prefs.get` and `set` accept them with
 * the right value types. This exists for the type checker only; the values come from
 * `declarePreferences` below.
 */
declare module '../core/document/preferences' {
  interface PreferenceValues {
    /** The options of the last new symbol. */
    symbolKind: SymbolKind;
    symbolRegistration: RegistrationCode;
  }
}
// These are the options the first new symbol starts with. `newSymbol` replaces them with the
// user's last choice.
declarePreferences({ symbolKind: 'dynamic', symbolRegistration: 'cc' });

/** Wait for all artwork modules, because the actions measure instances. */
const symbolActions = loadOnce(async () => {
  await artworkReady();
  return import('./symbol-actions');
});
/**
 * Derived from the loader, so the `run` callbacks are checked against the real module without a
 * static import that would load it early.
 */
type Actions = Awaited<ReturnType<typeof symbolActions>>;

/** Creates the `run` function of a command from a symbol action. */
const act = <A>(run: (actions: Actions, editor: Editor, app: App, argument?: A) => unknown) =>
  onEditor(async (editor, app, argument) => run(await symbolActions(), editor, app, argument as A));

/**
 * Takes the argument as well as the editor, because a command can be told which symbols to act on.
 */
const hasTarget = ({ editor }: App, argument: unknown) => targetSymbols(editor, argument).length > 0;
const hasInstances = ({ editor }: App) => selectedInstances(editor).length > 0;
const hasArt = ({ editor }: App) => symbolArtSelection(editor).length > 0;
const isEditing = ({ editor }: App) => !!editingSymbolId(editor);

const COMMANDS: Command[] = [
  {
    id: 'symbol.new',
    label: 'New Symbol...',
    shortcut: 'F8',
    enabled: hasArt,
    run: act<{ direct?: boolean; name?: string }>((actions, editor, app, argument) =>
      actions.newSymbol(app, editor, argument),
    ),
  },
  {
    id: 'symbol.place',
    label: 'Place Symbol Instance',
    enabled: hasTarget,
    run: act<SymbolArgument & { point?: Point }>((actions, editor, _, argument) =>
      actions.placeSymbol(editor, targetSymbol(editor, argument), argument?.point),
    ),
  },
  {
    id: 'symbol.replace',
    label: 'Replace Symbol',
    // Needs both a symbol to switch to and instances to change.
    enabled: (app, argument) => hasTarget(app, argument) && hasInstances(app),
    run: act((actions, editor, _, argument) => actions.replaceSymbol(editor, targetSymbol(editor, argument))),
  },
  {
    id: 'symbol.breakLink',
    label: 'Break Link to Symbol',
    // Accepts the same nodes that `breakLinkToSymbol` collects. Without an editor the result is
    // undefined, which counts as disabled.
    enabled: ({ editor }) =>
      editor?.topSelection().some(id => isInstance(editor.doc.get(id)) || isSymbolSet(editor.doc.get(id))),
    run: act((actions, editor) => actions.breakLinkToSymbol(editor)),
  },
  {
    id: 'symbol.edit',
    label: 'Edit Symbol',
    // The order matters. An id in the argument wins over the selection; with nothing selected, the
    // target symbol decides; otherwise exactly one instance must be selected, not counting those
    // in symbol sets. Two selected instances therefore disable the command.
    enabled: (app, argument) => {
      const { editor } = app;
      const { id } = (argument ?? {}) as SymbolArgument;
      if (!editor) return false;
      if (id) return editor.doc.has(id);
      if (!editor.hasSelection()) return hasTarget(app, argument);
      return selectedInstances(editor, { sets: false }).length === 1;
    },
    run: act<SymbolArgument>((actions, _, app, argument) => actions.editSymbol(app, argument?.id)),
  },
  {
    id: 'symbol.exitEdit',
    label: 'Exit Symbol Editing',
    enabled: isEditing,
    run: act((actions, editor) => actions.exitSymbolEditing(editor)),
  },
  {
    id: 'symbol.reset',
    label: 'Reset Transformation',
    // One changed instance is enough. The action skips those that need no patch.
    enabled: ({ editor }) => !!editor && selectedInstances(editor).some(each => isTransformed(editor, each)),
    run: act((actions, editor) => actions.resetTransformations(editor)),
  },
  {
    id: 'symbol.duplicate',
    label: 'Duplicate Symbol',
    enabled: hasTarget,
    run: act((actions, editor, _, argument) =>
      actions.duplicateSymbols(editor, targetSymbols(editor, argument)),
    ),
  },
  {
    id: 'symbol.delete',
    label: 'Delete Symbol',
    // Disabled when any target is on the editing stack. `askToDeleteSymbols` tests this again and
    // throws, which covers calls that don't go through this condition. `editor!` is evaluated only
    // after `hasTarget` has found a symbol.
    enabled: (app, argument) => {
      const { editor } = app;
      const told = targetSymbols(editor, argument);
      return hasTarget(app, argument) && !symbolEditingStack(editor!.doc).some(({ id }) => told.includes(id));
    },
    run: act((actions, editor, app, argument) =>
      actions.askToDeleteSymbols(app, editor, targetSymbols(editor, argument)),
    ),
  },
  {
    id: 'symbol.options',
    label: 'Symbol Options...',
    enabled: hasTarget,
    run: act((actions, editor, app, argument) =>
      actions.symbolOptions(app, editor, targetSymbol(editor, argument)),
    ),
  },
  {
    id: 'symbol.redefine',
    label: 'Redefine Symbol',
    // Stays disabled while any symbol is being edited, not just the target.
    enabled: (app, argument) => hasTarget(app, argument) && hasArt(app) && !isEditing(app),
    run: act((actions, editor, _, argument) =>
      actions.redefineBySelection(editor, targetSymbol(editor, argument)),
    ),
  },
  {
    id: 'symbol.selectUnused',
    label: 'Select All Unused',
    // Runs without the actions module, since choosing symbols in the panel changes no artwork.
    enabled: ({ editor }) => !!editor && unusedSymbols(editor.doc).length > 0,
    run: onEditor(editor =>
      setPanelSymbols(
        editor,
        unusedSymbols(editor.doc).map(({ id }) => id),
      ),
    ),
  },
  {
    id: 'symbol.selectInstances',
    label: 'Select All Instances',
    enabled: hasTarget,
    run: (app, argument) => selectSymbolInstances(app, targetSymbols(app.editor, argument)),
  },
  {
    id: 'symbol.sortByName',
    label: 'Sort by Name',
    enabled: ({ editor }) => !!editor && symbolDefinitions(editor.doc).length > 1,
    run: act((actions, editor) => actions.sortSymbols(editor)),
  },
  {
    id: 'select.same.symbol',
    label: 'Symbol Instance',
    enabled: ({ editor }) => selectedInstances(editor, { sets: false }).length > 0,
    // The list can name a symbol more than once: three selected instances of two symbols give
    // three ids.
    run: app =>
      selectSymbolInstances(
        app,
        selectedInstances(app.editor, { sets: false }).map(({ symbol }) => symbol),
      ),
  },
];

/**
 * Registers the symbol commands. Exit Isolation Mode first goes from a nested object to the symbol, then ends
 * symbol editing.
 */
export function registerSymbolCommands(app: App): void {
  app.commands.register(COMMANDS);
  app.own(
    plug(editedPlaces, {
      is: 'symbol',
      isOpen: isEditing,
      // Handles leaving in steps. When no symbol is edited, the request goes on to `further`. When
      // isolation is empty or is the symbol itself, editing ends. Otherwise something nested is
      // isolated, and `further` gets to leave that first.
      async leave({ editor }, further) {
        const symbol = editingSymbolId(editor);
        if (!editor || !symbol) return further();
        if (!editor.isolation || editor.isolation === symbol)
          return (await symbolActions()).exitSymbolEditing(editor);
        await further();
        // State is read again after the wait. If something is still isolated, or the edited symbol
        // has changed or is gone, there is nothing to restore.
        if (editor.isolation || editingSymbolId(editor) !== symbol) return;
        // Leaving the nested object cleared the isolation while the symbol is still being edited,
        // so the symbol becomes the isolated node again. The event tells listeners about the
        // assignment.
        editor.isolation = symbol;
        editor.emit('isolation');
      },
    }),
  );
}

/** Returns whether Reset Transformation would change an instance. */
function isTransformed({ doc }: Editor, instance: SymbolInstance): boolean {
  // If the symbol is missing, there is no registration point, so the position counts too.
  const counted = getSymbol(doc, instance.symbol) ? 4 : 6;
  // Compares with the identity matrix, ignoring differences up to 1e-9 from rounding. An instance
  // with the transform 1, 0, 0, 1, 40, 20 has only been moved: it counts as unchanged while its
  // symbol exists, and as changed once the symbol is missing.
  return instance.transform.slice(0, counted).some((value, i) => Math.abs(value - IDENTITY_MATRIX[i]) > 1e-9);
}
