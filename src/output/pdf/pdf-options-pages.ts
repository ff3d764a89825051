import { documentCmykProfile } from '../../color/management/document-profiles';
import type { DocumentView } from '../../core/document/document-view';
import { profileDisplayName, profileOptions } from '../../engines/color/profiles/profile-registry';
import { normalizeBleed } from '../../files/format/bleed';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { choices, type SelectOption } from '../../shell/ui/small-controls';
import { flattenerChoices } from '../flatten/flattener-presets';
import { marksAndBleed } from '../settings/marks-and-bleed';
import { type SettingsForm, settingsGroup } from '../settings/settings-form';
import { pdfOutputProfile } from './pdf-output-colors';
import { isPdfX, type PdfPreset } from './pdf-preset';
import { JPEG_QUALITY_LEVELS } from './pdf-presets';

type Form = SettingsForm<PdfPreset>;

const keepsSize = ({ downsample }: PdfPreset): boolean => downsample === 'none';
const keepsColors = ({ colorConversion }: PdfPreset): boolean => colorConversion === 'none';
const isX1a = ({ standard }: PdfPreset): boolean => standard === 'x1a';
const hasStandard = ({ standard }: PdfPreset): boolean => standard !== 'none';
const isUnrestricted = (preset: PdfPreset): boolean => hasStandard(preset) || !preset.restrict;

export function pdfOptionsPages(app: App, form: Form): { title: string; content: HTMLElement[] }[] {
  const doc = app.editor?.doc;
  const documentBleed = normalizeBleed(doc?.root.bleed);
  return [
    { title: 'General', content: generalPage(form) },
    { title: 'Compression', content: compressionPage(form) },
    { title: 'Marks and Bleeds', content: marksAndBleed(form, { documentBleed, bleedTitle: 'Bleeds' }) },
    { title: 'Output', content: outputPage(app, doc, form) },
    { title: 'Advanced', content: advancedPage(app, form) },
    { title: 'Security', content: securityPage(form) },
  ];
}

function generalPage(form: Form): HTMLElement[] {
  const isOld = ({ compat, standard }: PdfPreset) => compat < '1.5' || standard === 'x1a';
  return [
    settingsGroup(
      'Options',
      form.check(
        'Create layers from top-level layers',
        { get: preset => preset.layers && !isOld(preset), change: layers => ({ layers }) },
        { disabled: isOld },
      ),
      form.check('Embed page thumbnails', 'thumbnails', { disabled: isPdfX }),
      form.check('View PDF after saving', 'viewAfter'),
      form.shown(
        form.help(() => 'Layers need PDF 1.5 or later.'),
        ({ compat }) => compat < '1.5',
      ),
    ),
  ];
}

function compressionPage(form: Form): HTMLElement[] {
  const levels = JPEG_QUALITY_LEVELS.map(([value, label]) => ({ value: String(value), label }));
  const levelNear = ({ jpegQuality }: PdfPreset) =>
    JPEG_QUALITY_LEVELS.find(([quality]) => Math.abs(quality - jpegQuality) <= 0.01)?.[0] ?? 0.85;
  return [
    settingsGroup(
      'Images',
      form.row(
        'Downsampling',
        form.select(
          'downsample',
          choices({
            none: 'Do Not Downsample',
            average: 'Average Downsampling',
            bicubic: 'Bicubic Downsampling',
          }),
        ),
      ),
      form.row(
        'To',
        form.number('downsamplePpi', {
          min: 9,
          max: 2400,
          name: 'Downsample to (ppi)',
          disabled: keepsSize,
        }),
        'ppi for images above',
        form.number('downsampleAbove', {
          min: 9,
          max: 4800,
          name: 'Downsample images above (ppi)',
          disabled: keepsSize,
        }),
        'ppi',
      ),
      form.row(
        'Compression',
        form.select(
          'imageCompression',
          choices({ auto: 'Automatic (keep JPEG, ZIP otherwise)', jpeg: 'JPEG', zip: 'ZIP' }),
        ),
      ),
      form.row(
        'Image quality',
        form.select(
          {
            get: preset => String(levelNear(preset)),
            change: quality => ({ jpegQuality: Number(quality) }),
          },
          levels,
          { disabled: ({ imageCompression }) => imageCompression !== 'jpeg' },
        ),
      ),
    ),
    settingsGroup('Text and Line Art', form.check('Compress text and line art', 'compressArt')),
  ];
}

function outputPage(app: App, doc: DocumentView | undefined, form: Form): HTMLElement[] {
  const presses = profileOptions('CMYK', { outputOnly: true });
  const screens = profileOptions('RGB');
  const own = doc
    ? `Document CMYK (${profileDisplayName(documentCmykProfile(app, doc))})`
    : 'Document CMYK profile';
  const destinations = (preset: PdfPreset): SelectOption[] => {
    const offered = [
      ['cmyk:document', own],
      ...presses.map(([id, label]) => [`cmyk:${id}`, `CMYK: ${label}`]),
      ...(isX1a(preset) ? [] : screens.map(([id, label]) => [`rgb:${id}`, `RGB: ${label}`])),
    ];
    return withChosen(offered, preset.destination);
  };
  return [
    settingsGroup(
      'Color',
      form.row(
        'Color conversion',
        form.select(
          'colorConversion',
          choices({ none: 'No Conversion', convert: 'Convert to Destination' }),
          {
            disabled: isX1a,
          },
        ),
      ),
      form.row('Destination', form.select('destination', destinations, { disabled: keepsColors })),
      form.row(
        'Profile inclusion',
        form.select(
          'profileInclusion',
          choices({ include: 'Include profiles (ICC-based colors)', none: 'Don’t include profiles' }),
          { disabled: isPdfX },
        ),
      ),
      form.check('Convert spot colors to process', 'spotsToProcess'),
      form.help(preset => colorHelp(app, doc, preset)),
    ),
    settingsGroup(
      'Output Intent',
      form.row(
        'Printing condition',
        form.select(
          'outputIntent',
          ({ outputIntent }) =>
            withChosen(
              [['document', 'Same as the destination (or document CMYK)'], ...presses],
              outputIntent,
            ),
          { disabled: preset => !hasStandard(preset) },
        ),
      ),
      form.help(preset =>
        hasStandard(preset)
          ? 'The printing condition’s profile is embedded in the file.'
          : 'Choose a print production or PDF/X standard to describe the printing condition in the file.',
      ),
    ),
  ];
}

/** Adds the chosen profile if it is missing, so that opening the dialog doesn't change it. */
function withChosen(offered: readonly (readonly string[])[], chosen: string): SelectOption[] {
  const options = offered.map(([value, label]) => ({ value, label }));
  return options.some(({ value }) => value === chosen)
    ? options
    : [...options, { value: chosen, label: 'Missing profile' }];
}

/** Describes the color space of the output file. */
function colorHelp(app: App, doc: DocumentView | undefined, preset: PdfPreset): string {
  const output = doc && pdfOutputProfile(app, doc, preset);
  const name = output && profileDisplayName(output.id);
  const isCmyk = output?.kind === 'cmyk' || (!keepsColors(preset) && preset.destination.startsWith('cmyk:'));
  if (!isCmyk) return `Colors are written as RGB${name ? ` in ${name}` : ''}.`;
  return `Colors are written as CMYK${name ? ` for ${name}` : ''}; CMYK numbers of the document’s own profile are kept.`;
}

function advancedPage(app: App, form: Form): HTMLElement[] {
  const hasOutlines = !!app.textOutlines;
  return [
    settingsGroup(
      'Fonts',
      form.check(
        'Convert text to outlines',
        {
          get: ({ textOutlines }) => textOutlines && hasOutlines,
          change: textOutlines => ({ textOutlines }),
        },
        { disabled: () => !hasOutlines },
      ),
    ),
    settingsGroup(
      'Overprint and Transparency Flattener Options',
      form.row(
        'Overprints',
        form.select('overprint', choices({ preserve: 'Preserve', simulate: 'Simulate', discard: 'Discard' })),
      ),
      form.check('Flatten transparency', 'flatten', { disabled: isX1a }),
      form.row(
        'Preset',
        form.select('flattener', flattenerChoices(app), {
          name: 'Flattener preset',
          disabled: ({ flatten }) => !flatten,
        }),
      ),
      form.help(
        () =>
          'Flattening turns transparent artwork into images for printers and older workflows without transparency.',
      ),
    ),
  ];
}

function securityPage(form: Form): HTMLElement[] {
  return [
    settingsGroup(
      'Document Open Password',
      form.check('Require a password to open the document', 'requireOpen', { disabled: hasStandard }),
      form.row(
        'Open password',
        password(form, 'openPassword', {
          name: 'Document open password',
          disabled: preset => hasStandard(preset) || !preset.requireOpen,
        }),
      ),
    ),
    settingsGroup(
      'Permissions',
      form.check('Restrict editing and printing', 'restrict', { disabled: hasStandard }),
      form.row(
        'Permissions password',
        password(form, 'permissionsPassword', { name: 'Permissions password', disabled: isUnrestricted }),
      ),
      form.row(
        'Printing allowed',
        form.select('printing', choices({ none: 'None', low: 'Low Resolution', high: 'High Resolution' }), {
          disabled: isUnrestricted,
        }),
      ),
      form.row(
        'Changes allowed',
        form.select(
          'changes',
          choices({
            none: 'None',
            assemble: 'Inserting, deleting and rotating pages',
            fill: 'Filling in form fields and signing',
            comment: 'Commenting, filling in form fields and signing',
            any: 'Any except extracting pages',
          }),
          { disabled: isUnrestricted },
        ),
      ),
      form.check('Enable copying of text, images and other content', 'copy', { disabled: isUnrestricted }),
      form.check('Enable text access for screen readers', 'accessibility', { disabled: isUnrestricted }),
    ),
    form.help(
      () => 'Files are protected with 128-bit AES (PDF 1.6 and later). Passwords are not saved with presets.',
    ),
  ];
}

function password(
  form: Form,
  key: 'openPassword' | 'permissionsPassword',
  { name, disabled }: { name: string; disabled(preset: PdfPreset): boolean },
): HTMLElement {
  const input: HTMLInputElement = buildElement('input', {
    // Prevents browsers from filling in the user's own passwords.
    type: 'password',
    autocomplete: 'new-password',
    'aria-label': name,
    oninput: () => form.change({ [key]: input.value }),
  });
  form.follow(preset => {
    input.disabled = disabled(preset);
    if (input.value !== preset[key]) input.value = preset[key];
  });
  return input;
}
