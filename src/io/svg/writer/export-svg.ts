import type { Editor } from '../../../core/editor/editor';
import { artworkSettled } from '../../../core/live/settled-artwork';
import type { ExportRegion } from '../../../raster/export-region';
import { exportRegion } from '../../../raster/export-region';
import type { App } from '../../../shell/app/app';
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
  const { rect, ids } = exportRegion(editor, options);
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
