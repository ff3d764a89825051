import { clamp } from '../../base/numbers';
import { UserError } from '../../base/user-error';
import type { Rect } from '../../core/geometry/types';
import { normalizeBleed } from '../../files/format/bleed';
import {
  markFlags,
  PAPER_SIZES,
  PRINT_ANCHORS,
  PRINT_LIMITS,
  PRINT_PAGE_DEFAULTS,
  type PrintPageSetup,
} from './print-settings';
import { marksMargin, type PrinterMark, printerMarks } from './printer-marks';

/** The part of the artwork on a sheet, and its position there. */
export interface PrintTile {
  /** The page with its bleed, in document points. */
  rect: Rect;
  /** The position of the top left corner of `rect` on the sheet. */
  x: number;
  y: number;
  /** The scale from document points to those of the sheet. */
  s: number;
}

export interface PrintPage {
  w: number;
  h: number;
  /** The position of the sheet if the page is split into tiles. */
  tile?: { row: number; col: number; rows: number; cols: number };
  tiles: PrintTile[];
  marks: PrinterMark[];
}

/** Maximum number of sheets of a job. A typing error in the scale could otherwise result in millions. */
export const MOST_SHEETS = 4000;
export const TOO_MANY_SHEETS = 'This would take thousands of sheets. Choose larger paper or a smaller scale.';
/** Unprintable margin at each edge, in points. */
const EDGE = 18;
const NUMBER_SIZE = 6;
/**
 * Content that is larger than the sheet by up to this length doesn't need another one, since paper sizes are
 * often rounded to whole points.
 */
const ROUNDING = 1;

/**
 * Lays out artwork on sheets: one, or several if it is tiled. `label` is the page information; empty for
 * none.
 */
export function printPages(artwork: Rect, given: Partial<PrintPageSetup>, label = ''): PrintPage[] {
  const settings: PrintPageSetup = {
    ...PRINT_PAGE_DEFAULTS,
    ...given,
    bleed: normalizeBleed(given.bleed),
    marks: markFlags(given.marks),
  };
  const { bleed, media, scaling } = settings;
  const box: Rect = {
    x: artwork.x - bleed.left,
    y: artwork.y - bleed.top,
    w: artwork.w + bleed.left + bleed.right,
    h: artwork.h + bleed.top + bleed.bottom,
  };
  const margin = marksMargin(settings);
  const contentAt = (k: number) => ({ w: box.w * k + 2 * margin, h: box.h * k + 2 * margin });
  const least = PRINT_LIMITS.scale[0] / 100;
  let s = scaling === 'custom' || scaling === 'tile' ? Math.max(least, (settings.scale || 100) / 100) : 1;
  let content = contentAt(s);
  const sheet = sheetSize(settings, content.w, content.h);
  if (scaling === 'fit' && media !== 'artboard') {
    const room = 2 * (EDGE + margin);
    s = Math.max(least, Math.min((sheet.w - room) / box.w, (sheet.h - room) / box.h));
    content = contentAt(s);
  }

  const page = (x: number, y: number, text: string): PrintPage => {
    const onSheet = (rect: Rect): Rect => ({
      x: x + (rect.x - box.x) * s,
      y: y + (rect.y - box.y) * s,
      w: rect.w * s,
      h: rect.h * s,
    });
    return {
      ...sheet,
      tiles: [{ rect: box, x, y, s }],
      marks: printerMarks(settings, onSheet(artwork), onSheet(box), text),
    };
  };
  if (scaling !== 'tile' || (content.w <= sheet.w + ROUNDING && content.h <= sheet.h + ROUNDING)) {
    const [ax, ay] = PRINT_ANCHORS[Object.hasOwn(PRINT_ANCHORS, settings.anchor) ? settings.anchor : 'c'];
    const x = (sheet.w - content.w) * ax + settings.offsetX + margin;
    const y = (sheet.h - content.h) * ay + settings.offsetY + margin;
    return [page(x, y, label)];
  }

  const overlap = clamp(settings.overlap, 0, Math.min(sheet.w, sheet.h) / 2);
  const stepX = sheet.w - overlap;
  const stepY = sheet.h - overlap;
  const cols = Math.max(1, Math.ceil((content.w - overlap - ROUNDING) / stepX));
  const rows = Math.max(1, Math.ceil((content.h - overlap - ROUNDING) / stepY));
  const count = rows * cols;
  if (!(count <= MOST_SHEETS)) throw new UserError(TOO_MANY_SHEETS);
  const info = settings.marks.pageInfo && label;
  return Array.from({ length: count }, (_, i) => {
    const row = Math.floor(i / cols);
    const col = i % cols;
    const tile = { row, col, rows, cols };
    const sheet = page(margin - col * stepX, margin - row * stepY, '');
    if (info) sheet.marks.push(sheetNumber(`${info}  Tile ${i + 1}/${count}`, sheet, tile));
    return { ...sheet, tile };
  });
}

/** Returns the label that identifies a tile, placed in the corner where it meets its neighbors. */
function sheetNumber(
  text: string,
  { w, h }: PrintPage,
  { row, col, rows, cols }: NonNullable<PrintPage['tile']>,
): PrinterMark {
  const edge = EDGE + 4;
  const isLeft = col > 0 || cols === 1;
  const isLow = row < rows - 1 || rows === 1;
  return {
    kind: 'text',
    text,
    size: NUMBER_SIZE,
    x: isLeft ? edge : Math.max(edge, w - edge - 0.6 * NUMBER_SIZE * text.length),
    y: isLow ? h - edge : edge + NUMBER_SIZE,
  };
}

/** Returns the size of the sheet for content of this size, in the chosen orientation. */
function sheetSize(
  { media, mediaW, mediaH, orientation }: PrintPageSetup,
  contentW: number,
  contentH: number,
): { w: number; h: number } {
  if (media === 'artboard') return { w: contentW, h: contentH };
  const paper = Object.hasOwn(PAPER_SIZES, media) ? PAPER_SIZES[media] : PAPER_SIZES.letter;
  const { w, h } = media === 'custom' ? { w: mediaW, h: mediaH } : paper;
  const isLandscape = orientation === 'landscape' || (orientation === 'auto' && contentW > contentH);
  return isLandscape === w > h ? { w, h } : { w: h, h: w };
}
