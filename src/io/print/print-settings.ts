import { enforceChoices, makeBooleans, numberWithin, overlay } from '../../base/setting-values';
import type { Sides } from '../../core/document/node';
import { mmToPt } from '../../core/document/units';
import { normalizeBleed } from '../../files/format/bleed';

const metric = (label: string, w: number, h: number) => ({ label, w: mmToPt(w), h: mmToPt(h) });

/** Paper sizes by key, in points and portrait orientation. */
export const PAPER_SIZES: Readonly<Record<string, { label: string; w: number; h: number }>> = {
  letter: { label: 'Letter', w: 612, h: 792 },
  legal: { label: 'Legal', w: 612, h: 1008 },
  tabloid: { label: 'Tabloid', w: 792, h: 1224 },
  a3: metric('A3', 297, 420),
  a4: metric('A4', 210, 297),
  a5: metric('A5', 148, 210),
  b5: metric('B5', 176, 250),
};

/**
 * The shares of the free space to the left of and above the content, for the nine positions of a 3 × 3 grid.
 */
export const PRINT_ANCHORS = {
  tl: [0, 0],
  t: [0.5, 0],
  tr: [1, 0],
  l: [0, 0.5],
  c: [0.5, 0.5],
  r: [1, 0.5],
  bl: [0, 1],
  b: [0.5, 1],
  br: [1, 1],
} as const satisfies Record<string, readonly [number, number]>;

export type PrintAnchor = keyof typeof PRINT_ANCHORS;

export interface PrinterMarks {
  trim: boolean;
  registration: boolean;
  colorBars: boolean;
  pageInfo: boolean;
}

export const NO_PRINTER_MARKS: PrinterMarks = Object.freeze({
  trim: false,
  registration: false,
  colorBars: false,
  pageInfo: false,
});
export const ALL_PRINTER_MARKS: PrinterMarks = Object.freeze({
  trim: true,
  registration: true,
  colorBars: true,
  pageInfo: true,
});

/** The layout of a page of artwork on a sheet. All lengths are in points. */
export interface PrintPageSetup {
  /** `artboard` for a sheet of the content's size, a key of `PAPER_SIZES`, or `custom`. */
  media: string;
  mediaW: number;
  mediaH: number;
  orientation: 'auto' | 'portrait' | 'landscape';
  scaling: 'none' | 'fit' | 'custom' | 'tile';
  /** In percent; only for `custom` and `tile`. */
  scale: number;
  anchor: PrintAnchor;
  /** The offset of the content from its anchored position. */
  offsetX: number;
  offsetY: number;
  /** The overlap of neighboring tiles. */
  overlap: number;
  bleed: Sides;
  marks: PrinterMarks;
  markWeight: number;
  /** The distance between bleed and marks. */
  markOffset: number;
  markType: 'roman' | 'japanese';
}

export interface PrintSettings extends PrintPageSetup {
  /** The artboards to print. Only used by the dialog and never stored. */
  which?: 'all' | 'current' | 'range';
  range?: string;
  /** Prints all visible artwork as one page. */
  ignoreArtboards: boolean;
  /** Skips artboards without visible artwork. */
  skipBlank: boolean;
  layers: 'printable' | 'visible' | 'all';
  /** Uses the document's bleed instead of `bleed`. */
  useDocBleed: boolean;
  copies: number;
  collate: boolean;
  reverse: boolean;
  mode: 'composite' | 'separations';
  /** `down` mirrors the output. */
  emulsion: 'up' | 'down';
  image: 'positive' | 'negative';
  color: 'color' | 'gray';
  spotToProcess: boolean;
  overprintBlack: boolean;
  /** Inks that aren't printed: `c`, `m`, `y`, `k` or ids of spot swatches. */
  skipPlates: string[];
  textMode: 'text' | 'outlines';
  /** `proof` simulates a press. */
  colorHandling: 'browser' | 'proof';
  /** `document`, or the id of a CMYK profile. */
  printerProfile: string;
  intent: 'perceptual' | 'saturation' | 'relative' | 'absolute';
  bitmap: boolean;
  bitmapPpi: number;
  overprints: 'discard' | 'simulate';
  /** The name of a flattener preset. */
  flattener: string;
}

export const PRINT_PAGE_DEFAULTS: Readonly<PrintPageSetup> = Object.freeze({
  media: 'artboard',
  mediaW: 612,
  mediaH: 792,
  orientation: 'auto',
  scaling: 'none',
  scale: 100,
  anchor: 'c',
  offsetX: 0,
  offsetY: 0,
  overlap: 0,
  bleed: Object.freeze({ top: 0, right: 0, bottom: 0, left: 0 }),
  marks: NO_PRINTER_MARKS,
  markWeight: 0.25,
  markOffset: 6,
  markType: 'roman',
});

/** The stored settings. The dialog adds its own `which` and `range`. */
export const DEFAULT_PRINT_SETTINGS: Readonly<PrintSettings> = Object.freeze({
  ...PRINT_PAGE_DEFAULTS,
  which: 'all',
  range: '',
  ignoreArtboards: false,
  skipBlank: false,
  layers: 'printable',
  useDocBleed: false,
  copies: 1,
  collate: true,
  reverse: false,
  mode: 'composite',
  emulsion: 'up',
  image: 'positive',
  color: 'color',
  spotToProcess: false,
  overprintBlack: false,
  skipPlates: [],
  textMode: 'text',
  colorHandling: 'browser',
  printerProfile: 'document',
  intent: 'relative',
  bitmap: false,
  bitmapPpi: 300,
  overprints: 'discard',
  flattener: 'Medium Resolution',
});

const PRINT_ENUMS = {
  orientation: ['auto', 'portrait', 'landscape'],
  scaling: ['none', 'fit', 'custom', 'tile'],
  layers: ['printable', 'visible', 'all'],
  markType: ['roman', 'japanese'],
  mode: ['composite', 'separations'],
  emulsion: ['up', 'down'],
  image: ['positive', 'negative'],
  color: ['color', 'gray'],
  textMode: ['text', 'outlines'],
  colorHandling: ['browser', 'proof'],
  intent: ['perceptual', 'saturation', 'relative', 'absolute'],
  overprints: ['discard', 'simulate'],
} as const satisfies { [K in keyof PrintSettings]?: readonly PrintSettings[K][] };

/**
 * The allowed side lengths of a sheet in points and scales in percent. Other values would result in endless
 * jobs. Plans and maps are drawn at their real size and printed at 1 : 500 or 1 : 50,000.
 */
export const PRINT_LIMITS = { side: [36, 14_400], scale: [0.001, 1000] } as const;

const FLAGS = [
  ...(['collate', 'reverse', 'ignoreArtboards', 'skipBlank'] as const),
  ...(['useDocBleed', 'spotToProcess', 'overprintBlack', 'bitmap'] as const),
];

/** Returns complete and valid settings from any stored or given values. */
export function normalizePrintSettings(values: object = {}): PrintSettings {
  const usual = DEFAULT_PRINT_SETTINGS;
  const settings = overlay<PrintSettings>(usual, values);
  enforceChoices(settings, PRINT_ENUMS, usual);
  makeBooleans(settings, FLAGS);
  const { side, scale } = PRINT_LIMITS;
  const within = (key: NumberKey, [min, max]: readonly number[] = [-Infinity, Infinity]) => {
    settings[key] = numberWithin(settings[key], min, max, usual[key]);
  };
  within('mediaW', side);
  within('mediaH', side);
  within('scale', scale);
  for (const key of ['offsetX', 'offsetY'] as const) within(key);
  for (const key of ['overlap', 'markWeight', 'markOffset'] as const) within(key, [0, Infinity]);
  within('copies', [1, 999]);
  within('bitmapPpi', [36, 1200]);
  settings.copies = Math.round(settings.copies);
  settings.bitmapPpi = Math.round(settings.bitmapPpi);
  settings.bleed = normalizeBleed(settings.bleed);
  settings.marks = markFlags(settings.marks);
  settings.skipPlates = Array.isArray(settings.skipPlates) ? settings.skipPlates.map(String) : [];
  for (const key of ['media', 'anchor', 'printerProfile', 'flattener'] as const)
    settings[key] = String(settings[key]) as never;
  delete settings.which;
  delete settings.range;
  return settings;
}

type NumberKey = {
  [K in keyof PrintSettings]-?: PrintSettings[K] extends number ? K : never;
}[keyof PrintSettings];

/** Returns valid printer marks from any value. */
export function markFlags(given: unknown): PrinterMarks {
  const marks = overlay(NO_PRINTER_MARKS, given);
  makeBooleans(marks, ['trim', 'registration', 'colorBars', 'pageInfo']);
  return marks;
}
