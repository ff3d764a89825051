import { declarePreferences } from '../core/document/preferences';
import type { App } from '../shell/app/app';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { addIcons } from '../shell/ui/icons';
import { takeDroppedItems } from './canvas-drop';
import { LibraryStore } from './library-store';

declare module '../core/document/preferences' {
  interface PreferenceValues {
    librariesView: string;
    /** The id of the library that is shown. */
    librariesCurrent: string | null;
  }
}
declarePreferences({ librariesView: 'grid', librariesCurrent: null });

/** Installs the libraries of the user, which every document can take from. */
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
  // Phones end pages in the background without a word.
  const leaveIfHidden = () => document.hidden && store.leavePage();
  document.addEventListener('visibilitychange', leaveIfHidden, { signal: app.ended });
  shareWithWindows(app, store);
  app.on('complete', () => takeDroppedItems(app));
}

/** Other windows show what was added here at once. */
function shareWithWindows(app: App, store: LibraryStore): void {
  const channel = new BroadcastChannel('tessary-libraries');
  store.onWritten = () => channel.postMessage('written');
  channel.onmessage = () => {
    if (store.loaded) void store.load(true);
  };
  app.own(() => channel.close());
}
