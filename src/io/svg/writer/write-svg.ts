import { timeSlices } from '../../../base/time-slices';
import type { Editor } from '../../../core/editor/editor';
import type { ExportRegion } from '../../../core/editor/export-region';
import { exportRegion } from '../../../core/editor/export-region';
import { artworkDrawable } from '../../../core/live/settled-artwork';
import type { App } from '../../../shell/app/app';
import { withCommonPictures } from '../../common-pictures';
import { reportWarnings } from '../../report-warnings';
import { textOutlinesForIds } from '../../text-outlines';
import { postProcessSvg } from './post-process';
import { bakeForSvg, svgDocumentInSlices } from './svg-document';
import type { SvgExportOptions } from './svg-export-options';

/** Exports a region of a document as SVG text; by default, the active artboard. */
export async function writeSvg(
  app: App,
  editor: Editor,
  options: ExportRegion & SvgExportOptions = {},
): Promise<string> {
  const { rect, ids } = exportRegion(editor, options);
  const areas = [rect];
  const needed = { areas, signal: options.signal };
  await app.textFontsReady?.(editor.doc, needed);
  await artworkDrawable(editor.doc, ids, needed);
  const view = bakeForSvg(editor.doc, { ...options, areas });
  const warnings: string[] = [];
  const onWarning = (sentence: string) => void warnings.push(sentence);
  const texts = {
    ids: ids ?? view.root.children,
    areas: [rect],
    signal: options.signal,
    onFailure: onWarning,
  };
  const outlines = options.textMode === 'outlines' ? await textOutlinesForIds(app, view, texts) : undefined;
  const { precision, minify, responsive, zoom, symbols, title, unit, background, objectIds } = options;
  const isUnique = objectIds === 'unique';
  const madeIdPrefix = isUnique || options.hasSiblings ? prefixOf(options.fileName ?? title ?? '') : '';
  const writing = {
    madeIdPrefix,
    idPrefix: isUnique ? madeIdPrefix : '',
    onWarning,
    isFile: true,
    hasSiblings: options.hasSiblings,
    rect,
    ids,
    precision,
    minify,
    responsive,
    zoom,
    symbols,
    title,
    unit,
    background,
    outlines,
    textMode: outlines?.size ? 'outlines' : 'text',
    writeIds: objectIds !== 'minimal',
  } as const;
  const pause = timeSlices();
  const svg = await svgDocumentInSlices(view, writing, () => {
    options.signal?.throwIfAborted();
    return pause();
  });
  reportWarnings(app, warnings);
  return postProcessSvg(await withCommonPictures(svg, options.signal), {
    ...options,
    idPrefix: madeIdPrefix,
  });
}

/** Turns a file name into a prefix for ids and classes. Letters of all scripts are valid there. */
function prefixOf(name: string): string {
  const plain = name.trim().replace(/[^\p{L}\p{M}\p{N}_-]+/gu, '_');
  return plain && `${/^[\p{L}_]/u.test(plain) ? plain : `_${plain}`}-`;
}
