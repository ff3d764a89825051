import { keepLatest } from '../../../base/keep-latest';
import type { ImportedDocument } from '../../../files/imported-document';
import { preloadImages } from '../../../raster/preload-images';
import { thumbnail } from '../../../raster/thumbnail';
import { importPdfPages, type PdfTextMode } from '../read/import-pages';
import type { RenderPage } from './page-preview';
import type { PdfInfo } from './pdf-info';

const SIZE = 240;
/** How long a preview waits for its images, in milliseconds. */
const IMAGE_WAIT = 3000;
/** How many imported pages stay cached. */
const MOST_PAGES = 8;

/**
 * Returns a function that renders pages as they would be imported. Reading a page stops when another one is
 * requested, or when `closed` aborts.
 */
export function pdfPagePreview(
  { doc }: PdfInfo,
  families: readonly string[],
  textMode: () => PdfTextMode,
  closed: AbortSignal,
  box?: 'crop',
): RenderPage {
  const known = new Map<string, ImportedDocument>();
  let reading = new AbortController();
  return async (page, isCurrent) => {
    reading.abort();
    reading = new AbortController();
    const signal = AbortSignal.any([reading.signal, closed]);
    const key = `${page}|${textMode()}`;
    const read =
      known.get(key) ??
      (await importPdfPages(doc, { pages: [page], families, textMode: textMode(), box, signal }));
    keepLatest(known, key, read, MOST_PAGES);
    const [area] = read.artboards;
    const picture = thumbnail(read, area, SIZE);
    if (read.assets.size)
      void preloadImages(read, { areas: [area], timeout: IMAGE_WAIT }).then(() => {
        if (isCurrent()) picture.replaceWith(thumbnail(read, area, SIZE));
      });
    return picture;
  };
}
