import { artworkModule } from '../base/artwork-modules';
import { loadOnce } from '../base/load-once';
import { lateHook, plug, wrap } from '../base/plug';
import type { Editor } from '../core/editor/editor';
import { canvasRenderHooks } from '../core/render/canvas-hooks';
import { clipboardHooks } from '../editing/operations/clipboard-hooks';
import type { App } from '../shell/app/app';
import { hasEditor } from '../shell/commands/conditions';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { addIcons } from '../shell/ui/icons';
import { applyProofView, PROOF_SETUPS, proofHooks } from '../shell/views/proof-view';
import { refreshProofs } from './management/refresh-proofs';
import { separationsOptions } from './separations/separations-options';

type ColorEngine = typeof import('./management/color-engine');

const settingsDialog = loadOnce(() => import('./management/color-settings-dialog'));
const assignDialog = loadOnce(() => import('./management/assign-profile-dialog'));
const spotColors = loadOnce(() => import('./separations/spot-colors-dialog'));
const proofDialog = loadOnce(() => import('./proof/proof-condition-dialog'));

const PASTE_COMMANDS = [
  'edit.paste',
  'edit.pasteFront',
  'edit.pasteBack',
  'edit.pasteInPlace',
  'edit.pasteAll',
];

/** Returns the color engine of an app. It is loaded after the first frame. */
function colorEngine(app: App) {
  const known = engines.get(app);
  if (known) return known;
  const engine = artworkModule(async () => {
    const module = await import('./management/color-engine');
    if (!app.ended.aborted) module.initColorManagement(app);
    return module;
  });
  engines.set(app, engine);
  return engine;
}

const engines = new WeakMap<App, ReturnType<typeof artworkModule<ColorEngine>>>();

/**
 * Asks how to convert colors from a document with another profile before its artwork is pasted. Must be
 * installed before other handlers that look for clipboard contents.
 */
export function installPastePolicy(app: App): void {
  const engine = colorEngine(app);
  for (const id of PASTE_COMMANDS)
    app.commands.wrap(id, ({ run }) => ({
      run: async (_, argument) => {
        // Without the engine, no copied artwork can have a profile.
        if (engine.value && !(await engine.value.askBeforePasting(app))) return false;
        return run(app, argument);
      },
    }));
}

/** Installs color management: profiles, soft proofs and separations. */
export function installColorManagement(app: App): void {
  const engine = colorEngine(app);
  addIcons({
    'panel-separations': [
      ['circle', { cx: '9', cy: '9', r: '5' }],
      ['circle', { cx: '15', cy: '9', r: '5' }],
      ['circle', { cx: '12', cy: '14.5', r: '5' }],
    ],
  });
  app.registerPanel(
    lazyPanel({ id: 'separations', title: 'Separations Preview', icon: 'panel-separations' }, async () => {
      await engine();
      return (await import('./separations/separations-panel')).SeparationsPanel;
    }),
  );
  registerCommands(app, engine);
  showProofs(app, engine);
  followProfiles(app, engine);
  openWithProfiles(app, engine);
  app.own(
    plug(
      clipboardHooks,
      lateHook(() => engine.value?.colorProfileClipboardHook(app)),
    ),
  );
}

type Engine = ReturnType<typeof colorEngine>;

function registerCommands(app: App, engine: Engine): void {
  app.commands.register([
    {
      id: 'edit.colorSettings',
      label: 'Color Settings...',
      shortcut: 'Shift+Mod+K',
      run: async () => {
        await engine();
        if (await (await settingsDialog()).colorSettingsDialog(app)) refreshProofs(app);
      },
    },
    {
      id: 'edit.assignProfile',
      label: 'Assign Profile...',
      enabled: hasEditor,
      run: async () => {
        await engine();
        if (await (await assignDialog()).assignProfileDialog(app)) refreshProofs(app);
      },
    },
    {
      id: 'color.spotColors',
      label: 'Spot Colors...',
      enabled: hasEditor,
      run: async app => (await spotColors()).openSpotColorsDialog(app),
    },
    {
      id: 'view.proof.customize',
      label: 'Customize...',
      enabled: hasEditor,
      choice: true,
      checked: ({ editor }) => editor?.viewOptions.proof === 'custom',
      run: async () => {
        await engine();
        const condition = await (await proofDialog()).customizeProofDialog(app);
        const { editor } = app;
        if (!condition || !editor) return;
        editor.viewOptions = { ...editor.viewOptions, proof: 'custom', proofColors: true };
        editor.emit('view-options');
        refreshProofs(app);
      },
    },
  ]);
}

/**
 * Draws soft proofs and separations over the canvas, and provides the CSS filters for views that can't draw
 * them.
 */
function showProofs(app: App, engine: Engine): void {
  const showsPlates = (editor: Editor) => separationsOptions(editor).on;
  const wanted = (editor: Editor) => editor.viewOptions.proofColors || showsPlates(editor);
  app.own(
    wrap(proofHooks, 'body', () => setup => engine.value?.proofFilterBody(app, setup)),
    wrap(
      proofHooks,
      'canvas',
      () => editor => !!engine.value && (showsPlates(editor) || engine.value.softProofActive(app, editor)),
    ),
    wrap(PROOF_SETUPS.cmyk, 'label', earlier => host => {
      const { value } = engine;
      if (!value) return typeof earlier === 'function' ? earlier(host) : earlier;
      return `Document CMYK: ${value.profileDisplayName(value.documentCmykProfile(host, host.editor?.doc))}`;
    }),
    plug(canvasRenderHooks.postArt, (context, editor) => {
      if (!wanted(editor) || !app.views.has(editor)) return false;
      if (!engine.value) void engine();
      else if (showsPlates(editor)) engine.value.drawSeparationsPreview(app, context, editor);
      else engine.value.drawSoftProof(app, context, editor);
      return true;
    }),
  );
}

/** Refreshes proofs when their settings or profiles change. */
function followProfiles(app: App, engine: Engine): void {
  // Loaded while idle, since colors are converted without profiles until then.
  const showColors = () => app.refreshChrome();
  app.on('ready', () => whenIdle(() => void engine().then(showColors, () => {})));
  app.own(
    app.prefs.on('change', ({ key }) => {
      if (key === 'colorSettings' || key === 'proofCustom') refreshProofs(app);
    }),
  );
  const profiles = new WeakMap<Editor, string | undefined>();
  app.on('active-editor', editor => {
    applyProofView(app, { refresh: true });
    if (!editor || profiles.has(editor)) return;
    const remember = () => void profiles.set(editor, editor.doc.root.colorProfile);
    remember();
    editor.on('view-options', () => applyProofView(app));
    editor.on('doc-change', () => {
      if (profiles.get(editor) === editor.doc.root.colorProfile) return;
      remember();
      refreshProofs(app);
    });
  });
}

/** Registers profiles embedded in documents, and applies the profile policies to opened files. */
function openWithProfiles(app: App, engine: Engine): void {
  app.own(
    wrap(app, 'addDocument', add => (doc, options) => {
      engine.value?.registerEmbeddedProfiles(doc);
      // Another window of an open document isn't checked again.
      const isNew = !app.editors.some(editor => editor.doc === doc);
      const editor = add(doc, options);
      // Shared documents are skipped, since changes would affect collaborators with other settings.
      if (options?.file && options.file.kind !== 'shared' && isNew)
        queueMicrotask(async () => {
          try {
            await (await engine()).checkOpenedProfile(app, editor);
          } catch {
            // The document stays open even if its profile can't be checked.
          }
        });
      return editor;
    }),
  );
}

function whenIdle(run: () => void): void {
  // Some browsers have no idle callbacks.
  if ('requestIdleCallback' in globalThis) requestIdleCallback(run, { timeout: 1000 });
  else setTimeout(run, 200);
}
