import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import { hasEditor } from '../../shell/commands/conditions';

const choosing = loadOnce(() => import('./place-command'));

/** Adds File > Place for all formats in `readable-formats.ts` that can be placed. */
export function installPlacing(app: App): void {
  app.commands.register({
    id: 'file.place',
    label: 'Place...',
    shortcut: 'Shift+Mod+P',
    enabled: hasEditor,
    run: async () => (await choosing()).placeCommand(app),
  });
}
