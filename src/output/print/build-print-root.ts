/*
 * Turns pages and print settings into the DOM that the browser prints. Each combination of page
 * and plate becomes a sheet, whose tiles and marks are drawn into one SVG and wrapped in a page
 * element of fixed size. Sheets are handled one after another, so an abort or the size limit takes
 * effect between drawings. Image URLs collect in the shared `PrintedArtwork` and pass to the
 * caller on success, but are revoked here on failure.
 */
import type { WorkControls } from '../../base/long-work';
import { UserError } from '../../base/user-error';
import { intersectRect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Rect } from '../../core/geometry/types';
import type { PrintPage, PrintTile } from '../../io/print/print-pages';
import type { PrintSettings } from '../../io/print/print-settings';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { svgElement } from '../../shell/ui/svg-element';
import { type PrintSheet, plateTransform, printPlates, printSheets } from './print-plates';
import { PrintedArtwork } from './printed-artwork';
import { printedMark } from './printed-marks';

export interface PrintJob {
  /** Contains a page element for each sheet. */
  root: HTMLElement;
  /**
   * In the same order as the page elements in `root`.
   */
  sheets: readonly PrintSheet[];
  /** Object URLs of images, which must be revoked after printing. */
  urls: readonly string[];
  /** Warnings for the user about differences between the settings and the printed result. */
  warnings: readonly string[];
}

/** The maximum number of SVG elements that browsers can print. */
const MOST_ELEMENTS = 3_000_000;

/** Builds the elements that the browser prints, one page for each sheet. */
export async function buildPrintRoot(
  app: App,
  doc: DocumentView,
  pages: readonly PrintPage[],
  settings: PrintSettings,
  { onProgress, signal }: WorkControls = {},
): Promise<PrintJob> {
  const sheets = printSheets(pages, printPlates(app, doc, settings), settings);
  const root = buildElement('div.io-print-root', { id: 'io-print-root', 'aria-hidden': 'true' });
  const artwork = new PrintedArtwork(app, doc, settings);
  const transform = settings.mode === 'separations' ? plateTransform(app, doc, settings) : null;
  /** Drawings are reused for further copies. */
  const made = new Map<string, { drawing: SVGSVGElement; size: number }>();
  // Counts the elements of repeated copies too, since every copy adds its own nodes to the printed
  // document.
  let elements = 0;

  const draw = async ({ page, plate }: PrintSheet, prefix: string): Promise<SVGSVGElement> => {
    const tiles = svgElement('g', {});
    for (const [i, tile] of page.tiles.entries()) {
      // A tile that lies entirely off the sheet has no visible part and is skipped.
      const part = shownPart(tile, page);
      const drawn = part && (await artwork.draw(part, tile.s, plate, `${prefix}t${i}-`));
      if (!drawn) continue;
      // Cutting off the hidden part moves the drawing's origin, so the offset is added back at the
      // tile's scale. With `tile.x` -20, scale 2 and `rect.x` 0, the visible part starts at 10 and
      // is placed at -20 + 10 * 2 = 0.
      drawn.setAttribute('x', String(tile.x + (part.x - tile.rect.x) * tile.s));
      drawn.setAttribute('y', String(tile.y + (part.y - tile.rect.y) * tile.s));
      tiles.append(drawn);
    }
    const marks = page.marks.map(mark => printedMark(mark, plate, transform));
    const isMirrored = settings.emulsion === 'down';
    // Scaling by -1 flips the sheet to the left of the origin, and the translation moves it back.
    // On a page 600 wide, a point at 10 lands at 590.
    const turn = isMirrored ? `translate(${page.w} 0) scale(-1 1)` : null;
    const sheet = svgElement('g', { transform: turn }, tiles, ...marks);
    const drawing = svgElement(
      'svg',
      { width: `${page.w}pt`, height: `${page.h}pt`, viewBox: `0 0 ${page.w} ${page.h}` },
      sheet,
    );
    // Without a white background, empty paper would not be inverted.
    if (settings.image === 'negative')
      drawing.prepend(svgElement('rect', { width: page.w, height: page.h, fill: '#ffffff' }));
    return drawing;
  };

  try {
    for (const [i, sheet] of sheets.entries()) {
      signal?.throwIfAborted();
      // Copies of a page on the same plate share this key, so only the first one is drawn.
      const key = `${sheet.n} ${sheet.plate.id}`;
      let ready = made.get(key);
      if (!ready) {
        const drawing = await draw(sheet, `p${i}`);
        ready = { drawing, size: drawing.getElementsByTagName('*').length };
        made.set(key, ready);
      }
      elements += ready.size;
      // Checked before the sheet is added. With 1,000,000 elements per drawing, three copies just
      // fit and the fourth throws.
      if (elements > MOST_ELEMENTS)
        throw new UserError('This job is too large for the browser. Print fewer copies or pages at once.');
      // A node can have only one parent, so appending the same drawing again would move it off its
      // earlier page. The first sheet takes the drawing itself and later ones take clones.
      const drawing = ready.drawing.parentNode ? ready.drawing.cloneNode(true) : ready.drawing;
      root.append(pageElement(drawing as SVGSVGElement, sheet.page, i, settings));
      onProgress?.((i + 1) / sheets.length);
    }
  } catch (error) {
    // The caller gets no job in this case and could not revoke the URLs itself. Aborting through
    // the signal also ends here.
    artwork.urls.forEach(URL.revokeObjectURL);
    throw error;
  }
  return { root, sheets, urls: artwork.urls, warnings: [...artwork.warnings] };
}

/** Returns the part of a tile that is visible on its sheet. */
function shownPart({ rect, x, y, s }: PrintTile, { w, h }: PrintPage): Rect | null {
  // Converts the sheet into the tile's source coordinates, where one unit covers `s` points on
  // paper, and intersects there.
  return intersectRect(rect, { x: rect.x - x / s, y: rect.y - y / s, w: w / s, h: h / s });
}

function pageElement(
  drawing: SVGSVGElement,
  { w, h }: PrintPage,
  index: number,
  { mode, color, image }: PrintSettings,
): HTMLElement {
  // Gray conversion applies only to composite output. The filters run in order, so a gray negative
  // is first desaturated and then inverted.
  const filters = [
    mode === 'composite' && color === 'gray' && 'grayscale(1)',
    image === 'negative' && 'invert(1)',
  ];
  const page = buildElement('div.io-print-page', drawing);
  page.style.cssText = `page: ${pageName(index)}; width: ${w}pt; height: ${h}pt`;
  page.style.filter = filters.filter(Boolean).join(' ');
  return page;
}

export const pageName = (index: number): string => `tq-page-${index}`;
