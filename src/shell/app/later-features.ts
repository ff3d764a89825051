import { artworkModule } from '../../base/artwork-modules';
import { untilIdle } from '../../base/time-slices';
import { registerPanelCommands } from '../commands/app-commands';
import type { App } from './app';
import { refreshMenuBar } from './chrome';
import { indexToolShortcuts } from './keyboard';

/**
 * Installs features right after the first canvas, or when nobody has asked for one yet and the page idles, and has the
 * window look as if they had been there from the start. Documents from files, menus and unknown keys fetch them at once.
 */
export function installAfterFirstCanvas(app: App, install: (app: App) => unknown): void {
  const later = artworkModule(async () => {
    const docked = app.panelClasses.length;
    await install(app);
    app.isComplete = true;
    if (app.ended.aborted) return;
    app.dock.add(app.panelClasses.slice(docked));
    registerPanelCommands(app);
    indexToolShortcuts(app);
    app.toolbar.rebuild();
    refreshMenuBar(app);
    app.emit('complete');
    app.refreshChrome();
  });
  app.isComplete = false;
  app.later = later;
  const begin = () => void app.commands.attempt(later);
  app.on('started', () => untilIdle(1000).then(begin));
  app.on('active-editor', editor => {
    // Pages in the background draw no frames, and need none of it yet.
    if (editor && !app.isComplete) requestAnimationFrame(() => setTimeout(begin));
  });
}
