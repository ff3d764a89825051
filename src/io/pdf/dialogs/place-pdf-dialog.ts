/*
 * Asks for one page of a PDF, the box to crop it to and the text mode, with a preview that
 * outlines the crop. The preview calls `showCrop` after each page it shows, and a new crop calls
 * it directly, since that needs no new picture. A new text mode does render the page again. The
 * page that is placed is the one the preview is at when the user confirms.
 */
import { transformRectBounds } from '../../../core/bounds/rects';
import { formatLength } from '../../../core/document/units';
import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { askEntries, formKit } from '../../../shell/ui/form-kit';
import { PDF_CROP_BOXES, type PdfTextMode } from '../read/import-pages';
import { pageMatrix } from '../read/page-matrix';
import { pagePreview } from './page-preview';
import type { PdfInfo } from './pdf-info';
import { pdfPagePreview } from './render-preview';
import { TEXT_HELP, TEXT_MODES } from './text-modes';

export interface PlacePdfChoices {
  /** The zero-based page index. */
  page: number;
  crop: string;
  textMode: PdfTextMode;
}

/** Asks which page of a file to place and how to crop it. Returns null when the user cancels. */
export async function placePdfDialog(
  app: App,
  info: PdfInfo,
  { name, families }: { name?: string; families: readonly string[] },
): Promise<PlacePdfChoices | null> {
  const used = app.prefs.get('interop.pdfPlace');
  const crops = PDF_CROP_BOXES.map(([value, label]) => ({ value, label }));
  const crop = formKit.select(crops, used.crop);
  const text = formKit.select(TEXT_MODES, used.textMode);
  const textMode = () => text.value as PdfTextMode;
  const size = buildElement('p.form-help', { 'aria-live': 'polite' });

  // Uses `preview`, which is declared further down. This works because it runs only later, from
  // the preview's callback or a change event.
  const showCrop = (): void => {
    const page = info.pages[preview.index()];
    const { overlay } = preview;
    const isWhole = crop.value === 'bounding';
    // The bounding choice has no page box to measure here, so the crop box is shown as the page
    // size.
    const { w, h } = page.size(isWhole ? 'crop' : crop.value);
    size.textContent = isWhole
      ? `Page size ${formatSize(app, { w, h })}; the artwork is placed at its own size.`
      : `Placed area ${formatSize(app, { w, h })}.`;
    const around = page.size();
    // The picture already shows the crop box, so outlining that would only trace its edge. A page
    // without width or height gets no outline either, because the percentages below divide by
    // both.
    overlay.hidden = isWhole || crop.value === 'crop' || !(around.w && around.h);
    // Page boxes are stored without the page's rotation.
    const area = transformRectBounds(page.box(crop.value), pageMatrix(page, page.box('crop')));
    // Percentages keep the outline in place at whatever size the sheet is displayed. On a page 600
    // wide, an area with x 60 and w 300 gets a left of 10% and a width of 50%.
    const percent = (length: number, whole: number) => `${(100 * length) / whole}%`;
    overlay.style.left = percent(area.x, around.w);
    overlay.style.top = percent(area.y, around.h);
    overlay.style.width = percent(area.w, around.w);
    overlay.style.height = percent(area.h, around.h);
  };
  const closing = new AbortController();
  // Renders the crop box, the same one that `showCrop` passes to `pageMatrix`, so that outline and
  // picture line up.
  const render = pdfPagePreview(info, families, textMode, closing.signal, 'crop');
  const preview = pagePreview(info.pages.length, render, { onChange: showCrop });
  text.addEventListener('change', () => void preview.refresh());
  crop.addEventListener('change', showCrop);
  void preview.refresh();

  const choices = await askEntries(app, {
    title: 'Place PDF',
    className: 'wide',
    okLabel: 'Place',
    initialFocus: crop,
    body: [
      buildElement(
        'div.pdf-columns',
        preview.el,
        buildElement(
          'div.form-rows.pdf-choices',
          name ? buildElement('p.form-file-name', name) : null,
          formKit.row('Crop to', crop),
          size,
          formKit.row('Text', text, { help: TEXT_HELP }),
        ),
      ),
    ],
    read: (): PlacePdfChoices => ({ page: preview.index(), crop: crop.value, textMode: textMode() }),
  }).finally(() => closing.abort());
  if (!choices) return null;
  // The page isn't stored, since it means nothing for another file. Canceling stores nothing at
  // all.
  app.prefs.set('interop.pdfPlace', { crop: choices.crop, textMode: choices.textMode });
  return choices;
}

/** Formats a size in the units of the active document. */
function formatSize(app: App, { w, h }: { w: number; h: number }): string {
  // Falls back to points if no document is open or it states no units.
  const units = app.editor?.doc.root.units || 'pt';
  return `${formatLength(w, units)} x ${formatLength(h, units)}`;
}
