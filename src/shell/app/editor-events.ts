import type { Editor } from '../../core/editor/editor';
import { announce } from '../ui/notices/announce';
import type { App } from './app';
import { type Follower, followInTime } from './follow-in-time';

/**
 * While a transaction is open, the window around the canvas is refreshed at this interval, in milliseconds.
 */
const LIVE_REFRESH = 120;
const TAB_REFRESH = 200;
const ANNOUNCEMENT_DELAY = 250;

const refreshers = new WeakMap<App, Follower>();
const tabTimers = new WeakMap<App, ReturnType<typeof setTimeout>>();
const announcements = new WeakMap<App, ReturnType<typeof setTimeout>>();

/**
 * Updates the window around the canvas when an editor or its document changes, until the editor is closed.
 */
export function watchEditor(app: App, editor: Editor): void {
  const refresh = () => scheduleRefresh(app, editor);
  editor.on('selection', () => {
    refresh();
    scheduleSelectionAnnouncement(app, editor);
  });
  for (const event of [
    'style',
    'artboard',
    'active-layer',
    'isolation',
    'view-options',
    'drag-preview',
  ] as const)
    editor.on(event, refresh);
  editor.on('doc-change', ({ commit }) => {
    refresh();
    // The size or name of the selection may have changed.
    if (commit) scheduleSelectionAnnouncement(app, editor);
  });
  editor.on('view', () => refreshView(app, editor));
  const unfollow = [
    editor.doc.on('history', () => app.renderTabs()),
    editor.doc.on('saved', () => app.renderTabs()),
    app.on('closed', closed => {
      if (closed === editor) for (const end of unfollow) end();
    }),
  ];
}

/** Refreshes the window around the canvas at most once per frame. */
function scheduleRefresh(app: App, editor: Editor): void {
  if (editor !== app.editor) return;
  const refresh =
    refreshers.get(app) ??
    followInTime(app, LIVE_REFRESH, () => {
      if (app.root.isConnected) app.refreshChrome();
    });
  refreshers.set(app, refresh);
  refresh();
}

/** Runs a pending refresh of the window around the canvas immediately. */
export function refreshNow(app: App): void {
  refreshers.get(app)?.now();
}

function refreshView(app: App, editor: Editor): void {
  if (editor !== app.editor) return;
  app.statusbar.refresh();
  app.rulers.refresh();
  if (!tabTimers.has(app)) {
    const timer = setTimeout(() => {
      tabTimers.delete(app);
      if (app.root.isConnected) app.renderTabs();
    }, TAB_REFRESH);
    tabTimers.set(app, timer);
  }
  app.emit('view');
}

/** Announces the selection to screen readers after a short delay. */
export function scheduleSelectionAnnouncement(app: App, editor: Editor): void {
  clearTimeout(announcements.get(app));
  const timer = setTimeout(() => {
    if (app.editor !== editor || !app.root.isConnected) return;
    const description = app.describeSelection(editor);
    if (description === app.canvasDesc.textContent) return;
    app.canvasDesc.textContent = description;
    if (document.activeElement === app.canvasHost) announce(description);
  }, ANNOUNCEMENT_DELAY);
  announcements.set(app, timer);
}
