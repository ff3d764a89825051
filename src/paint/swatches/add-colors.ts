import { pluralCount } from '../../base/plural-count';
import type { Editor } from '../../core/editor/editor';
import { type ChosenColor, chosenColor, colorKey } from '../../engines/paint/chosen-color';
import {
  addColorGroup,
  addSwatch,
  colorSwatchName,
  swatchesOf,
  swatchGroupsOf,
} from '../../engines/paint/swatches';
import { collectChosenColors, linkColorsToSwatches, selectedColorTargets } from '../recolor/recolor-nodes';
import { unsavedDocumentColors } from './swatch-order';

/** The ids of the new swatches or color group, and a message for the user. */
export interface AddedColors {
  ids: readonly string[];
  message: string;
}

/** Adds a swatch for each color in the document that doesn't have one. */
export function addUsedColors({ doc }: Editor): AddedColors {
  const colors = unsavedDocumentColors(doc);
  if (!colors.length) return { ids: [], message: 'Every color in the document is already a swatch.' };
  const ids = doc.transact('Add Used Colors', () => colors.map(color => addSwatch(doc, colorSwatch(color))));
  return { ids, message: `Added ${pluralCount(colors.length, 'color')} to Swatches.` };
}

/**
 * How to add the selected colors: as swatches, as global swatches linked to the artwork, or as a color group.
 */
export type AddColorsAs = 'process' | 'global' | 'group';

export function addSelectedColors(editor: Editor, as: AddColorsAs = 'process'): AddedColors {
  const { doc } = editor;
  const colors = collectChosenColors(selectedColorTargets(editor));
  if (!colors.length) return { ids: [], message: 'The selection has no colors to add.' };
  if (as === 'group') {
    const name = `Color Group ${swatchGroupsOf(doc).length + 1}`;
    const id = doc.transact('Add Selected Colors as Color Group', () =>
      addColorGroup(doc, name, { paints: colors.map(colorSwatch) }),
    );
    return { ids: [id], message: `Added a color group of ${pluralCount(colors.length, 'color')}.` };
  }
  const global = as === 'global';
  const known = new Map<string, string>();
  for (const { id, paint, group, global: isGlobal } of swatchesOf(doc)) {
    if (paint.type !== 'solid' || group || (global && !isGlobal)) continue;
    const key = colorKey(paint);
    if (!known.has(key)) known.set(key, id);
  }
  const ids = doc.transact('Add Selected Colors', () => {
    const added = colors
      .filter(color => !known.has(colorKey(color)))
      .map(color => {
        const id = addSwatch(doc, { ...colorSwatch(color), global });
        known.set(colorKey(color), id);
        return id;
      });
    if (global) linkColorsToSwatches(doc, editor.topSelection(), known);
    return added;
  });
  return {
    ids,
    message: ids.length
      ? `Added ${pluralCount(ids.length, 'swatch', 'swatches')}.`
      : 'Every selected color is already a swatch.',
  };
}

/** Returns the name and paint of a swatch for a color. */
export function colorSwatch(color: ChosenColor) {
  return { name: colorSwatchName(color), paint: { type: 'solid', ...chosenColor(color) } as const };
}
