/*
 * Connects libraries to an app: it declares their preferences, creates the store, registers a
 * panel whose code loads on demand, and ties the store to page, user and window events. The store
 * must be on the app before the panel is created, because the panel's constructor reads it from
 * there. Listeners and the channel end with the app.
 */
import { declarePreferences } from '../core/document/preferences';
import type { App } from '../shell/app/app';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { addIcons } from '../shell/ui/icons';
import { takeDroppedItems } from './canvas-drop';
import { LibraryStore } from './library-store';

declare module '../core/document/preferences' {
  interface PreferenceValues {
    librariesView: string;
    /** The id of the selected library. */
    librariesCurrent: string | null;
  }
}
declarePreferences({ librariesView: 'grid', librariesCurrent: null });

/** Installs the user's libraries, which are available in every document. */
export function installLibraries(app: App): void {
  addIcons({
    'panel-libraries': [
      ['path', { d: 'M4 4h4v16H4zM10 4h4v16h-4z' }],
      ['path', { d: 'm16.2 5.3 3.4-.9 3 14.6-3.5.9z' }],
      ['path', { d: 'M4 8h4M10 8h4' }],
    ],
  });
  const store = new LibraryStore(app);
  app.libraries = store;
  app.registerPanel(
    lazyPanel(
      { id: 'libraries', title: 'Libraries', icon: 'panel-libraries' },
      async () => (await import('./libraries-panel')).LibrariesPanel,
    ),
  );
  app.on('user', () => void store.load(true));
  window.addEventListener('pagehide', () => store.leavePage(), { signal: app.ended });
  // Phones close background pages without notice.
  const leaveIfHidden = () => document.hidden && store.leavePage();
  document.addEventListener('visibilitychange', leaveIfHidden, { signal: app.ended });
  shareWithWindows(app, store);
  app.on('complete', () => takeDroppedItems(app));
}

/** Reloads the libraries when another window has changed them. */
function shareWithWindows(app: App, store: LibraryStore): void {
  const channel = new BroadcastChannel('tessary-libraries');
  // A broadcast channel doesn't deliver a message to the object that posted it, so the window that
  // wrote doesn't reload because of its own message.
  store.onWritten = () => channel.postMessage('written');
  channel.onmessage = () => {
    // A window that hasn't loaded its libraries has nothing outdated to replace; showing the panel
    // loads them.
    if (store.loaded) void store.load(true);
  };
  app.own(() => channel.close());
}
