import { enforceChoices, makeBooleans, numberWithin, overlay } from '../../base/setting-values';
import type { Sides } from '../../core/document/node';
import { normalizeBleed } from '../../files/format/bleed';
import {
  markFlags,
  NO_PRINTER_MARKS,
  PRINT_PAGE_DEFAULTS,
  type PrinterMarks,
} from '../../io/print/print-settings';

/** All settings of a PDF export. Lengths are in points, resolutions in pixels per inch. */
export interface PdfPreset {
  /** The requested PDF version. `pdfVersionFor` returns the one that is written. */
  compat: '1.4' | '1.5' | '1.6' | '1.7';
  /** `press` adds an output intent for print production. The others are PDF/X-1a:2001 and PDF/X-4. */
  standard: 'none' | 'press' | 'x1a' | 'x4';
  /** Whether top-level layers can be toggled in PDF viewers. */
  layers: boolean;
  thumbnails: boolean;
  /** Whether the file is opened after the export. */
  viewAfter: boolean;
  downsample: 'none' | 'average' | 'bicubic';
  downsamplePpi: number;
  /** Only images above this resolution are downsampled. */
  downsampleAbove: number;
  /** `auto` keeps JPEG images and compresses all others losslessly. */
  imageCompression: 'auto' | 'jpeg' | 'zip';
  /** From 0.05 to 1. */
  jpegQuality: number;
  compressArt: boolean;
  marks: PrinterMarks;
  markType: 'roman' | 'japanese';
  markWeight: number;
  markOffset: number;
  /** Whether the document's bleed replaces `bleed`. */
  useDocBleed: boolean;
  bleed: Sides;
  colorConversion: 'none' | 'convert';
  /** `cmyk:` or `rgb:`, followed by `document` or a profile id. */
  destination: string;
  profileInclusion: 'include' | 'none';
  spotsToProcess: boolean;
  /** `document` or the id of a CMYK profile. Ignored without a standard. */
  outputIntent: string;
  textOutlines: boolean;
  overprint: 'preserve' | 'simulate' | 'discard';
  flatten: boolean;
  /** The name of a flattener preset. */
  flattener: string;
  requireOpen: boolean;
  /** Passwords are entered for each export and never stored. */
  openPassword: string;
  restrict: boolean;
  permissionsPassword: string;
  printing: 'none' | 'low' | 'high';
  changes: 'none' | 'assemble' | 'fill' | 'comment' | 'any';
  copy: boolean;
  /** Whether screen readers can read the text of a restricted file. */
  accessibility: boolean;
}

export const DEFAULT_PDF_PRESET: Readonly<PdfPreset> = Object.freeze({
  compat: '1.7',
  standard: 'none',
  layers: false,
  thumbnails: false,
  viewAfter: false,
  downsample: 'bicubic',
  downsamplePpi: 300,
  downsampleAbove: 450,
  imageCompression: 'auto',
  jpegQuality: 0.85,
  compressArt: true,
  marks: NO_PRINTER_MARKS,
  markType: 'roman',
  markWeight: 0.25,
  markOffset: 6,
  useDocBleed: true,
  bleed: PRINT_PAGE_DEFAULTS.bleed,
  colorConversion: 'none',
  destination: 'cmyk:document',
  profileInclusion: 'include',
  spotsToProcess: false,
  outputIntent: 'document',
  textOutlines: true,
  overprint: 'preserve',
  flatten: false,
  flattener: 'Medium Resolution',
  requireOpen: false,
  openPassword: '',
  restrict: false,
  permissionsPassword: '',
  printing: 'high',
  changes: 'any',
  copy: true,
  accessibility: true,
});

export const PDF_ENUMS = {
  compat: ['1.4', '1.5', '1.6', '1.7'],
  standard: ['none', 'press', 'x1a', 'x4'],
  profileInclusion: ['include', 'none'],
  downsample: ['none', 'average', 'bicubic'],
  imageCompression: ['auto', 'jpeg', 'zip'],
  markType: ['roman', 'japanese'],
  colorConversion: ['none', 'convert'],
  overprint: ['preserve', 'simulate', 'discard'],
  printing: ['none', 'low', 'high'],
  changes: ['none', 'assemble', 'fill', 'comment', 'any'],
} as const satisfies { [K in keyof PdfPreset]?: readonly PdfPreset[K][] };

export const PDF_STANDARDS: Record<PdfPreset['standard'], string> = {
  none: 'None',
  press: 'Print production (output intent)',
  x1a: 'PDF/X-1a:2001',
  x4: 'PDF/X-4',
};

const FLAGS = [
  ...(['layers', 'thumbnails', 'viewAfter', 'compressArt', 'useDocBleed', 'spotsToProcess'] as const),
  ...(['textOutlines', 'flatten', 'requireOpen', 'restrict', 'copy', 'accessibility'] as const),
];
const TEXTS = ['openPassword', 'permissionsPassword', 'destination', 'outputIntent', 'flattener'] as const;
const MOST_BLEED = 72;

/** Completes and validates a preset, and applies the rules of its standard. */
export function normalizePdfPreset(values: object = {}): PdfPreset {
  const usual = DEFAULT_PDF_PRESET;
  const preset = overlay<PdfPreset>(usual, values);
  enforceChoices(preset, PDF_ENUMS, usual);
  const within = (
    key: 'downsamplePpi' | 'downsampleAbove' | 'jpegQuality' | 'markWeight' | 'markOffset',
    min: number,
    max: number,
  ) => {
    preset[key] = numberWithin(preset[key], min, max, usual[key]);
  };
  within('downsamplePpi', 9, 2400);
  within('downsampleAbove', 9, 4800);
  within('jpegQuality', 0.05, 1);
  within('markWeight', 0.05, 2);
  within('markOffset', 0, 72);
  const { top, bottom, left, right } = normalizeBleed(preset.bleed);
  const side = (value: number) => Math.min(Math.max(value, 0), MOST_BLEED);
  preset.bleed = { top: side(top), bottom: side(bottom), left: side(left), right: side(right) };
  preset.marks = markFlags(preset.marks);
  makeBooleans(preset, FLAGS);
  for (const key of TEXTS) preset[key] = String(preset[key] ?? '');
  if (!/^(cmyk|rgb):/.test(preset.destination)) preset.destination = usual.destination;
  preset.downsampleAbove = Math.max(preset.downsampleAbove, preset.downsamplePpi);
  return applyPdfStandard(preset);
}

/** Changes a preset to comply with its standard, and returns it. */
function applyPdfStandard(preset: PdfPreset): PdfPreset {
  if (preset.standard === 'x1a') {
    const destination = preset.destination.startsWith('cmyk:') ? preset.destination : 'cmyk:document';
    Object.assign(preset, {
      colorConversion: 'convert',
      destination,
      flatten: true,
      profileInclusion: 'none',
    });
    Object.assign(preset, { layers: false, thumbnails: false });
  }
  if (preset.standard === 'x4') {
    Object.assign(preset, { thumbnails: false, profileInclusion: 'include' });
    if (preset.compat < '1.6') preset.compat = '1.6';
  }
  if (isPdfX(preset)) Object.assign(preset, { requireOpen: false, restrict: false });
  return preset;
}

/** Returns a preset without its passwords. */
export function pdfPresetForStorage(values: object): PdfPreset {
  return { ...normalizePdfPreset(values), openPassword: '', permissionsPassword: '' };
}

export function isPdfX({ standard }: Partial<PdfPreset>): boolean {
  return standard === 'x1a' || standard === 'x4';
}

/** Whether the file is encrypted. */
export function pdfSecurityOn(preset: Partial<PdfPreset>): boolean {
  const { standard = 'none', requireOpen, openPassword, restrict } = preset;
  return standard === 'none' && ((!!requireOpen && !!openPassword) || !!restrict);
}

/**
 * Returns the written PDF version: the one that the standard or the encryption requires, or else the
 * requested one.
 */
export function pdfVersionFor(preset: Partial<PdfPreset>): string {
  const { standard, compat = DEFAULT_PDF_PRESET.compat } = preset;
  if (standard === 'x1a') return '1.3';
  return pdfSecurityOn(preset) && compat < '1.6' ? '1.6' : compat;
}
