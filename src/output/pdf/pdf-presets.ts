import { loadOnce } from '../../base/load-once';
import { onOff } from '../../base/setting-values';
import { ALL_PRINTER_MARKS } from '../../io/print/print-settings';
import { type Presets, registerPresetKind, type SummaryRow } from '../presets/preset-registry';
import { bleedSummary, marksSummary } from '../print/print-presets';
import {
  normalizePdfPreset,
  PDF_STANDARDS,
  type PdfPreset,
  pdfPresetForStorage,
  pdfSecurityOn,
  pdfVersionFor,
} from './pdf-preset';

const dialog = loadOnce(() => import('./pdf-options-dialog'));

declare module '../presets/preset-registry' {
  interface PresetValues {
    pdf: PdfPreset;
  }
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    pdfPresets?: Presets<PdfPreset>;
  }
}

const toPress = { marks: ALL_PRINTER_MARKS, useDocBleed: true } as const;

const PDF_PRESETS: Presets<PdfPreset> = {
  'Print Quality': normalizePdfPreset(),
  'Press Ready': normalizePdfPreset({
    ...toPress,
    standard: 'press',
    compat: '1.6',
    colorConversion: 'convert',
  }),
  'Small File': normalizePdfPreset({
    compat: '1.5',
    downsamplePpi: 100,
    downsampleAbove: 150,
    imageCompression: 'jpeg',
    jpegQuality: 0.5,
    colorConversion: 'convert',
    destination: 'rgb:srgb',
  }),
  'Editable Archive': normalizePdfPreset({
    layers: true,
    thumbnails: true,
    downsample: 'none',
    imageCompression: 'zip',
    textOutlines: false,
  }),
  'PDF/X-1a:2001': normalizePdfPreset({ ...toPress, standard: 'x1a' }),
  'PDF/X-4': normalizePdfPreset({ ...toPress, standard: 'x4', compat: '1.6' }),
};

export const JPEG_QUALITY_LEVELS: readonly (readonly [quality: number, name: string])[] = [
  [1, 'Maximum'],
  [0.85, 'High'],
  [0.7, 'Medium'],
  [0.5, 'Low'],
  [0.3, 'Minimum'],
];

/** Returns the name of the matching quality level, or the percentage. */
export function jpegQualityLabel(quality: number): string {
  const level = JPEG_QUALITY_LEVELS.find(([each]) => Math.abs(each - quality) <= 0.01);
  return level ? level[1] : `${Math.round(quality * 100)}%`;
}

/** Returns a generic label for a profile whose name isn't known. */
function profileChoiceLabel(choice: string): string {
  if (choice === 'document') return 'document profile';
  return choice.startsWith('icc:') ? 'loaded profile' : choice;
}

/** Returns a line for each setting of a preset. `names` are the display names of its profiles. */
export function pdfPresetSummary(
  preset: PdfPreset,
  names: { destination?: string; outputIntent?: string } = {},
): SummaryRow[] {
  const { compat, standard, layers, outputIntent } = preset;
  const intentName =
    names.outputIntent ??
    (outputIntent === 'document' ? 'Destination profile' : profileChoiceLabel(outputIntent));
  return [
    ['Compatibility', `PDF ${pdfVersionFor(preset)}`],
    ['Standard', PDF_STANDARDS[standard]],
    ['Layers from top-level layers', onOff(layers && compat >= '1.5')],
    ['Page thumbnails', onOff(preset.thumbnails)],
    ['View after saving', onOff(preset.viewAfter)],
    ['Image downsampling', downsamplingText(preset)],
    ['Image compression', compressionText(preset)],
    ['Compress text and line art', onOff(preset.compressArt)],
    ["Printer's marks", marksSummary(preset)],
    ['Bleed', bleedSummary(preset)],
    ['Color conversion', conversionText(preset, names.destination)],
    [
      'Color profiles',
      preset.profileInclusion === 'include' ? 'Included (ICC-based colors)' : 'Not included',
    ],
    ...(standard === 'none' ? [] : [['Output intent', intentName] as const]),
    ['Spot colors', preset.spotsToProcess ? 'Converted to process' : 'Kept as spot inks'],
    ['Text', preset.textOutlines ? 'Converted to outlines' : 'Kept as text'],
    ['Overprint', { preserve: 'Preserve', simulate: 'Simulate', discard: 'Discard' }[preset.overprint]],
    ['Flatten transparency', preset.flatten ? preset.flattener : 'Off'],
    ['Security', securityText(preset)],
  ];
}

function downsamplingText({ downsample, downsamplePpi, downsampleAbove }: PdfPreset): string {
  if (downsample === 'none') return 'Off';
  const method = downsample === 'average' ? 'Average' : 'Bicubic';
  return `${method} to ${downsamplePpi} ppi above ${downsampleAbove} ppi`;
}

function compressionText({ imageCompression, jpegQuality }: PdfPreset): string {
  if (imageCompression === 'jpeg') return `JPEG, ${jpegQualityLabel(jpegQuality)} quality`;
  return imageCompression === 'zip' ? 'ZIP' : 'Automatic';
}

function conversionText({ colorConversion, destination }: PdfPreset, name?: string): string {
  if (colorConversion === 'none') return 'None';
  const [space, profile] = splitDestination(destination);
  return `To ${space.toUpperCase()} (${name ?? profileChoiceLabel(profile)})`;
}

/** Splits a destination into its color space and profile. */
export function splitDestination(destination: string): [space: 'rgb' | 'cmyk', profile: string] {
  const at = destination.indexOf(':');
  return [destination.slice(0, at) === 'rgb' ? 'rgb' : 'cmyk', destination.slice(at + 1)];
}

function securityText(preset: PdfPreset): string {
  if (!pdfSecurityOn(preset)) return 'None';
  const toOpen = preset.requireOpen && preset.openPassword ? ', password to open' : '';
  return `AES 128-bit${toOpen}${preset.restrict ? ', restricted' : ''}`;
}

registerPresetKind('pdf', {
  title: 'PDF Presets',
  noun: 'PDF Preset',
  key: 'pdfPresets',
  builtins: PDF_PRESETS,
  normalize: pdfPresetForStorage,
  summary: pdfPresetSummary,
  edit: async (app, preset) => (await dialog()).pdfPresetDialog(app, preset),
});
