import type { Editor } from '../../core/editor/editor';
import { colorMapper } from '../../engines/color/palettes/color-changes';
import { collectColors, recolorSelection, selectedColorTargets } from '../../paint/recolor/recolor-nodes';
import { paletteColorMap } from './palettes';

/** Returns the colors of the selected artwork, the most frequent first. */
export function selectedColors(editor: Editor) {
  return collectColors(selectedColorTargets(editor));
}

/** Recolors the selected artwork with a palette, as one undo step. Returns the number of changed objects. */
export function recolorWithPalette(editor: Editor, colors: readonly string[]): number {
  return recolorSelection(
    editor,
    'Recolor from Prompt',
    colorMapper(paletteColorMap(selectedColors(editor), colors)),
  );
}
