import { INTENT_LABELS } from '../../color/management/color-settings';
import type { DocumentView } from '../../core/document/document-view';
import { formatLength } from '../../core/document/units';
import { profileOptions } from '../../engines/color/profiles/profile-registry';
import { normalizeBleed } from '../../files/format/bleed';
import {
  PAPER_SIZES,
  PRINT_ANCHORS,
  PRINT_LIMITS,
  type PrintAnchor,
  type PrintSettings,
} from '../../io/print/print-settings';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { formKit } from '../../shell/ui/form-kit';
import { refPointField } from '../../shell/ui/reference-point';
import { choices } from '../../shell/ui/small-controls';
import { flattenerChoices } from '../flatten/flattener-presets';
import { marksAndBleed } from '../settings/marks-and-bleed';
import { type SettingsForm, settingsGroup } from '../settings/settings-form';
import { documentInks } from './print-plates';

type Form = SettingsForm<PrintSettings>;

const isApart = ({ mode }: PrintSettings): boolean => mode === 'separations';
const isByArtboard = ({ media }: PrintSettings): boolean => media === 'artboard';
const ANY_LENGTH = { min: -14_400, max: 14_400 };

/** Builds the pages of the Print dialog. */
export function printSettingsPages(
  app: App,
  doc: DocumentView | null,
  form: Form,
): { title: string; content: HTMLElement[] }[] {
  const documentBleed = normalizeBleed(doc?.root.bleed);
  return [
    { title: 'General', content: generalPage(doc, form) },
    { title: 'Marks and Bleed', content: marksAndBleed(form, { documentBleed }) },
    { title: 'Output', content: outputPage(app, doc, form) },
    { title: 'Graphics', content: graphicsPage(form) },
    { title: 'Color Management', content: colorPage(form) },
    { title: 'Advanced', content: advancedPage(app, form) },
  ];
}

function generalPage(doc: DocumentView | null, form: Form): HTMLElement[] {
  const { unit } = form;
  const [least, most] = PRINT_LIMITS.side;
  const side = (key: 'mediaW' | 'mediaH', name: string) => form.length(key, { min: least, max: most, name });
  const size = (length: number) => formatLength(length, unit, { suffix: false });
  const papers = Object.entries(PAPER_SIZES).map(([value, { label, w, h }]) => ({
    value,
    label: `${label} (${size(w)} × ${formatLength(h, unit)})`,
  }));
  return [
    form.row(
      'Copies',
      form.number(
        { get: ({ copies }) => copies, change: copies => ({ copies: Math.round(copies) }) },
        { min: 1, max: 999, usual: 1, name: 'Copies' },
      ),
      form.check('Collate', 'collate', { disabled: ({ copies }) => copies < 2 }),
      form.check('Reverse order', 'reverse'),
    ),
    artboardChoice(doc, form),
    form.check('Ignore artboards (print all artwork)', 'ignoreArtboards'),
    form.check('Skip blank artboards', 'skipBlank'),
    form.row(
      'Media',
      form.select(
        {
          get: ({ media }) => media,
          // Media defined by the artboard always fits, so scaling is reset.
          change: (media, { scaling }) => ({
            media,
            ...(media === 'artboard' && scaling !== 'custom' && { scaling: 'none' }),
          }),
        },
        [
          { value: 'artboard', label: 'Defined by artboard' },
          ...papers,
          { value: 'custom', label: 'Custom' },
        ],
        { name: 'Media size' },
      ),
      form.shown(
        buildElement(
          'span.settings-controls',
          side('mediaW', 'Media width'),
          '×',
          side('mediaH', 'Media height'),
        ),
        ({ media }) => media === 'custom',
      ),
    ),
    form.row(
      'Orientation',
      form.segments(
        'Orientation',
        'orientation',
        [
          { value: 'auto', label: 'Auto' },
          { value: 'portrait', label: 'Portrait' },
          { value: 'landscape', label: 'Landscape' },
        ],
        { disabled: isByArtboard },
      ),
    ),
    form.row(
      'Print layers',
      form.select(
        'layers',
        choices({ printable: 'Visible & Printable Layers', visible: 'Visible Layers', all: 'All Layers' }),
      ),
    ),
    form.row(
      'Placement',
      anchorGrid(form),
      buildElement(
        'span.settings-controls',
        'X',
        form.length('offsetX', { ...ANY_LENGTH, name: 'Horizontal offset' }),
        'Y',
        form.length('offsetY', { ...ANY_LENGTH, name: 'Vertical offset' }),
      ),
    ),
    form.row(
      'Scaling',
      form.select(
        {
          get: values => (isByArtboard(values) && values.scaling !== 'custom' ? 'none' : values.scaling),
          change: scaling => ({ scaling: scaling as PrintSettings['scaling'] }),
        },
        values =>
          choices({
            none: 'Do Not Scale',
            ...(!isByArtboard(values) && { fit: 'Fit to Page' }),
            custom: 'Custom Scale',
            ...(!isByArtboard(values) && { tile: 'Tile Full Pages' }),
          }),
        { name: 'Scaling' },
      ),
      form.number('scale', {
        min: PRINT_LIMITS.scale[0],
        max: PRINT_LIMITS.scale[1],
        name: 'Scale percent',
        disabled: ({ scaling }) => scaling !== 'custom' && scaling !== 'tile',
      }),
      '%',
    ),
    form.row(
      'Overlap',
      form.length('overlap', {
        min: 0,
        max: ANY_LENGTH.max,
        name: 'Tile overlap',
        disabled: ({ scaling }) => scaling !== 'tile',
      }),
    ),
  ];
}

function artboardChoice(doc: DocumentView | null, form: Form): HTMLElement {
  const all = { value: 'all', label: `All (${doc?.artboards.length ?? 0})` };
  const others = [
    { value: 'current', label: 'Current' },
    { value: 'range', label: 'Range' },
  ];
  const radios = formKit.radios('artboards', [all, ...others], 'all', 'Artboards');
  const inputs = [...radios.group.querySelectorAll('input')];
  radios.group.addEventListener('change', () =>
    form.change({ which: radios.get() as PrintSettings['which'] }),
  );
  const range: HTMLInputElement = buildElement('input.print-range', {
    type: 'text',
    'aria-label': 'Artboard range',
    autocomplete: 'off',
    disabled: !doc,
    oninput: () => form.change({ range: range.value, which: 'range' }),
  });
  radios.group.append(range);
  form.follow(values => {
    for (const input of inputs) {
      input.checked = input.value === values.which;
      input.disabled = values.ignoreArtboards || !doc;
    }
    if (range.value !== values.range) range.value = values.range ?? '';
  });
  return radios.el;
}

function anchorGrid(form: Form): HTMLElement {
  const anchors = Object.entries(PRINT_ANCHORS) as [PrintAnchor, readonly [number, number]][];
  const grid = refPointField({
    label: 'Placement',
    onChange: ({ x, y }) => {
      const [anchor] = anchors.find(([, at]) => at[0] === x && at[1] === y)!;
      form.change({ anchor, offsetX: 0, offsetY: 0 });
    },
  });
  form.follow(({ anchor }) => {
    const [x, y] = PRINT_ANCHORS[anchor] ?? PRINT_ANCHORS.c;
    grid.set({ x, y });
  });
  return grid.el;
}

function outputPage(app: App, doc: DocumentView | null, form: Form): HTMLElement[] {
  const inks = buildElement('div.print-inks', { role: 'group', 'aria-label': 'Document inks' });
  let listed = '';
  form.follow(values => {
    const plates = documentInks(app, doc, values);
    const names = JSON.stringify(plates);
    if (names !== listed) {
      listed = names;
      inks.replaceChildren(
        ...plates.map(({ id, name, spot, used }) => {
          const input: HTMLInputElement = buildElement('input', {
            type: 'checkbox',
            value: id,
            'aria-label': `Print ${name}`,
            onchange: () => {
              const others = form.values.skipPlates.filter(plate => plate !== id);
              form.change({ skipPlates: input.checked ? others : [...others, id] });
            },
          });
          const label = `${name}${spot ? ' (spot)' : ''}${used ? '' : ' — not used'}`;
          return buildElement('div.form-check', buildElement('label', input, label));
        }),
      );
    }
    for (const input of inks.querySelectorAll('input')) {
      input.checked = !values.skipPlates.includes(input.value);
      input.disabled = !isApart(values);
    }
  });
  return [
    form.row(
      'Mode',
      form.select('mode', choices({ composite: 'Composite', separations: 'Separations (host-based)' }), {
        name: 'Output mode',
      }),
    ),
    form.row(
      'Color',
      form.select('color', choices({ color: 'Color', gray: 'Grayscale' }), { disabled: isApart }),
    ),
    form.row(
      'Emulsion',
      form.segments('Emulsion', 'emulsion', [
        { value: 'up', label: 'Up (right reading)' },
        { value: 'down', label: 'Down (mirrored)' },
      ]),
    ),
    form.row(
      'Image',
      form.segments('Image', 'image', [
        { value: 'positive', label: 'Positive' },
        { value: 'negative', label: 'Negative' },
      ]),
    ),
    form.check('Convert all spot colors to process', 'spotToProcess'),
    form.check('Overprint black', 'overprintBlack'),
    settingsGroup(
      'Document Inks',
      inks,
      form.help(values =>
        isApart(values)
          ? 'Each checked ink prints on its own page as a grayscale plate.'
          : 'Choose Separations to print one page per ink.',
      ),
    ),
  ];
}

function graphicsPage(form: Form): HTMLElement[] {
  const modes = choices({ text: 'Print as text', outlines: 'Convert to outlines' });
  return [
    form.row('Text', form.select('textMode', modes)),
    form.help(
      () => 'Outlines print every glyph exactly, independent of the fonts the printer or browser has.',
    ),
  ];
}

function colorPage(form: Form): HTMLElement[] {
  const profiles = profileOptions('CMYK', { outputOnly: true }).map(([value, label]) => ({ value, label }));
  return [
    form.row(
      'Color handling',
      form.select(
        'colorHandling',
        choices({ browser: 'Let the browser and printer manage colors', proof: 'Simulate a press' }),
      ),
    ),
    form.row(
      'Printer profile',
      form.select('printerProfile', [{ value: 'document', label: 'Document CMYK profile' }, ...profiles]),
    ),
    form.row('Rendering intent', form.select('intent', choices(INTENT_LABELS))),
    form.help(({ colorHandling }) =>
      colorHandling === 'proof'
        ? 'Colors print as the chosen press would reproduce them.'
        : 'Separations always use the printer profile.',
    ),
  ];
}

function advancedPage(app: App, form: Form): HTMLElement[] {
  const resolutions = ['150', '300', '600'].map(value => ({ value, label: `${value} ppi` }));
  return [
    buildElement(
      'div.settings-controls',
      form.check('Print as bitmap', 'bitmap'),
      form.select(
        { get: ({ bitmapPpi }) => String(bitmapPpi), change: ppi => ({ bitmapPpi: Number(ppi) }) },
        resolutions,
        { name: 'Bitmap resolution', disabled: ({ bitmap }) => !bitmap },
      ),
    ),
    settingsGroup(
      'Overprint and Transparency Flattener Options',
      form.row(
        'Overprints',
        form.select('overprints', choices({ discard: 'Discard', simulate: 'Simulate' })),
      ),
      form.row('Preset', form.select('flattener', flattenerChoices(app), { name: 'Flattener preset' })),
      form.help(
        () =>
          'Simulated overprints and separations print as images at the flattener preset’s line art resolution.',
      ),
    ),
  ];
}
