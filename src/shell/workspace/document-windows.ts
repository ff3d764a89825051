import { wrap } from '../../base/plug';
import type { Editor } from '../../core/editor/editor';
import type { CanvasRenderer } from '../../core/render/screen/canvas-renderer';
import type { App } from '../app/app';
import { addWindow, showSamePlace } from './further-windows';
import { keepInside, windowFrame } from './window-frame';
import './document-windows.css';

declare module '../app/app' {
  interface AppExtras {
    /** The arrangement of docked canvases: one visible at a time, or side by side. Defaults to `tabs`. */
    arrangement?: 'tabs' | 'tile';
    /** The editors with floating canvases, in the order in which they were made floating. */
    floating?: Set<Editor>;
    /** The last active editor with a docked canvas. It stays visible below the floating ones. */
    lastDocked?: Editor;
  }
}

export function floatingWindows(app: App): Set<Editor> {
  app.floating ??= new Set();
  return app.floating;
}

/** Opens another window of the same document, with the same view. */
export function openNewWindow(app: App): Editor | null {
  const { editor } = app;
  if (!editor) return null;
  const opened = addWindow(app, editor);
  showSamePlace(opened, editor);
  Object.assign(opened, {
    viewOptions: { ...editor.viewOptions },
    activeArtboard: editor.activeArtboard,
    activeLayerId: editor.activeLayerId,
  });
  app.activate(opened);
  return opened;
}

/** Docks all canvases in the given arrangement. */
export function setArrangement(app: App, arrangement: 'tabs' | 'tile'): void {
  dockAll(app);
  app.arrangement = arrangement;
  updateArrangement(app);
}

export function floatWindows(app: App, editors: readonly Editor[]): void {
  for (const editor of editors) floatingWindows(app).add(editor);
  updateArrangement(app);
}

/** Makes all canvases floating, each one offset from the last, with the active one on top. */
export function cascadeWindows(app: App): void {
  dockAll(app);
  const others = app.editors.filter(editor => editor !== app.editor);
  floatWindows(
    app,
    [...others, app.editor].filter(editor => !!editor),
  );
}

function dockWindow(app: App, editor: Editor): void {
  release(app, editor);
  updateArrangement(app);
}

function dockAll(app: App): void {
  for (const editor of floatingWindows(app)) release(app, editor);
}

function release(app: App, editor: Editor): void {
  floatingWindows(app).delete(editor);
  const host = app.views.get(editor)?.host;
  if (host) Object.assign(host.style, { left: '', top: '', width: '', height: '' });
}

/** Updates the visibility and position of all canvases. */
function updateArrangement(app: App): void {
  const { canvasHost, editor: active, editors, views } = app;
  if (!canvasHost) return;
  const floating = floatingWindows(app);
  const docked = editors.filter(editor => !floating.has(editor));
  const tiled = app.arrangement === 'tile' && docked.length > 1;
  const arranged = tiled || floating.size > 0;
  canvasHost.classList.toggle('tiled', tiled);
  canvasHost.style.setProperty('--tile-columns', String(Math.ceil(Math.sqrt(docked.length))));
  app.root.classList.toggle('arranged', arranged);

  const below = docked.includes(app.lastDocked!) ? app.lastDocked : docked.at(-1);
  const front = active && floating.has(active) ? below : active;
  for (const [editor, view] of views) {
    const floats = floating.has(editor);
    const { host } = view;
    host.hidden = !(floats || tiled || editor === front);
    host.classList.toggle('floating', floats);
    host.classList.toggle('active-pane', arranged && editor === active);
    host.style.order = tiled && !floats ? String(docked.indexOf(editor)) : '';
    placeFrame(app, editor, view, floats);
  }
  // Resize the canvases after all of them have been placed.
  for (const view of views.values()) if (!view.host.hidden) view.resize();
}

/** Adds the frame of a floating canvas, or removes that of a docked one. */
function placeFrame(app: App, editor: Editor, { host }: CanvasRenderer, floats: boolean): void {
  const frame = host.querySelector('.window-head');
  if (!floats) {
    for (const part of host.querySelectorAll('.window-head, .window-grip')) part.remove();
    return;
  }
  if (!host.style.left) {
    const step = 24 + 24 * [...floatingWindows(app)].indexOf(editor);
    Object.assign(host.style, { left: `${step}px`, top: `${step}px`, width: '50%', height: '55%' });
  }
  keepInside(host);
  if (frame) frame.firstElementChild!.textContent = editor.title;
  else
    host.append(
      ...windowFrame(host, editor.title, {
        activate: () => app.activate(editor),
        dock: () => dockWindow(app, editor),
      }),
    );
}

/**
 * Updates the arrangement when documents are activated or closed. Closes a window without asking if another
 * one shows the same document.
 */
export function installDocumentWindows(app: App): void {
  wrap(app, 'closeDocument', close => (editor = app.editor, options) => {
    const shownElsewhere = app.editors.some(other => other !== editor && other.doc === editor?.doc);
    return close(editor, shownElsewhere ? { force: true } : options);
  });
  app.on('active-editor', editor => {
    if (editor && !floatingWindows(app).has(editor)) app.lastDocked = editor;
    editor?.bindDocumentSelection();
    updateArrangement(app);
  });
  app.on('closed', editor => {
    floatingWindows(app).delete(editor);
    if (app.lastDocked === editor) app.lastDocked = undefined;
    updateArrangement(app);
  });
  app.on('started', () => {
    new ResizeObserver(() => {
      for (const { host } of app.views.values()) if (host.matches('.floating')) keepInside(host);
    }).observe(app.canvasHost);
    // Activate the document in the capture phase, so that the tool already works on the document under the
    // pointer.
    const activate = ({ target }: Event): void => {
      for (const [editor, { host }] of app.views)
        if (editor !== app.editor && host.contains(target as Node)) app.activate(editor);
    };
    app.canvasHost.addEventListener('pointerdown', activate, true);
    app.canvasHost.addEventListener('wheel', activate, { capture: true, passive: true });
  });
}
