import type { DocumentView } from '../../../core/document/document-view';
import { asDrawn } from '../../../core/document/edited-in-place';
import type { Editor } from '../../../core/editor/editor';
import type { Rect } from '../../../core/geometry/types';
import { artworkSettled } from '../../../core/live/settled-artwork';
import { exportRegion } from '../../../raster/export-region';
import { preloadImages } from '../../../raster/preload-images';
import type { App } from '../../../shell/app/app';
import type { ExportRegion } from '../../exporters';
import { outlineTexts } from '../../text-outlines';
import { bakeForPdf } from './pdf-file-painter';
import type { PdfExportOptions } from './pdf-writer-options';
import { type WrittenPdf, writePdfDocument } from './write-pdf-document';

/** A part of a document as a PDF file, or its active artboard where nothing else is asked for. */
export async function exportPdf(
  app: App,
  editor: Editor,
  options: ExportRegion & PdfExportOptions = {},
): Promise<WrittenPdf> {
  const { pages, ids } = pagesOf(editor, options);
  const doc = asDrawn(editor.doc);
  await preloadImages(doc);
  await artworkSettled(doc, ids);
  const { textOutlines: outline } = app;
  const keepsTexts = options.textOutlines === false;
  const view = bakeForPdf(doc);
  const all = ids ?? view.root.children;
  const outlined = keepsTexts ? clippingNodes(view, all) : all;
  const outlines =
    options.outlines ?? (outline && (await outlineTexts(view, outlined, node => outline(node))));
  return writePdfDocument(view, pages, {
    ...options,
    ...{ ids, outlines, outlinesWanted: !!outline && !keepsTexts },
    title: options.title || doc.name,
  });
}

function pagesOf(editor: Editor, region: ExportRegion): { pages: readonly Rect[]; ids?: readonly string[] } {
  if ('rects' in region) return { pages: region.rects, ids: region.ids };
  const { rect, ids } = exportRegion(editor, region);
  return { pages: [rect], ids };
}

/** What clips other artwork: only outlines can do that, also in a file that keeps its texts. */
function clippingNodes(doc: DocumentView, ids: readonly string[]): string[] {
  const clipping: string[] = [];
  for (const id of ids)
    doc.walk(node => {
      const clip = node.type === 'group' && node.clip && node.children.at(-1);
      if (clip) clipping.push(clip);
    }, id);
  return clipping;
}
