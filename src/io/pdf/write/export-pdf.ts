import { inflateRect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import { asDrawn } from '../../../core/document/edited-in-place';
import type { Editor } from '../../../core/editor/editor';
import type { ExportRegion } from '../../../core/editor/export-region';
import { exportRegion, withoutUnprinted } from '../../../core/editor/export-region';
import type { Rect } from '../../../core/geometry/types';
import { artworkDrawable } from '../../../core/live/settled-artwork';
import { normalizeBleed } from '../../../files/format/bleed';
import { preloadImages } from '../../../raster/preload-images';
import type { App } from '../../../shell/app/app';
import { shapesOfTexts } from '../../text-outlines';
import { bakeForPdf } from './pdf-file-painter';
import type { PdfExportOptions } from './pdf-writer-options';
import { type WrittenPdf, writePdfDocument } from './write-pdf-document';

/** Progress after loading images, and after preparing artwork that takes long to draw. */
const [MADE, DRAWABLE] = [0.3, 0.5];

/** Exports a part of a document as a PDF file, by default the active artboard. */
export async function exportPdf(
  app: App,
  editor: Editor,
  options: ExportRegion & PdfExportOptions = {},
): Promise<WrittenPdf> {
  const { pages, ids } = pagesOf(editor, options);
  const doc = withoutUnprinted(asDrawn(editor.doc));
  const bleed = Math.max(...Object.values(normalizeBleed(options.bleed)));
  const areas = pages.map(page => inflateRect(page, bleed));
  const { onProgress, signal } = options;
  const part = (from: number, to: number) => (share: number) => onProgress?.(from + share * (to - from));
  await preloadImages(doc, { areas, signal, onProgress: part(0, MADE) });
  await artworkDrawable(doc, ids, { areas, signal, onProgress: part(MADE, DRAWABLE) });
  const view = bakeForPdf(doc, areas);
  const { textShapes } = app;
  const textsOf =
    textShapes &&
    ((from: DocumentView, ids: readonly string[], areas?: readonly Rect[]) =>
      shapesOfTexts(from, textShapes, { ids, areas, signal }));
  const texts = options.texts ?? (await textsOf?.(view, ids ?? view.root.children, areas));
  return writePdfDocument(view, pages, {
    ...options,
    onProgress: part(DRAWABLE, 1),
    ids,
    texts,
    textsOf,
    textMode: options.textOutlines === false ? 'text' : 'outlines',
    title: options.title || doc.name,
  });
}

function pagesOf(editor: Editor, region: ExportRegion): { pages: readonly Rect[]; ids?: readonly string[] } {
  if ('rects' in region) return { pages: region.rects, ids: region.ids };
  const { rect, ids } = exportRegion(editor, region);
  return { pages: [rect], ids };
}
