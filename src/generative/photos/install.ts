import { selectedImages } from '../../live/trace/trace-object';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';

/** Installs what is done to photos: removing what is behind the subject, and finding what is missing. */
export function installPhotoTools(app: App): void {
  app.commands.register(COMMANDS);
}

const COMMANDS: Command[] = [
  {
    id: 'object.removeBackground',
    label: 'Remove Background...',
    enabled: ({ editor }) => selectedImages(editor).length > 0,
    run: async app => (await import('./remove-background')).removeBackgrounds(app),
  },
];
