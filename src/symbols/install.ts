/*
 * Connects symbols to the rest of the application. One call registers icons, object kinds,
 * commands and the panel, then plugs handlers into the hooks for clipboard, deletion, painting,
 * properties and selection. Some modules load later, so handlers that go through
 * symbolArtwork.value do nothing while it is empty. Editors are followed too: a committed change
 * refreshes names and editing state and then makes symbols, while selection and tool changes can
 * drop picked parts.
 */
import { loadOnce } from '../base/load-once';
import { plug, wrap } from '../base/plug';
import { definitionKinds } from '../core/document/definitions';
import { deletionHooks } from '../core/document/deletion-hooks';
import { editsInPlace } from '../core/document/edited-in-place';
import { isInstance } from '../core/document/symbol-records';
import { onArtwork, overlayPainters } from '../core/render/canvas-hooks';
import { clipboardHooks } from '../editing/operations/clipboard-hooks';
import { paintStyleHooks } from '../editing/operations/paint-style-hooks';
import { keptPaints } from '../engines/paint/node-paints';
import { userLibraryMenu } from '../files/libraries/user-libraries';
import type { App } from '../shell/app/app';
import { eachEditor } from '../shell/app/each-editor';
import type { MenuSpec } from '../shell/commands/menu-types';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { type ObjectKind, objectKinds } from '../shell/panels/object-kinds';
import { extraSections, lateSection } from '../shell/panels/properties-section';
import { instancePartHook } from '../tools/selection/direct-selection-hooks';
import { doubleClickHandlers } from '../tools/selection/double-click-handlers';
import { acceptDroppedArtwork } from './drop-artwork';
import {
  keepEditedSymbols,
  labelIsolationBar,
  symbolsInPlace,
  syncSymbolEditing,
} from './editing/symbol-editing-mode';
import { SYMBOL_KIND } from './exchange-symbols';
import { INSTANCE_PAINTS } from './instance-paints';
import { LIBRARY_NAMES } from './libraries/library-names';
import { refreshSymbolNames } from './model/symbol-store';
import { clearSymbolParts } from './parts/picked-parts';
import { registerSymbolCommands } from './symbol-commands';
import { registerSymbolIcons } from './symbol-icons';
import { registerSymbolKinds, symbolArtwork } from './symbol-kinds';
import type { SavedSymbol } from './symbol-libraries';
import { installSymbolism } from './symbolism/install-symbolism';

const libraryWindow = loadOnce(() => import('./panel/library-window'));
const userLibraries = loadOnce(() => import('./symbol-libraries'));

/** Installs symbol instances, commands, the Symbols panel, libraries and symbol editing. */
export function installSymbols(app: App): void {
  registerSymbolIcons();
  registerSymbolKinds();
  registerSymbolCommands(app);
  app.registerPanel(
    lazyPanel(
      { id: 'symbols', title: 'Symbols', icon: 'symbol', shortcut: 'Shift+Mod+F11' },
      async () => (await import('./panel/symbols-panel')).SymbolsPanel,
    ),
  );
  app.menuSources.set('symbolLibraries', () => symbolLibraryMenu(app));
  app.own(
    plug(definitionKinds, SYMBOL_KIND),
    plug(keptPaints, INSTANCE_PAINTS),
    plug(editsInPlace, symbolsInPlace),
    plug(clipboardHooks, {
      check: (doc, items) => {
        for (const { nodes } of items) symbolArtwork.value?.refuseInItself(doc, nodes);
      },
    }),
    plug(deletionHooks, keepEditedSymbols),
    plug(
      overlayPainters,
      onArtwork((context, editor) => symbolArtwork.value?.paintSymbolOverlay(context, editor)),
    ),
    plug(extraSections, {
      id: 'symbol',
      title: 'Symbol',
      when: editor => {
        const ids = editor.topSelection();
        // The length test is needed because every() is true for an empty list, which would show
        // the section with nothing selected. One selected object that is not an instance hides it.
        return ids.length > 0 && ids.every(id => isInstance(editor.doc.get(id)));
      },
      build: lateSection(async () => (await import('./symbol-section')).symbolSection),
    }),
  );
  app.own(
    plug(objectKinds, INSTANCES),
    plug(doubleClickHandlers, ({ target }) => {
      if (!isInstance(target) || !app.commands.isEnabled('symbol.edit', { id: target.id })) return false;
      void app.commands.run('symbol.edit', { id: target.id });
      return true;
    }),
  );
  installSymbolism(app);
  recolorPickedParts(app);
  followEditors(app);
  app.on('chrome', () => labelIsolationBar(app));
  app.on('complete', () => installSliceGuides(app));
  acceptDroppedArtwork(app);
}

const INSTANCES: ObjectKind = {
  is: isInstance,
  bar: ({ cmdButton, paints, lock }) => [
    cmdButton('symbol.edit', 'Edit Symbol'),
    cmdButton('symbol.breakLink', 'Break Link'),
    cmdButton('symbol.reset', 'Reset'),
    paints(),
    lock(),
  ],
  actions: { 'symbol.edit': 'Edit Symbol', 'symbol.breakLink': 'Break Link' },
};

/** Returns the menu of built-in and saved symbol libraries. */
function symbolLibraryMenu(app: App): MenuSpec[] {
  return [
    ...LIBRARY_NAMES.map(({ id, name }) => ({
      label: name,
      run: async () => (await libraryWindow()).openSymbolLibraryWindow(app, id),
    })),
    '-',
    {
      label: 'User Defined',
      submenu: userLibraryMenu<SavedSymbol>(app, 'symbols', async library => {
        app.openPanel('symbols');
        (await userLibraries()).openUserSymbolLibrary(app, library);
      }),
    },
  ];
}

/** Lets the Direct Selection tool select parts of an instance and paint controls recolor them. */
function recolorPickedParts(app: App): void {
  // The symbol picker gets the press first, and the earlier hook is asked only if nothing was
  // picked. While the artwork module is not loaded, the left side is undefined, so the earlier
  // hook decides, and !! turns a missing hook into false.
  app.own(
    wrap(
      instancePartHook,
      'instance',
      before =>
        (...pressed) =>
          symbolArtwork.value?.pickPart(...pressed) || !!before?.(...pressed),
    ),
    plug(paintStyleHooks, {
      of: 'symbolParts',
      applyStyle: (...patch) => !!symbolArtwork.value?.recolorParts(...patch),
      commonStyle: (...asked) => symbolArtwork.value?.commonPartValue(...asked),
    }),
  );
  app.on('tool', id => {
    // Switching between the two part tools keeps the picked parts. Another tool clears them in all
    // editors, not just in the active one.
    if (!PART_TOOLS.has(id)) for (const editor of app.editors) clearSymbolParts(editor);
  });
}

/** The tools that keep selected parts. */
const PART_TOOLS = new Set(['direct-selection', 'group-selection']);

/** Updates symbol names and symbol editing after changes of a document. */
function followEditors(app: App): void {
  eachEditor(app, editor => {
    // Documents from files are opened only after all artwork modules are loaded.
    if (editor.file?.kind !== 'shared') symbolArtwork.value?.makeSymbolsOnOpening(editor);
    refreshSymbolNames(editor.doc);
    editor.on('doc-change', change => {
      // Uncommitted changes are skipped, so names and symbols are not updated for intermediate
      // states.
      if (!change.commit) return;
      refreshSymbolNames(editor.doc);
      syncSymbolEditing(editor);
      // With the module loaded, symbols are made within this event. Otherwise the change is held
      // until loading ends, and the document may have moved on by then.
      const { value: artwork } = symbolArtwork;
      if (artwork) artwork.makeSymbolsAfter(editor, change);
      else void symbolArtwork().then(late => late.makeSymbolsAfter(editor, change));
    });
    editor.on('symbols', () => app.dock.update());
    editor.on('selection', () => {
      // Picked parts belong to one instance, so they last only while exactly that instance is
      // selected. Adding a second object to the selection clears them.
      const { symbolParts, selection } = editor;
      if (symbolParts && !(selection.size === 1 && selection.has(symbolParts.instance)))
        clearSymbolParts(editor);
    });
    // The listener above sees later commits only, so the state at opening is synced here once.
    syncSymbolEditing(editor);
  });
}

/** Lets the user drag the 9-slice guides of the edited symbol. Handles the events before any tool. */
function installSliceGuides(app: App): void {
  const guides = loadOnce(() => import('./editing/slice-guides'));
  // A pointermove must have no button down and a pointerdown must have one. A move with buttons 0
  // gives true === true and is tested for a guide; with buttons 1 it gives false === true and
  // yields null, so moves of a running drag pass through.
  const at = (event: PointerEvent) =>
    app.editor?.symbolEdit && !event.buttons === (event.type === 'pointermove')
      ? guides.value?.sliceGuideAt(app, event)
      : null;
  const take = (event: PointerEvent): void => {
    const guide = app.canvasHost.contains(event.target as Node) && at(event);
    // A move without a button change has button -1 and the main button is 0, so both go on, while
    // the middle (1) and right (2) buttons are left to other listeners.
    if (!guide || event.button > 0) return;
    event.stopPropagation();
    // The assertion holds because a guide can only come from the loaded module.
    app.setCanvasCursor(guides.value!.sliceGuideCursor(guide));
    if (event.type !== 'pointerdown') return;
    event.preventDefault();
    guides.value!.dragSliceGuide(app, event, guide);
  };
  // Capturing on the wrapper runs before listeners on the elements inside it, so stopPropagation()
  // can keep the event from them. In the bubbling phase they would already have run.
  for (const type of ['pointermove', 'pointerdown'] as const)
    app.canvasWrap.addEventListener(type, take, { capture: true });
}
