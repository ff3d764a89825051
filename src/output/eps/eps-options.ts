import type { FormatOptions, OptionsForm } from '../../io/exporters';
import type { App } from '../../shell/app/app';
import type { FormKit } from '../../shell/ui/form-kit';
import { flattenerChoices } from '../flatten/flattener-presets';

export function epsOptions(app: App, values: FormatOptions, kit: FormKit): OptionsForm {
  const level = kit.select(
    [
      { value: '3', label: 'Level 3 (smooth gradients)' },
      { value: '2', label: 'Level 2 (older printers)' },
    ],
    values.level,
  );
  const colorMode = kit.select(
    [
      { value: 'rgb', label: 'RGB' },
      { value: 'cmyk', label: 'CMYK' },
    ],
    // Follows the document's color mode, not the last choice: RGB would drop process inks, and CMYK would
    // change screen colors.
    app.editor?.doc.root.colorMode === 'CMYK' ? 'cmyk' : 'rgb',
  );
  const preview = kit.select(
    [
      { value: 'tiff', label: 'TIFF (8-bit color)' },
      { value: 'none', label: 'None' },
    ],
    values.preview,
  );
  const flattener = kit.select(
    [...flattenerChoices(app), { value: 'none', label: 'None (drop transparency)' }],
    values.flattener,
  );
  const canOutline = !!app.textShapes;
  const outlines = kit.checkbox('Convert text to outlines', canOutline && values.textOutlines !== false);
  outlines.input.disabled = !canOutline;
  return {
    fields: [
      kit.row('PostScript', level),
      kit.row('Color', colorMode),
      kit.row('Preview', preview, {
        help: 'Programs that cannot read PostScript show the preview image.',
      }),
      kit.row('Flatten transparency', flattener, {
        help:
          'PostScript has no transparency: transparent artwork and what it overlaps become opaque shapes and ' +
          'images with this flattener preset.',
      }),
      outlines.el,
    ],
    read: () => ({
      level: Number(level.value),
      colorMode: colorMode.value,
      preview: preview.value,
      textOutlines: outlines.input.checked,
      flattener: flattener.value,
    }),
  };
}
