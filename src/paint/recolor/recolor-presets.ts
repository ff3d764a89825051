import { pluralCount } from '../../base/plural-count';
import { UserError } from '../../base/user-error';
import type { Editor } from '../../core/editor/editor';
import { harmonyRule } from '../../engines/color/palettes/harmonies';
import {
  type ColorCount,
  harmonyRecolorMap,
  nearestColorMap,
  reduceColorsMap,
} from '../../engines/color/palettes/recolor-maps';
import type { App } from '../../shell/app/app';
import { colorGuideSettings } from '../guide/guide-settings';
import { colorSets } from '../libraries/color-sets';
import { openRecolorDialog } from './recolor-dialog';
import { collectColors, selectedColorTargets } from './recolor-nodes';

/** Opens the Recolor dialog with the selection reduced to a number of colors. */
export function recolorToCount(app: App, count: number): Promise<boolean> {
  const map = reduceColorsMap(selectionColors(app.editor!), count);
  return openRecolorDialog(app, { map, title: `Recolor: ${pluralCount(count, 'Color')}` });
}

/** Opens the Recolor dialog with colors of the Color Guide's harmony rule. */
export function recolorByHarmony(app: App): Promise<boolean> {
  const { id, label } = harmonyRule(colorGuideSettings(app.prefs).rule);
  const map = harmonyRecolorMap(selectionColors(app.editor!), id);
  return openRecolorDialog(app, { map, title: `Recolor: ${label}` });
}

/** Asks for a color library and opens the Recolor dialog with its nearest colors. */
export async function recolorWithLibrary(app: App): Promise<boolean> {
  const editor = app.editor!;
  const colors = selectionColors(editor);
  const sets = colorSets(editor.doc);
  const answer = await app.dialogs.form<{ library: string }>({
    title: 'Recolor with Library',
    description: 'Each color of the selection is replaced with the closest color of the library you choose.',
    fields: [
      {
        key: 'library',
        label: 'Library',
        type: 'select',
        options: sets.map(({ id, name }) => ({ value: id, label: name })),
      },
    ],
  });
  if (!answer) return false;
  const set = sets.find(({ id }) => id === answer.library) ?? sets[0];
  const map = nearestColorMap(colors, set.colors);
  return openRecolorDialog(app, { map, title: `Recolor: ${set.name}` });
}

function selectionColors(editor: Editor): ColorCount[] {
  const colors = collectColors(selectedColorTargets(editor));
  if (!colors.length) throw new UserError('The selection has no colors to recolor.');
  return colors;
}
