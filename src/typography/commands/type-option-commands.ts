import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { ANTIALIAS_MODES, BURASAGARI_OPTIONS, KINSOKU_OPTIONS, MOJIKUMI_OPTIONS } from '../attribute-choices';
import { currentAntialias, setAntialias } from './antialias';
import {
  charToggleCommand,
  choiceCommands,
  paraChoiceCommands,
  prefToggleCommand,
} from './attribute-commands';

const COMMANDS: readonly Command[] = [
  charToggleCommand('type.verticalRoman', 'Standard Vertical Roman Alignment', 'verticalRoman', [
    true,
    false,
  ]),
  charToggleCommand('type.tcy', 'Tate-chu-yoko', 'tcy', [true, false]),
  ...choiceCommands('type.antialias', ANTIALIAS_MODES, { current: currentAntialias, choose: setAntialias }),
  prefToggleCommand('type.showFontHeight', 'Show Font Height Options', 'showFontHeightOptions'),
  prefToggleCommand('type.showEastAsian', 'Show East Asian Options', 'showEastAsianOptions'),
  ...paraChoiceCommands('type.kinsoku', 'kinsoku', KINSOKU_OPTIONS, 'Kinsoku'),
  ...paraChoiceCommands('type.mojikumi', 'mojikumi', MOJIKUMI_OPTIONS, 'Mojikumi'),
  ...paraChoiceCommands('type.burasagari', 'burasagari', BURASAGARI_OPTIONS, 'Burasagari'),
];

/** Installs the less common type commands, including those for East Asian text. */
export function installTypeOptionCommands(app: App): void {
  app.commands.register(COMMANDS);
}
