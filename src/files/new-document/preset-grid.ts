import { type CardGrid, cardGrid, pagePicture } from './card-grid';
import { type DocumentPreset, presetSizeLabel } from './new-document-settings';

/** Shows presets as cards. `onSelect` is called on a click, `onCreate` on a double click. */
export function presetGrid(
  onSelect: (preset: DocumentPreset) => void,
  onCreate: () => unknown,
): CardGrid<DocumentPreset> {
  return cardGrid({
    label: 'Presets',
    card: preset => ({
      picture: pagePicture(preset.width, preset.height, 56),
      name: preset.name,
      note: presetSizeLabel(preset),
    }),
    onSelect,
    onConfirm: onCreate,
  });
}
