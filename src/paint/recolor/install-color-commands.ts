import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasSelectedObjects } from '../../shell/commands/conditions';
import type { BlendDirection } from './blend-fill-colors';

const editing = loadOnce(() => import('./edit-colors'));
const converting = loadOnce(() => import('./convert-color-mode'));
const recoloring = loadOnce(() => import('./recolor-dialog'));
const presets = loadOnce(() => import('./recolor-presets'));
const overprint = loadOnce(() => import('./black-overprint'));

/** Registers the commands that change the colors of the selected artwork. */
export function installColorCommands(app: App): void {
  for (const command of COMMANDS) app.commands.register({ ...command, enabled: hasSelectedObjects });
}

const blend = (id: string, label: string, direction: BlendDirection): Command => ({
  id,
  label,
  run: async app => (await editing()).blendColors(app, label, direction),
});

const reduce = (id: string, label: string, count: number): Command => ({
  id,
  label,
  run: async app => (await presets()).recolorToCount(app, count),
});

const COMMANDS: readonly Command[] = [
  {
    id: 'color.recolor',
    label: 'Recolor...',
    run: async app => (await recoloring()).openRecolorDialog(app),
  },
  {
    id: 'color.invert',
    label: 'Invert Colors',
    run: async app => (await editing()).invertColors(app),
  },
  {
    id: 'color.grayscale',
    label: 'Convert to Grayscale',
    run: async app => (await editing()).convertToGrayscale(app),
  },
  {
    id: 'color.adjust',
    label: 'Adjust Color Balance...',
    run: async app => (await editing()).adjustColorsDialog(app),
  },
  blend('color.blendFrontToBack', 'Blend Front to Back', 'front'),
  blend('color.blendHorizontal', 'Blend Horizontally', 'horizontal'),
  blend('color.blendVertical', 'Blend Vertically', 'vertical'),
  { id: 'color.saturate', label: 'Saturate...', run: async app => (await editing()).saturateDialog(app) },
  {
    id: 'color.toCMYK',
    label: 'Convert to CMYK',
    run: async app => (await converting()).convertSelectionColorMode(app.editor!, 'cmyk'),
  },
  {
    id: 'color.toRGB',
    label: 'Convert to RGB',
    run: async app => (await converting()).convertSelectionColorMode(app.editor!, 'rgb'),
  },
  {
    id: 'color.overprintBlack',
    label: 'Overprint Black...',
    run: async app => (await overprint()).askForBlackOverprint(app),
  },
  reduce('color.preset.one', '1 Color...', 1),
  reduce('color.preset.two', '2 Colors...', 2),
  reduce('color.preset.three', '3 Colors...', 3),
  {
    id: 'color.preset.harmony',
    label: 'Color Harmony...',
    run: async app => (await presets()).recolorByHarmony(app),
  },
  {
    id: 'color.preset.library',
    label: 'Color Library...',
    run: async app => (await presets()).recolorWithLibrary(app),
  },
];
