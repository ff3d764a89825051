import { plug } from '../../base/plug';
import type { App } from '../app/app';
import { installObjectCommands } from '../commands/further-object-commands';
import { HELP_COMMANDS } from './help';
import { extraSections } from './properties-section';
import { severalRectangles, severalRectanglesSection } from './several-rectangles';

/** Installs the panels that belong to no other feature, and the rest of the Object and Help menus. */
export function installPanelPack(app: App): void {
  installObjectCommands(app);
  app.commands.register(HELP_COMMANDS);
  app.own(
    plug(extraSections, {
      id: 'rectangles',
      title: 'Rectangle Properties',
      when: editor => severalRectangles(editor).length > 0,
      build: severalRectanglesSection,
    }),
  );
}
