import { UserError } from '../../base/user-error';
import {
  documentCmykProfile,
  documentProofTransform,
  documentRgbProfile,
  transformOptions,
} from '../../color/management/document-profiles';
import { inkDocument, spotDocument } from '../../color/separations/plate-document';
import { type PlateUsage, platesUsed } from '../../color/separations/plates-used';
import { spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { plainPress } from '../../engines/color/icc/plain-press';
import { showInk } from '../../engines/color/icc/press';
import { PROCESS_INK_NAMES, PROCESS_INKS, type ProcessInk } from '../../engines/color/icc/press-models';
import { resolveProfileId } from '../../engines/color/profiles/profile-registry';
import { colorTransform } from '../../engines/color/profiles/profile-transforms';
import { MOST_SHEETS, type PrintPage } from '../../io/print/print-pages';
import type { PrintSettings } from '../../io/print/print-settings';
import type { App } from '../../shell/app/app';
import { flattenerPreset } from '../flatten/flattener-presets';
import { overprintBlackView, printLayersView, spotToProcessView } from './document-views';

/** A printing plate: a single ink, or all inks together. */
export interface PrintPlate {
  /** `composite`, `c`, `m`, `y`, `k`, or the swatch id of a spot ink. */
  id: string;
  /** Empty for the composite. */
  name: string;
  spot: boolean;
  /** Whether any artwork uses this ink. */
  used: boolean;
}

export interface PrintSheet {
  page: PrintPage;
  plate: PrintPlate;
  /** The position of the page in the job. */
  n: number;
}

const COMPOSITE: PrintPlate = { id: 'composite', name: '', spot: false, used: true };

/** Returns the CMYK profile of the printer or simulated press. */
export function printerProfileFor(
  app: App,
  doc: DocumentView | null,
  { printerProfile }: Pick<PrintSettings, 'printerProfile'>,
): string {
  return printerProfile && printerProfile !== 'document'
    ? resolveProfileId(printerProfile, 'CMYK')
    : documentCmykProfile(app, doc);
}

/**
 * Returns all inks of a document and whether its artwork uses them. Without a document, returns the process
 * inks.
 */
export function documentInks(app: App, doc: DocumentView | null, settings: PrintSettings): PrintPlate[] {
  const shown = doc && printLayersView(doc, settings.layers);
  const view = shown && settings.spotToProcess ? spotToProcessView(shown) : shown;
  const usage = view && usageOf(app, view, settings);
  const process = PROCESS_INKS.map(id => ({
    id,
    name: PROCESS_INK_NAMES[id],
    spot: false,
    used: !usage || usage.process.has(id),
  }));
  if (!view) return process;
  const spots = spotInks(view).map(({ id, name }) => ({
    id,
    name,
    spot: true,
    used: !usage || usage.spots.has(id),
  }));
  return [...process, ...spots];
}

/**
 * Returns null if some artwork can't be generated. All inks then count as used, and printing reports the
 * error.
 */
function usageOf(app: App, view: DocumentView, settings: PrintSettings): PlateUsage | null {
  try {
    return platesUsed(view, printerProfileFor(app, view, settings), documentRgbProfile(app, view));
  } catch {
    return null;
  }
}

/** Returns the plates that each page is printed with. */
export function printPlates(app: App, doc: DocumentView, settings: PrintSettings): PrintPlate[] {
  if (settings.mode !== 'separations') return [COMPOSITE];
  return documentInks(app, doc, settings).filter(({ id }) => !settings.skipPlates.includes(id));
}

/** Returns the sheets of a print job in printing order. */
export function printSheets(
  pages: readonly PrintPage[],
  plates: readonly PrintPlate[],
  { copies, collate, reverse }: Pick<PrintSettings, 'copies' | 'collate' | 'reverse'>,
): PrintSheet[] {
  const count = pages.length * plates.length * copies;
  if (count > MOST_SHEETS)
    throw new UserError(
      `This job has ${count} sheets, more than can be printed at once. Print fewer copies.`,
    );
  const sheets = pages.flatMap((page, n) => plates.map(plate => ({ page, plate, n })));
  if (reverse) sheets.reverse();
  const copied = Array.from({ length: copies }, (_, copy) => copy);
  return collate ? copied.flatMap(() => sheets) : sheets.flatMap(sheet => copied.map(() => sheet));
}

/** Whether sheets are rasterized before printing. */
export function printNeedsRaster(settings: PrintSettings): boolean {
  const { mode, bitmap, overprints } = settings;
  return mode === 'separations' || bitmap || overprints === 'simulate' || simulatesPress(settings);
}

function simulatesPress({ mode, colorHandling }: PrintSettings): boolean {
  return mode === 'composite' && colorHandling === 'proof';
}

/** Whether rasterized sheets show overprinting. */
export function showsOverprints(settings: PrintSettings): boolean {
  return printNeedsRaster(settings) && (settings.overprints === 'simulate' || settings.overprintBlack);
}

/** Returns the resolution of rasterized sheets, in pixels per inch. */
export function printRasterPpi(app: App, { bitmap, bitmapPpi, flattener }: PrintSettings): number {
  return bitmap ? bitmapPpi : flattenerPreset(app, flattener).lineArtPpi;
}

/** Returns the conversion from the document's colors to the printer's inks. */
export function plateTransform(
  app: App,
  doc: DocumentView,
  settings: Pick<PrintSettings, 'printerProfile' | 'intent'>,
): ColorTransform | null {
  const { intent } = settings;
  const printer = printerProfileFor(app, doc, settings);
  return colorTransform(documentRgbProfile(app, doc), printer, transformOptions(app, { intent }));
}

/** Returns the conversion that simulates a press, or null if none is simulated. */
export function pressProof(app: App, doc: DocumentView, settings: PrintSettings): ColorTransform | null {
  if (!simulatesPress(settings)) return null;
  const { intent } = settings;
  const device = printerProfileFor(app, doc, settings);
  return documentProofTransform(app, doc, { device, ...transformOptions(app, { intent }) });
}

/** Converts the colors of opaque pixels in place. */
export function proofPixels(pixels: Uint8ClampedArray, transform: ColorTransform): void {
  const rgb = [0, 0, 0];
  const out = [0, 0, 0];
  let last = -1;
  for (let i = 0; i < pixels.length; i += 4) {
    const color = (pixels[i] << 16) | (pixels[i + 1] << 8) | pixels[i + 2];
    if (color !== last) {
      for (let k = 0; k < 3; k++) rgb[k] = pixels[i + k] / 255;
      transform.fast(rgb, out);
      last = color;
    }
    for (let k = 0; k < 3; k++) pixels[i + k] = out[k] * 255;
  }
}

/** Returns the document as one plate prints it: the more ink, the darker. */
export function plateView(
  app: App,
  doc: DocumentView,
  settings: PrintSettings,
  plate: PrintPlate,
): DocumentView {
  const view = printedView(doc, settings);
  if (settings.mode !== 'separations') return view;
  if (plate.spot) return spotDocument(view, plate.id);
  return inkDocument(view, plate.id as ProcessInk, plateTransform(app, doc, settings) ?? plainPress());
}

/** Returns the document that is split into plates. */
export function printedView(
  doc: DocumentView,
  { layers, overprintBlack, mode, spotToProcess }: PrintSettings,
): DocumentView {
  const view = printLayersView(doc, layers);
  const inks = mode === 'separations' && spotToProcess ? spotToProcessView(view) : view;
  return overprintBlack ? overprintBlackView(inks) : inks;
}

/** Whether a plate is rendered in color and reduced to its ink afterwards. */
export function isProcessPlate({ id, spot }: PrintPlate): boolean {
  return !spot && id !== COMPOSITE.id;
}

/** Converts colors to the amount of ink on one process plate: the more ink, the darker. */
export function plateToGray(
  pixels: Uint8ClampedArray,
  transform: ColorTransform,
  { id }: Pick<PrintPlate, 'id'>,
): void {
  showInk(pixels, transform, PROCESS_INKS.indexOf(id as ProcessInk));
}
