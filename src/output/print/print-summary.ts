import { roundTo } from '../../base/numbers';
import { pluralCount } from '../../base/plural-count';
import { onOff } from '../../base/setting-values';
import { spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import { formatLength } from '../../core/document/units';
import { profileDisplayName } from '../../engines/color/profiles/profile-registry';
import type { PrintPage } from '../../io/print/print-pages';
import type { PrintSettings } from '../../io/print/print-settings';
import type { App } from '../../shell/app/app';
import { cutOffTexts } from '../cut-off-texts';
import { missingFontsWarning } from '../missing-fonts-warning';
import type { SummaryRow } from '../presets/preset-registry';
import { type PrintPlate, printerProfileFor, printNeedsRaster, printRasterPpi } from './print-plates';
import { marksSummary } from './print-presets';

/** The pages and plates that the Print dialog has calculated for its settings. */
export interface PlannedJob {
  settings: PrintSettings;
  pages: readonly PrintPage[];
  plates: readonly PrintPlate[];
}

/** Summarizes a job in one line, with lengths in the given unit. */
export function summaryLine({ settings, pages, plates }: PlannedJob, unit: string): string {
  const [{ w, h, tiles }] = pages;
  const { copies } = settings;
  const percent = tiles[0].s * 100;
  const size = `${formatLength(w, unit, { suffix: false })} × ${formatLength(h, unit)}`;
  return [
    pluralCount(pages.length * plates.length, 'page') + (copies > 1 ? ` × ${copies} copies` : ''),
    size,
    `${roundTo(percent, percent < 1 ? 4 : 1)}%`,
  ].join(' · ');
}

/** Returns a line for each setting of a print job. */
export function printJobSummary(app: App, doc: DocumentView, job: PlannedJob): SummaryRow[] {
  const { settings, pages, plates } = job;
  const { scaling, scale, marks, markType, mode, color, copies } = settings;
  const isApart = mode === 'separations';
  const sheets = pages.length * plates.length * copies;
  const count = [
    pluralCount(pages.length, 'page'),
    isApart && pluralCount(plates.length, 'plate'),
    copies > 1 && pluralCount(copies, 'copy', 'copies'),
  ];
  const names = plates.map(({ name }) => name).join(', ') || 'no plates';
  const composite = color === 'gray' ? 'Composite grayscale' : 'Composite color';
  const press = profileDisplayName(printerProfileFor(app, doc, settings));
  return [
    ['Pages', `${count.filter(Boolean).join(' × ')} = ${pluralCount(sheets, 'sheet')}`],
    ['Media', pages[0] ? `${Math.round(pages[0].w)} × ${Math.round(pages[0].h)} pt` : '—'],
    [
      'Scaling',
      { none: 'Do not scale', fit: 'Fit to page', custom: `${scale}%`, tile: `Tile at ${scale}%` }[scaling],
    ],
    ["Printer's marks", marksSummary({ marks, markType: markType === 'japanese' ? 'Japanese' : 'Roman' })],
    ['Mode', isApart ? `Separations: ${names}` : composite],
    ['Emulsion', settings.emulsion === 'down' ? 'Down (mirrored)' : 'Up (right reading)'],
    ['Image', settings.image === 'negative' ? 'Negative' : 'Positive'],
    ['Text', settings.textMode === 'outlines' ? 'Converted to outlines' : 'Printed as text'],
    [
      'Color handling',
      !isApart && settings.colorHandling === 'proof' ? `Simulate ${press}` : 'Browser and printer',
    ],
    ['Print as bitmap', settings.bitmap ? `${settings.bitmapPpi} ppi` : 'Off'],
    ['Overprints', settings.overprints === 'simulate' ? 'Simulate' : 'Discard'],
    ['Overprint black', onOff(settings.overprintBlack)],
    ['Flattener preset', settings.flattener],
  ];
}

/** Returns warnings about unexpected results of a print job. */
export function printWarnings(
  app: App,
  doc: DocumentView,
  { settings, pages, plates }: PlannedJob,
): string[] {
  const { mode, spotToProcess, overprints } = settings;
  const isComposite = mode === 'composite';
  const spots = isComposite || spotToProcess ? spotInks(doc).length : 0;
  let overprinting = 0;
  if (isComposite && overprints === 'discard')
    doc.walk(node => {
      if (node.overprintFill || node.overprintStroke) overprinting++;
    });
  const warnings = [
    spots && `${pluralCount(spots, 'spot color')} will print as process color.`,
    overprinting &&
      `${pluralCount(overprinting, 'object')} set to overprint will knock out; choose Simulate under Overprints to see them mixed.`,
    pages.some(isCutOff) && 'The artwork extends beyond the media and will be cut off.',
    !isComposite && !plates.length && 'No plates are selected to print.',
    missingFontsWarning(doc),
    cutOffTexts(doc),
    printNeedsRaster(settings) && `Pages print as images at ${printRasterPpi(app, settings)} ppi.`,
  ];
  return warnings.filter(warning => typeof warning === 'string');
}

/**
 * Whether artwork extends beyond a sheet. Pages split into tiles don't count, since neighboring tiles show
 * the rest.
 */
function isCutOff({ w, h, tile, tiles }: PrintPage): boolean {
  const slack = 0.5;
  return (
    !tile &&
    tiles.some(
      ({ x, y, s, rect }) =>
        x < -slack || y < -slack || x + rect.w * s > w + slack || y + rect.h * s > h + slack,
    )
  );
}
