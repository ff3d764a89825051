import { UserError } from '../../../base/user-error';
import { idsBounds } from '../../../core/bounds/node-bounds';
import type { Editor } from '../../../core/editor/editor';
import type { Rect } from '../../../core/geometry/types';
import { artworkSettled } from '../../../core/live/settled-artwork';
import type { App } from '../../../shell/app/app';
import type { ExportRegion } from '../../exporters';
import { outlineTexts } from '../../text-outlines';
import { postProcessSvg } from './post-process';
import { bakeForSvg, svgDocument } from './svg-document';
import type { SvgExportOptions } from './svg-export-options';

/** A part of a document as SVG text, or its active artboard where nothing else is asked for. */
export async function exportSvg(
  app: App,
  editor: Editor,
  options: ExportRegion & SvgExportOptions = {},
): Promise<string> {
  await app.textFontsReady?.(editor.doc);
  const { rect, ids } = svgRegion(editor, options);
  await artworkSettled(editor.doc, ids);
  const view = bakeForSvg(editor.doc, options);
  const outline = options.textMode === 'outlines' ? app.textOutlines : undefined;
  const outlines = outline && (await outlineTexts(view, ids ?? view.root.children, node => outline(node)));
  const { precision, minify, responsive, symbols, title, background, objectIds } = options;
  const svg = svgDocument(view, {
    ...{ rect, ids, precision, minify, responsive, symbols, title, background, outlines },
    textMode: outlines?.size ? 'outlines' : 'text',
    writeIds: objectIds !== 'minimal',
  });
  return postProcessSvg(svg, options);
}

/** What is exported: a rectangle, and the nodes in it where that isn't everything. */
function svgRegion(editor: Editor, region: ExportRegion): { rect: Rect; ids?: readonly string[] } {
  const { doc } = editor;
  let ids: readonly string[] | undefined = region.ids;
  let rect: Rect | null | undefined;
  if ('rect' in region) rect = region.rect;
  else if ('selection' in region) {
    ids = region.ids ?? editor.topSelection();
    rect = idsBounds(doc, ids, true);
    if (!rect) throw new UserError('Select artwork to export.');
  } else {
    const index = 'artboard' in region ? region.artboard : undefined;
    rect = editor.artboard(index) ?? idsBounds(doc, doc.root.children, true);
  }
  if (!rect || !(rect.w > 0 && rect.h > 0)) throw new UserError('Nothing to export.');
  return { rect, ids };
}
