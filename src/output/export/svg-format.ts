/*
 * Describes SVG as an export format: its defaults, its options form and its rendering. The form
 * starts from the given values, and its `read` collects the current state of the controls into an
 * options object of the same shape as the defaults. Rendering passes such options to the SVG
 * exporter of the app and wraps the resulting text in a blob.
 */
import type { ExportFormat } from '../../io/exporters';
import type { SvgExportOptions } from '../../io/svg/writer/svg-export-options';
import { buildElement } from '../../shell/ui/build-element';

const DECIMALS = [1, 2, 3, 4, 5, 6, 7].map(value => ({ value, label: String(value) }));

export const svgFormat: ExportFormat = {
  label: 'SVG (svg)',
  title: 'SVG',
  ext: 'svg',
  mime: 'image/svg+xml',
  defaults: {
    precision: 3,
    minify: false,
    responsive: false,
    textMode: 'text',
    symbols: false,
    styling: 'attributes',
    objectIds: 'names',
  },

  options(app, values, kit) {
    const styling = kit.select(
      [
        { value: 'attributes', label: 'Presentation Attributes' },
        { value: 'inline', label: 'Inline Style' },
        { value: 'css', label: 'Internal CSS' },
      ],
      values.styling,
    );
    const objectIds = kit.select(
      [
        { value: 'names', label: 'Layer and Object Names' },
        { value: 'minimal', label: 'Minimal' },
        { value: 'unique', label: 'Unique' },
      ],
      values.objectIds,
    );
    // Without the type features the choice is fixed to `text`, even if the saved value is
    // `outlines`, and `read` then returns `text` too.
    const textMode = kit.select(
      [
        { value: 'text', label: 'SVG text' },
        { value: 'outlines', label: 'Convert to Outlines' },
      ],
      app.textOutlines ? values.textMode : 'text',
    );
    textMode.disabled = !app.textOutlines;
    const help = app.textOutlines ? undefined : 'Converting text to outlines needs the type features.';
    const precision = kit.select(DECIMALS, values.precision);
    const minify = kit.checkbox('Minify', !!values.minify);
    const responsive = kit.checkbox('Responsive (no fixed width and height)', !!values.responsive);
    const symbols = kit.checkbox('Write symbols as <symbol> and <use>', !!values.symbols);
    return {
      fields: [
        kit.row('Styling', styling),
        kit.row('Object IDs', objectIds),
        kit.row('Font', textMode, { help }),
        kit.row('Images', buildElement('span', 'Embed')),
        kit.row('Decimal places', precision),
        minify.el,
        responsive.el,
        symbols.el,
      ],
      // Reads the controls at the time of the call, so later edits are included. Select values are
      // strings, hence the conversion of the precision.
      read: () => ({
        precision: Number(precision.value),
        textMode: textMode.value,
        minify: minify.input.checked,
        responsive: responsive.input.checked,
        symbols: symbols.input.checked,
        styling: styling.value,
        objectIds: objectIds.value,
      }),
    };
  },

  async render(app, editor, region, options) {
    // `inPixels` is taken out here because it only decides the unit and is no option of the
    // writer. `renderScales` sets it, while the options form doesn't offer it.
    const { inPixels, ...chosen } = options as SvgExportOptions & { inPixels?: boolean };
    const unit = inPixels ? undefined : editor.doc.root.units;
    // The exporter must be loaded by now, or this throws. Chosen options are spread last, so they
    // win over region fields or a unit of the same name.
    const text = await app.exporters!.svg!(editor, { ...region, unit, ...chosen });
    return new Blob([text], { type: 'image/svg+xml' });
  },
};
