import { loadOnce } from '../../base/load-once';
import { onOff } from '../../base/setting-values';
import type { Sides } from '../../core/document/node';
import {
  ALL_PRINTER_MARKS,
  DEFAULT_PRINT_SETTINGS,
  NO_PRINTER_MARKS,
  normalizePrintSettings,
  type PrinterMarks,
  type PrintSettings,
} from '../../io/print/print-settings';
import { type Presets, registerPresetKind, type SummaryRow } from '../presets/preset-registry';

const dialog = loadOnce(() => import('./print-dialog'));

declare module '../presets/preset-registry' {
  interface PresetValues {
    print: PrintSettings;
  }
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    printPresets?: Presets<PrintSettings>;
  }
}

const onLetter = { media: 'letter', scaling: 'fit' } as const;
const preset = (changes: Partial<PrintSettings>) =>
  normalizePrintSettings({ ...DEFAULT_PRINT_SETTINGS, ...changes });

const PRINT_PRESETS: Presets<PrintSettings> = {
  Default: preset({}),
  'Fit to Letter': preset(onLetter),
  'Proof with Marks': preset({ ...onLetter, useDocBleed: true, marks: ALL_PRINTER_MARKS }),
  'Separations Proof': preset({
    ...onLetter,
    mode: 'separations',
    marks: { ...ALL_PRINTER_MARKS, colorBars: false },
  }),
};

const LAYERS = { printable: 'Visible & printable', visible: 'Visible', all: 'All' };

/** Returns a line for each setting of a preset. */
function printSettingsSummary(settings: PrintSettings): SummaryRow[] {
  const { copies, collate, reverse, mode, color, emulsion, image } = settings;
  const order = copies > 1 ? (collate ? ', collated' : ', not collated') : '';
  const composite = color === 'gray' ? 'Composite grayscale' : 'Composite color';
  const sides = `${emulsion === 'down' ? 'Down' : 'Up'} / ${image === 'negative' ? 'Negative' : 'Positive'}`;
  return [
    ['Copies', `${copies}${order}${reverse ? ', reverse order' : ''}`],
    ['Media', mediaText(settings)],
    ['Orientation', settings.orientation],
    ['Print layers', LAYERS[settings.layers]],
    ['Scaling', scalingText(settings)],
    ["Printer's marks", marksSummary(settings)],
    ['Bleed', bleedSummary(settings)],
    ['Mode', mode === 'separations' ? 'Separations (host-based)' : composite],
    ['Emulsion / image', sides],
    ['Spot colors to process', onOff(settings.spotToProcess)],
    ['Overprint black', onOff(settings.overprintBlack)],
    ['Text', settings.textMode === 'outlines' ? 'Outlines' : 'Text'],
    [
      'Color handling',
      settings.colorHandling === 'proof'
        ? `Simulate press (${settings.printerProfile})`
        : 'Browser and printer',
    ],
    ['Print as bitmap', settings.bitmap ? `${settings.bitmapPpi} ppi` : 'Off'],
    ['Overprints', settings.overprints === 'simulate' ? 'Simulate' : 'Discard'],
    ['Flattener preset', settings.flattener],
  ];
}

function mediaText({ media, mediaW, mediaH }: PrintSettings): string {
  if (media === 'artboard') return 'Defined by artboard';
  return media === 'custom' ? `${Math.round(mediaW)} × ${Math.round(mediaH)} pt` : media.toUpperCase();
}

function scalingText({ scaling, scale }: PrintSettings): string {
  return { none: 'Do not scale', fit: 'Fit to page', custom: `${scale}%`, tile: `Tile at ${scale}%` }[
    scaling
  ];
}

const MARK_NAMES: Record<keyof PrinterMarks, string> = {
  trim: 'trim',
  registration: 'registration',
  colorBars: 'color bars',
  pageInfo: 'page information',
};

/** Lists the enabled printer's marks for preset summaries. */
export function marksSummary({ marks, markType }: { marks: PrinterMarks; markType: string }): string {
  const names = (Object.keys(NO_PRINTER_MARKS) as (keyof PrinterMarks)[])
    .filter(key => marks[key])
    .map(key => MARK_NAMES[key]);
  return names.length ? `${names.join(', ')} (${markType})` : 'None';
}

export function bleedSummary({ useDocBleed, bleed }: { useDocBleed: boolean; bleed: Sides }): string {
  if (useDocBleed) return 'Document bleed';
  const { top, bottom, left, right } = bleed;
  return `${[top, bottom, left, right].map(side => Math.round(side * 100) / 100).join(' / ')} pt`;
}

registerPresetKind('print', {
  title: 'Print Presets',
  noun: 'Print Preset',
  key: 'printPresets',
  builtins: PRINT_PRESETS,
  normalize: normalizePrintSettings,
  summary: printSettingsSummary,
  edit: async (app, preset) => (await dialog()).printPresetDialog(app, preset),
});
