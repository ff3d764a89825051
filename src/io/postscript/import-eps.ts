import { rgbaToPng } from '../../base/encode-png';
import { bytesToDataUrl } from '../../base/image-bytes';
import type { RasterImage } from '../../base/raster-image';
import { timeSlices } from '../../base/time-slices';
import { UserError } from '../../base/user-error';
import { createImage } from '../../core/document/create-node';
import { newId } from '../../core/document/ids';
import type { Asset } from '../../core/document/node';
import type { Matrix, Rect } from '../../core/geometry/types';
import { loadCodecEngine } from '../../engines/codecs/codec-engine';
import { iccFromEps } from '../../engines/color/profiles/reader-color-spaces';
import { loadGeometryEngine } from '../../engines/geometry/run-geometry';
import type { ColorDocument } from '../../engines/pdf/objects/color-spaces';
import { byteText, findText } from '../../engines/pdf/objects/lexer';
import { PdfDict, PdfStream } from '../../engines/pdf/objects/values';
import type { ImportTree } from '../import-types';
import { showAsBlackInk } from '../pdf/read/gray-pictures';
import { pdfImageAssets } from '../pdf/read/image-assets';
import { runWork } from '../pdf/read/import-pages';
import { dosEpsSections, epsDscInfo } from './eps-file';
import { PostScriptInterpreter } from './interpreter';
import { PsError } from './objects';
import { readPreview } from './previews';

export interface EpsReadOptions {
  /** The available font families. */
  families?: readonly string[];
  signal?: AbortSignal;
}

const LETTER: Rect = { x: 0, y: 0, w: 612, h: 792 };
/** How many bytes are searched for color profiles and the names of filters. */
const SEARCHED = 2 ** 22;
/** How long a program may block the page at a time, in milliseconds. */
const SLICE = 12;
const MOST_NAMES = 6;

/**
 * Runs an EPS or PostScript file and returns the artwork of its first page, or its preview if that fails.
 * Throws an error for the user if it has neither.
 */
export async function importEps(bytes: Uint8Array, options: EpsReadOptions = {}): Promise<ImportTree> {
  const sections = dosEpsSections(bytes);
  const { ps } = sections;
  const { bbox, pages } = epsDscInfo(ps);
  const box = bbox ?? LETTER;
  const artboard = { x: 0, y: 0, w: box.w, h: box.h };
  if (findText(ps, 'CCITTFaxDecode', 0, Math.min(ps.length, SEARCHED)) >= 0) await loadCodecEngine();
  // If loading fails, the line itself replaces the area that it covers.
  if (findText(ps, 'strokepath', 0, ps.length) >= 0) await loadGeometryEngine().catch(() => {});
  const base: Matrix = [1, 0, 0, -1, -box.x, box.y + box.h];
  const program = new PostScriptInterpreter(ps, {
    families: options.families,
    base,
    bbox: box,
    doc: profiledDocument(ps),
    pageCount: pages,
  });
  const pause = timeSlices(SLICE);
  await runWork(program.run(), () => {
    options.signal?.throwIfAborted();
    return pause();
  });

  const { it } = program;
  const { layers, nodes } = it.out.finish();
  // Errors after the first page don't matter.
  const error = program.pages ? null : program.error;
  const detail = error instanceof PsError ? ` (${error.message})` : '';
  const preview = !nodes.size || error ? await readPreview(sections) : null;
  if (preview) {
    const sentence =
      'Only the preview image of this file could be imported: its PostScript could not be converted to ' +
      `editable artwork${detail}.`;
    return { ...(await previewImportTree(preview, artboard)), warnings: [sentence, ...warningsOf(program)] };
  }
  if (!nodes.size)
    throw new UserError(
      `The PostScript in this file could not be converted${detail}, and the file has no preview image.`,
    );
  const assets = new Map<string, Asset>();
  await pdfImageAssets(it.images, assets);
  const isForPress = it.colors.isOfInks(nodes.values());
  if (isForPress) {
    it.colors.grayIsBlackInk();
    await showAsBlackInk(it.grayPictures, assets);
  }
  const partial = `Part of this file could not be converted${detail}; the artwork may be incomplete.`;
  return {
    layers,
    nodes,
    assets,
    artboard,
    patterns: it.patterns,
    spots: [...it.colors.spots.values()],
    warnings: [...(error ? [partial] : []), ...warningsOf(program)],
    ...(isForPress && { colorMode: 'CMYK' }),
  };
}

/**
 * Returns a document with the color profile of a file, which defines its device colors; undefined if there is
 * none.
 */
function profiledDocument(ps: Uint8Array): ColorDocument | undefined {
  const profile = iccFromEps(byteText(ps, 0, Math.min(ps.length, SEARCHED)));
  if (!profile) return undefined;
  const channels = { GRAY: 1, 'RGB ': 3, CMYK: 4 }[byteText(profile, 16, 20)];
  if (!channels) return undefined;
  const dict = new PdfDict();
  dict.set('N', channels);
  const intent = new PdfDict();
  intent.set('DestOutputProfile', new PdfStream(dict, profile));
  const catalog = new PdfDict();
  catalog.set('OutputIntents', [intent]);
  return { catalog, fetch: value => value ?? null };
}

function warningsOf({ it, pages, blankPages, pageCount }: PostScriptInterpreter): string[] {
  const all = pageCount || blankPages + pages;
  const { substituted, missing } = it.text;
  const list = (before: string, names: Iterable<string>) => {
    const some = [...names].slice(0, MOST_NAMES).join(', ');
    return some ? [`${before} ${some}.`] : [];
  };
  return [
    ...(all > 1 ? [`Page ${blankPages + 1} of ${all} was imported.`] : []),
    ...it.warnings,
    ...list('Fonts that are not available were substituted:', substituted),
    ...list('Text could not be read, since its fonts are missing or damaged:', missing),
  ];
}

/** Returns artwork that consists of a picture as large as the page. */
async function previewImportTree(image: RasterImage, artboard: Rect): Promise<Omit<ImportTree, 'warnings'>> {
  const { width, height } = image;
  const id = newId('img');
  const data = bytesToDataUrl(await rgbaToPng(image), 'image/png');
  const place: Matrix = [artboard.w / width, 0, 0, artboard.h / height, 0, 0];
  const node = createImage(id, width, height, place, { name: 'Preview' });
  return {
    layers: [{ name: 'Layer 1', ids: [node.id] }],
    nodes: new Map([[node.id, node]]),
    assets: new Map([[id, { mime: 'image/png', data, name: '' }]]),
    artboard,
  };
}
