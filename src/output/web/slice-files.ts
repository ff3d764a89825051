import type { DocumentView } from '../../core/document/document-view';
import type { Rect } from '../../core/geometry/types';
import type { DeliveryFile } from '../../files/deliver-files';
import { safeFileName } from '../../files/format/file-names';
import { FileNames } from '../export/file-names';
import type { SliceResult } from './optimize-slice';
import { type ExportArea, type SliceRow, sliceExportAreas, sliceRows } from './slices/slice-table';
import { sliceDefaultName, slicesClipToArtboards } from './slices/slices';
import { slicesHtml } from './slices-html';

/** The exported slices of an area. */
export interface FinishedSlices {
  doc: DocumentView;
  area: Rect;
  rows: readonly SliceRow[];
  results: ReadonlyMap<string, SliceResult>;
  scale: number;
  /** The page title, which is also the base name of its file. */
  base: string;
}

/** Returns an export area and its slices. An area without slices is exported as a whole. */
export function exportRows(
  doc: DocumentView,
  index: number,
  clips = slicesClipToArtboards(doc),
): { area: ExportArea; rows: SliceRow[] } | null {
  const area = sliceExportAreas(doc, clips)[index];
  if (!area) return null;
  const rows = sliceRows(doc, clips).filter(row => row.area === index);
  if (rows.some(({ kind }) => kind !== 'auto')) return { area, rows };
  const { x, y, w, h } = area;
  const whole: SliceRow = {
    id: 'whole',
    kind: 'auto',
    rect: { x, y, w, h },
    slice: null,
    area: index,
    number: 1,
  };
  return { area, rows: [whole] };
}

/** Returns the file name of a slice without extension. A single image is named after the document. */
export function sliceFileName({ slice, number }: SliceRow, isSingle: boolean, base: string): string {
  if (isSingle && !slice) return safeFileName(base);
  return safeFileName(slice?.name || sliceDefaultName(base, number));
}

/** Whether an HTML page is needed: for several slices, links or texts. */
const needsPage = (rows: readonly SliceRow[]): boolean =>
  rows.length > 1 || rows.some(({ slice }) => slice && (slice.url || slice.type !== 'image'));

/** Returns the files of an export: a single image, or a page with a folder of images. */
export function sliceFiles(finished: FinishedSlices): DeliveryFile[] {
  const { rows, results, base } = finished;
  const isPage = needsPage(rows);
  const names = new FileNames();
  const files: DeliveryFile[] = [];
  const images = new Map<string, string>();
  for (const row of rows) {
    const { blob, extension } = results.get(row.id) ?? {};
    if (!blob || !extension) continue;
    const name = names.free(sliceFileName(row, rows.length === 1, base), extension);
    files.push({ name: isPage ? `images/${name}` : name, blob });
    // File names may contain characters with a special meaning in URLs.
    images.set(row.id, `images/${encodeURIComponent(name)}`);
  }
  if (!isPage) return files;
  const page = slicesHtml({ ...finished, title: base, images });
  return [...files, { name: `${safeFileName(base)}.html`, blob: new Blob([page], { type: 'text/html' }) }];
}

/** The preview has the program's own origin, so no scripts may run in it. */
const POLICY =
  "default-src 'none'; img-src blob:; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'";

/** Opens the finished page in a new window. Its object URLs are never revoked, so that it can be reloaded. */
export function previewInBrowser(finished: FinishedSlices): void {
  const { rows, results, base } = finished;
  const images = new Map(
    rows.flatMap(({ id }): [string, string][] => {
      const blob = results.get(id)?.blob;
      return blob ? [[id, URL.createObjectURL(blob)]] : [];
    }),
  );
  const page = slicesHtml({ ...finished, title: base, images, policy: POLICY });
  const preview = window.open(URL.createObjectURL(new Blob([page], { type: 'text/html' })), '_blank');
  if (preview) preview.opener = null;
  else console.warn(`The preview of ${base} was blocked by the browser.`);
}
