import type { Editor } from '../../core/editor/editor';
import { colorMapper } from '../../engines/color/palettes/color-changes';
import { collectColors, recolorSelection, selectedColorTargets } from '../../paint/recolor/recolor-nodes';
import { paletteColorMap } from './palettes';

/** The colours of the selected artwork, those that occur most first. */
export function selectedColors(editor: Editor) {
  return collectColors(selectedColorTargets(editor));
}

/** Gives the selected artwork the colours of a palette, as one undo step. Answers how many objects have changed. */
export function recolorWithPalette(
  editor: Editor,
  colors: readonly string[],
  label = 'Recolor from Prompt',
): number {
  return recolorSelection(editor, label, colorMapper(paletteColorMap(selectedColors(editor), colors)));
}
