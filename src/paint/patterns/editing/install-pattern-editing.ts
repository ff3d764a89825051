/*
 * Connects pattern editing to the app: the panel, the tile tool, the commands, the canvas hooks
 * and a key that is held down. The canvas hooks depend on `editor.patternLayerId`, which
 * `followEditors` keeps in step with the document through `syncPatternEditing`. The drawing code
 * is loaded when a hook first needs it, and until then the hooks leave normal drawing unchanged.
 */
import { loadOnce } from '../../../base/load-once';
import { plug } from '../../../base/plug';
import { editsInPlace } from '../../../core/document/edited-in-place';
import { canvasRenderHooks, overlayPainters } from '../../../core/render/canvas-hooks';
import { lazyTool } from '../../../editing/gestures/lazy-tool';
import type { App } from '../../../shell/app/app';
import { eachEditor } from '../../../shell/app/each-editor';
import { lazyPanel } from '../../../shell/panels/lazy-panel';
import { isEditable } from '../../../shell/ui/is-editable';
import { patternsInPlace, syncPatternEditing } from './edit-layer';
import { isEditingPattern, registerPatternCommands } from './pattern-commands';

/** Installs pattern editing on the canvas, with a live preview of the repeated tile. */
export function installPatternEditing(app: App): void {
  app.registerPanel(
    lazyPanel(
      { id: 'patternOptions', title: 'Pattern Options', icon: 'pattern-options' },
      async () => (await import('./pattern-options-panel')).PatternOptionsPanel,
    ),
  );
  app.registerTool(
    lazyTool(
      {
        id: 'pattern-tile',
        label: 'Pattern Tile Tool',
        icon: 'pattern-tile-tool',
        hint: 'Drag the tile edges to resize it | Drag inside to move it | Shift keeps proportions | Option resizes from the center',
        cursor: 'default',
      },
      async () => (await import('./pattern-tile-tool')).PatternTileTool,
    ),
  );
  registerPatternCommands(app);
  const view = loadOnce(
    () => import('./editing-view'),
    () => {
      // Frames painted before the chunk arrived lack the copies and the tile edge, so the canvas
      // is drawn again.
      app.editor?.invalidate();
      if (app.editor && isEditingPattern(app)) view.value?.refreshEditingBar(app);
    },
  );
  // The first call starts loading and returns nothing yet, which is why callers use `?.`.
  const shown = () => {
    if (!view.value) void view();
    return view.value;
  };
  // `artOptions` and `afterArt` belong together: one takes the edited layer out of normal drawing,
  // the other paints it with its copies. Both depend on the same loaded chunk, so the artwork
  // isn't lost while it loads.
  app.own(
    plug(editsInPlace, patternsInPlace),
    plug(canvasRenderHooks.artOptions, (editor, options) =>
      editor.patternLayerId ? shown()?.withoutEditedPattern(editor, options) : null,
    ),
    plug(canvasRenderHooks.afterArt, (context, editor, _view, options) => {
      if (editor.patternLayerId) shown()?.drawPatternCopies(context, editor, options);
    }),
    plug(canvasRenderHooks.dimIsolation, editor => !editor.patternLayerId),
    plug(overlayPainters, (context, editor) => {
      if (editor.patternLayerId) shown()?.paintTileEdgeOverlay(context, editor);
    }),
  );
  app.on('chrome', () => {
    // Once the view is loaded, the bar is also refreshed outside editing, because the same
    // function hides it.
    if (app.editor?.patternLayerId || view.value) shown()?.refreshEditingBar(app);
  });
  followEditors(app);
  installPatternsOnlyKey(app);
}

/** Enters or leaves pattern editing after undo and redo, and in documents that were saved during editing. */
function followEditors(app: App): void {
  eachEditor(app, editor => {
    const sync = (): void => {
      // Must be read first, as `syncPatternEditing` overwrites `patternLayerId`.
      const wasEditing = !!editor.patternLayerId;
      // This emits `isolation`, which can call `sync` again through the listener below. The nested
      // call finds the isolation already inside the pattern and changes nothing, so the recursion
      // ends.
      syncPatternEditing(editor);
      // The tile tool can't be used outside pattern editing.
      const isDone = wasEditing && !editor.patternLayerId && editor === app.editor;
      if (isDone && app.toolId === 'pattern-tile') app.setTool(app.lastSelectionTool);
    };
    // Changes that aren't committed yet, as during a drag, don't enter or leave editing.
    editor.on('doc-change', ({ commit }) => commit && sync());
    // After leaving a nested isolation, isolate the pattern again: nothing else may be editable.
    editor.on('isolation', () => editor.patternLayerId && sync());
    // A document saved during editing already contains the layer when it opens, so this can't wait
    // for a change.
    sync();
  });
}

/** While the backquote key is held, drags move the patterns in objects instead of the objects. */
function installPatternsOnlyKey(app: App): void {
  // Sets all editors, not just the current one, so that none keeps the flag if the user switches
  // documents while holding the key.
  const set = (isHeld: boolean): void => {
    for (const editor of app.editors) editor.patternsOnly = isHeld;
  };
  const { ended: signal } = app;
  window.addEventListener(
    'keydown',
    event => {
      const { code, metaKey, ctrlKey, altKey, target } = event;
      // Combinations with Command, Control or Option are left to other shortcuts.
      if (code !== 'Backquote' || metaKey || ctrlKey || altKey) return;
      // In a text field the key types its character.
      if (!(target instanceof HTMLElement && isEditable(target))) set(true);
    },
    { signal },
  );
  // Releasing has no conditions: a modifier or a text field may have come into play since the key
  // went down.
  window.addEventListener('keyup', ({ code }) => code === 'Backquote' && set(false), { signal });
  // A key released while another window has the focus sends no `keyup` here, which would leave the
  // flag set.
  window.addEventListener('blur', () => set(false), { signal });
}
