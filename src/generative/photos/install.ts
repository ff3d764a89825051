/*
 * Registers the photo commands and the font matching panel with the app while deferring their
 * heavier code. The checks in `enabled` use functions imported up front, so they can answer
 * synchronously, while the work behind a command is imported when a command first needs it.
 */
import { loadOnce } from '../../base/load-once';
import { selectedImages } from '../../live/trace/trace-object';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons } from '../../shell/ui/icons';
import { expandFrameTarget, singleUnlockedImage } from './expand/expand-targets';
import type { MatchFontPanel } from './match-font/match-font-panel';
import { PHOTO_ICONS } from './photo-icons';

/**
 * The four image expansion commands share this loader.
 */
const expanding = loadOnce(() => import('./expand/expand-commands'));
const background = loadOnce(() => import('./remove-background'));

/** Installs background removal, image expansion and font matching. */
export function installPhotoTools(app: App): void {
  addIcons(PHOTO_ICONS);
  app.registerPanel(
    lazyPanel(
      { id: 'matchFont', title: 'Match Font', icon: 'match-font' },
      async () => (await import('./match-font/match-font-panel')).MatchFontPanel,
    ),
  );
  // `COMMANDS` is declared below, which works because this body runs only when called; calling it
  // while the module is still being evaluated would throw.
  app.commands.register(COMMANDS);
}

const COMMANDS: Command[] = [
  {
    id: 'type.matchFont',
    label: 'Match Font...',
    enabled: ({ editor }) => editor,
    async run(app) {
      app.openPanel('matchFont');
      // The panel's class is imported lazily, so its `match` can be called only after `loaded()`
      // has settled; without a panel the command ends quietly.
      const panel = await app.dock.panels.get('matchFont')?.loaded();
      if (panel) await (panel as MatchFontPanel).match();
    },
  },
  {
    id: 'object.removeBackground',
    label: 'Remove Background...',
    enabled: ({ editor }) => selectedImages(editor).length > 0,
    run: async app => (await background()).runRemoveBackground(app),
  },
  {
    id: 'expandImage.makeFrame',
    label: 'Make Frame',
    enabled: ({ editor }) => singleUnlockedImage(editor),
    run: async app => (await expanding()).makeExpandFrame(app),
  },
  {
    id: 'expandImage.fill',
    label: 'Fill Frame...',
    enabled: ({ editor }) => expandFrameTarget(editor),
    run: async app => (await expanding()).fillExpandFrame(app),
  },
  {
    id: 'expandImage.expand',
    label: 'Expand By...',
    enabled: ({ editor }) => singleUnlockedImage(editor),
    run: async app => (await expanding()).expandImageBy(app),
  },
  {
    id: 'expandImage.bleed',
    label: 'Fill Bleed...',
    enabled: ({ editor }) => singleUnlockedImage(editor),
    run: async app => (await expanding()).fillBleed(app),
  },
];
