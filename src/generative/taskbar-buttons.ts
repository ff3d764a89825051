import type { MenuSpec } from '../shell/commands/menu-types';
import type { BarButtonMakers } from '../shell/panels/bar-buttons';
import type { ElementChild } from '../shell/ui/build-element';

const TEXT_COMMANDS: MenuSpec[] = [
  'generative.text.rewrite',
  'generative.text.proofread',
  'generative.text.translate',
  'generative.text.fit',
  '-',
  'generative.text.generate',
];

const ICON_ONLY = { text: false };

/** Returns the generative features' taskbar buttons for a kind of selection. */
export function generativeTaskbarButtons(
  kind: string,
  { cmdButton, menuButton }: BarButtonMakers,
): ElementChild {
  switch (kind) {
    case 'none':
      return cmdButton('generative.vectors', 'Generate Vectors', 'gen-vectors');
    case 'path':
    case 'shape':
      return cmdButton('generative.shapeFill', 'Shape Fill', 'gen-shape-fill', ICON_ONLY);
    case 'text':
      return menuButton('Rewrite', 'gen-text', TEXT_COMMANDS, ICON_ONLY);
    case 'group':
    case 'multiple':
    case 'live':
    case 'clip':
      return cmdButton('generative.recolor', 'Recolor from Prompt', 'gen-recolor', ICON_ONLY);
    case 'image':
      return cmdButton('object.removeBackground', 'Remove Background', 'gen-remove-bg', ICON_ONLY);
    default:
      return null;
  }
}
