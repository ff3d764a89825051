/*
 * Defines the commands for proofs, rotation, presentation and saved views, and connects the view
 * options to the drawing of the canvas. Toggles work on the options of the active editor, and the
 * hooks plugged in at installation read them whenever art or overlay is drawn. Proofs also need a
 * call of `applyProofView` after each change, because their effect lies outside these hooks.
 * Larger parts, such as dialogs and page marks, are imported when they are first needed.
 */
import { loadOnce } from '../../base/load-once';
import { wholeTurn } from '../../base/numbers';
import { plug } from '../../base/plug';
import type { Editor } from '../../core/editor/editor';
import { canvasRenderHooks, overlayPainters } from '../../core/render/canvas-hooks';
import type { DrawOptions } from '../../core/render/draw-options';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import type { App } from '../app/app';
import type { Command } from '../commands/command';
import { hasEditor, hasSelectedObjects, onEditor } from '../commands/conditions';
import { applyProofView, PROOF_SETUPS, proofHooks } from './proof-view';
import { restoreView, savedViews } from './saved-views';
import { hideOrShow, toggle } from './view-commands';

const presentation = loadOnce(() => import('./presentation'));
const viewDialogs = loadOnce(() => import('./saved-view-dialogs'));
const pageMarks = loadOnce(() => import('./page-marks'));

const VIEW_ROTATION_PRESETS = [
  180, 150, 135, 120, 90, 60, 45, 30, 15, 0, -15, -30, -45, -60, -90, -120, -135, -150, -180,
] as const;

const rotateTo = (angle: number): Command => ({
  id: `view.rotate.${angle}`,
  label: `${angle}°`,
  enabled: hasEditor,
  choice: true,
  // Both angles are brought into one turn before they are compared, so a view at 270 checks the
  // entry for -90. The tolerance absorbs rounding in floating point.
  checked: ({ editor }) => !!editor && Math.abs(wholeTurn(editor.view.rotation) - wholeTurn(angle)) < 1e-6,
  run: onEditor(editor => {
    editor.view.rotateView(wholeTurn(angle));
    editor.viewChanged();
  }),
});

const proof = (key: string): Command => ({
  id: `view.proof.${key}`,
  label: app => {
    const { label } = PROOF_SETUPS[key];
    return typeof label === 'function' ? label(app) : label;
  },
  // The hook is looked up on each call, so a proof that needs it becomes available once `body` is
  // set, without registering the command again.
  enabled: app => app.editor && (!PROOF_SETUPS[key].needsHook || proofHooks.body),
  choice: true,
  // Without a stored choice, 'cmyk' counts as chosen. Whether proof colors are switched on plays
  // no part here.
  checked: ({ editor }) => (editor?.viewOptions.proof || 'cmyk') === key,
  run: onEditor((editor, app) => {
    // Choosing a proof also switches proof colors on, as the choice would otherwise have no
    // visible effect.
    editor.viewOptions = { ...editor.viewOptions, proof: key, proofColors: true };
    editor.emit('view-options');
    applyProofView(app);
  }),
});

const toggleProofColors = toggle('view.proofColors', 'proofColors', 'Proof Colors');
/**
 * Reuses the plain toggle but adds the step that it lacks: the option has to be changed first,
 * because `applyProofView` works from the new value.
 */
const proofColors: Command = {
  ...toggleProofColors,
  run: app => {
    toggleProofColors.run(app);
    applyProofView(app);
  },
};

/** Additional view modes and commands for saved views. */
const VIEW_MODE_COMMANDS: readonly Command[] = [
  toggle('view.trim', 'trim', 'Trim View'),
  toggle('view.overprint', 'overprint', 'Overprint Preview', 'Alt+Shift+Mod+Y'),
  {
    id: 'view.presentation',
    label: 'Presentation Mode',
    // The count itself is the condition: a document without artboards gives 0, which disables the
    // command.
    enabled: app => app.editor?.doc.artboards.length,
    run: async app => void (await presentation()).startPresentation(app),
  },
  ...Object.keys(PROOF_SETUPS)
    .filter(key => !PROOF_SETUPS[key].ownCommand)
    .map(proof),
  proofColors,
  ...VIEW_ROTATION_PRESETS.map(rotateTo),
  {
    id: 'view.rotateToSelection',
    label: 'Rotate View to Selection',
    enabled: hasSelectedObjects,
    run: onEditor(rotateToSelection),
  },
  toggle('view.printTiling', 'printTiling', hideOrShow('Print Tiling')),
  toggle('view.template', 'template', hideOrShow('Template'), 'Shift+Mod+W'),
  toggle(
    'view.globalRulers',
    'globalRulers',
    ['Change to Artboard Rulers', 'Change to Global Rulers'],
    'Alt+Mod+R',
  ),
  toggle('view.videoRulers', 'videoRulers', hideOrShow('Video Rulers')),
  toggle('view.gradientAnnotator', 'gradientAnnotator', hideOrShow('Gradient Controls'), 'Alt+Mod+G'),
  toggle('view.cornerWidget', 'cornerWidget', hideOrShow('Corner Widget')),
  {
    id: 'view.newView',
    edits: true,
    label: 'New View...',
    enabled: hasEditor,
    run: onEditor(async (editor, app) => (await viewDialogs()).newView(editor, app)),
  },
  {
    id: 'view.editViews',
    edits: true,
    label: 'Edit Views...',
    enabled: ({ editor }) => editor && savedViews(editor.doc).length,
    run: onEditor(async (editor, app) => (await viewDialogs()).editViewsDialog(editor, app)),
  },
];

export function installViewCommands(app: App): void {
  app.commands.register(VIEW_MODE_COMMANDS);
  app.registerTool(
    lazyTool(
      {
        id: 'print-tiling',
        label: 'Print Tiling Tool',
        icon: 'tool-print-tiling',
        hint: 'Drag to move the printed page tiles | Double-click to reset them | Double-click the tool for paper options',
        cursor: 'move',
      },
      async () => (await import('./print-tiling-tool')).PrintTilingTool,
    ),
  );
  // The function is called with the app when the entries are needed, so they follow the active
  // document. Without an editor the list is empty.
  app.menuSources.set('savedViews', ({ editor }) =>
    editor
      ? savedViews(editor.doc).map(view => ({ label: view.name, run: () => restoreView(editor, view) }))
      : [],
  );
  // One of these events follows every change of the option or the canvases.
  app.on('active-editor', () => applyProofView(app));
  app.on('chrome', () => applyProofView(app));

  // The hooks are shared at module level, so the results of `plug` are handed to the app as their
  // owner.
  app.own(
    plug(canvasRenderHooks.artOptions, templateOptions),
    plug(canvasRenderHooks.clipArt, editor => (editor.viewOptions.trim ? artboardsPath(editor) : null)),
    plug(overlayPainters, (context, editor) => {
      if (!editor.viewOptions.printTiling && !editor.viewOptions.videoRulers) return;
      // Painting can't wait for an import. The first time, nothing is drawn and loading starts;
      // the event then asks for the overlay again, and by that time `value` is set.
      if (pageMarks.value) pageMarks.value.drawPageMarks(context, editor, app);
      else void pageMarks().then(() => editor.emit('overlay'));
    }),
  );
}

/** Hides template layers if the view options say so. */
function templateOptions({ viewOptions }: Editor, options: DrawOptions): DrawOptions | null {
  // Null leaves the options as they are: templates are shown and overprint isn't requested by the
  // view.
  if (viewOptions.template && !viewOptions.overprint) return null;
  const { layerFilter, overprint } = options;
  // Adds to the given options without replacing their restrictions. Overprint is on if either side
  // asks for it, and a layer has to pass the given filter as well as not being a template. A
  // missing filter accepts every layer.
  return {
    ...options,
    overprint: overprint || viewOptions.overprint,
    layerFilter: viewOptions.template
      ? layerFilter
      : layer => !layer.template && (layerFilter?.(layer) ?? true),
  };
}

function artboardsPath({ doc }: Editor): Path2D | null {
  // Gives the same null as a view without trim. Clipping to an empty path would hide all art
  // instead.
  if (!doc.artboards.length) return null;
  const path = new Path2D();
  // All rectangles go into one path, so art within any artboard stays visible. Clipping to one
  // after the other would leave just their intersection.
  for (const { x, y, w, h } of doc.artboards) path.rect(x, y, w, h);
  return path;
}

/** Rotates the view so that the selection is upright, and centers it. */
function rotateToSelection(editor: Editor): void {
  const frame = editor.selectionFrame();
  const bounds = editor.selectionBounds(false);
  if (!frame || !bounds) return;
  // The view turns against the selection: a frame at 30 degrees needs a view at -30. A frame
  // without an angle counts as upright.
  editor.view.rotateView(-(frame.angle ?? 0));
  editor.view.centerOn(bounds.x + bounds.w / 2, bounds.y + bounds.h / 2);
  editor.viewChanged();
}
