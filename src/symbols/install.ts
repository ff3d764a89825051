import { artworkModule, now } from '../base/artwork-modules';
import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import { editsInPlace } from '../core/document/edited-in-place';
import type { Editor } from '../core/editor/editor';
import { registerLiveKind } from '../core/live/live-kinds';
import { overlayPainters } from '../core/render/canvas-hooks';
import type { App } from '../shell/app/app';
import { extraSections, lateSection } from '../shell/panels/properties-section';
import { clipboardHooks } from '../tools/operations/clipboard-hooks';
import { registerSymbolChecks } from './check-symbols';
import { symbolClipboardHook } from './exchange-symbols';
import { clearSymbolParts } from './instance-parts';
import { makeSymbolsAfter, makeSymbolsOnOpening } from './make-symbols';
import { isInstance } from './model/symbol-records';
import { refreshSymbolNames, symbolNameCache } from './model/symbol-store';
import { installPartRecoloring } from './part-recoloring';
import { registerSymbolCommands } from './symbol-commands';
import { labelIsolationBar, symbolsInPlace, syncSymbolEditing } from './symbol-editing-mode';
import { registerSymbolIcons } from './symbol-icons';

const artwork = artworkModule(() => import('./model/symbol-artwork'));

/** Installs symbols: what draws their instances, their commands, panel and libraries, and editing them in the drawing. */
export function installSymbols(app: App): void {
  registerSymbolIcons();
  registerSymbolKinds();
  registerSymbolChecks();
  registerSymbolCommands(app);
  installPartRecoloring(app);
  const overlay = loadOnce(
    () => import('./symbol-overlay'),
    () => app.editor?.emit('overlay'),
  );
  app.own(
    plug(editsInPlace, symbolsInPlace),
    plug(overlayPainters, (...painting) => overlay.value?.paintSymbolOverlay(painting[0], painting[1])),
    plug(extraSections, {
      id: 'symbol',
      title: 'Symbol',
      when: editor => {
        const ids = editor.topSelection();
        return ids.length > 0 && ids.every(id => isInstance(editor.doc.get(id)));
      },
      build: lateSection(async () => (await import('./symbol-section')).symbolSection),
    }),
  );
  // Others then find what the symbols of a copy need as well.
  clipboardHooks.unshift(symbolClipboardHook);
  app.own(() => void clipboardHooks.splice(clipboardHooks.indexOf(symbolClipboardHook), 1));
  followEditors(app);
  app.on('chrome', () => labelIsolationBar(app));
  app.on('started', () => installSliceGuides(app));
}

export function registerSymbolKinds(): void {
  registerLiveKind('instance', {
    label: node => (isInstance(node) && symbolNameCache.get(node.symbol)) || '<Symbol>',
    typeName: 'Symbol Instance',
    icon: 'symbol',
    test: isInstance,
    deps: (doc, node) => (isInstance(node) && now(artwork)?.dependenciesOfInstance(doc, node.symbol)) || [],
    generate: (doc, node) => (isInstance(node) && now(artwork)?.expandInstance(doc, node)) || { items: [] },
    expandArtwork: (doc, node) =>
      (isInstance(node) && now(artwork)?.expandInstanceForGood(doc, node)) || { items: [] },
    bounds: (doc, node, kind) =>
      isInstance(node) ? now(artwork)?.instanceBounds(doc, node, kind) : undefined,
    draw: (context, doc, node, options) =>
      isInstance(node) && !!now(artwork)?.drawInstance(context, doc, node, options),
  });
  registerLiveKind('symbolSet', {
    label: '<Symbol Set>',
    icon: 'symbol',
    composites: () => false,
    generate: (_, node) => ({ items: node.children ?? [] }),
  });
}

/** Keeps every document that is shown in line with its symbols. */
function followEditors(app: App): void {
  const followed = new WeakSet<Editor>();
  const follow = (editor: Editor | null): void => {
    if (!editor || followed.has(editor)) return;
    followed.add(editor);
    makeSymbolsOnOpening(editor);
    refreshSymbolNames(editor.doc);
    editor.on('doc-change', change => {
      if (!change.commit) return;
      refreshSymbolNames(editor.doc);
      syncSymbolEditing(editor);
      makeSymbolsAfter(editor, change);
    });
    editor.on('symbols', () => app.dock.update());
    editor.on('selection', () => {
      const { symbolParts, selection } = editor;
      if (symbolParts && !(selection.size === 1 && selection.has(symbolParts.instance)))
        clearSymbolParts(editor);
    });
    syncSymbolEditing(editor);
  };
  app.on('active-editor', follow);
  follow(app.editor);
}

/** Lets the guides of the symbol that is being edited be dragged before any tool sees the pointer. */
function installSliceGuides(app: App): void {
  const guides = loadOnce(() => import('./slice-guides'));
  const at = (event: PointerEvent) =>
    app.editor?.symbolEdit && !event.buttons === (event.type === 'pointermove')
      ? guides.value?.sliceGuideAt(app, event)
      : null;
  const take = (event: PointerEvent): void => {
    const guide = app.canvasHost.contains(event.target as Node) && at(event);
    if (!guide || event.button > 0) return;
    event.stopPropagation();
    app.setCanvasCursor(guides.value!.sliceGuideCursor(guide));
    if (event.type !== 'pointerdown') return;
    event.preventDefault();
    guides.value!.dragSliceGuide(app, event, guide);
  };
  for (const type of ['pointermove', 'pointerdown'] as const)
    app.canvasWrap.addEventListener(type, take, { capture: true });
}
