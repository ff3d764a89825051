import { clamp } from '../../../base/numbers';
import type { Editor } from '../../../core/editor/editor';
import { decodeSvg } from '../../../engines/svg/parse-svg';
import { baseName, stripKnownExtension } from '../../../files/format/file-names';
import { isGzip, unpackFile } from '../../../files/format/read-document';
import type { ImportedDocument } from '../../../files/imported-document';
import type { App } from '../../../shell/app/app';
import { documentFromImport, placeResultFromImport } from '../../import-document';
import { withImportProgress } from '../../import-progress';
import type { ImportTree, PlaceResult } from '../../import-types';
import type { PlaceOptions } from '../../importers';
import { placeImported } from '../../place/place-imported';
import { placeTargetLayer } from '../../place/place-target';
import { SvgImporter } from './svg-importer';

interface Progress {
  onProgress?(share: number): void;
}

/** Converts SVG text to a document without blocking the page. */
export async function svgToDocument(
  text: string,
  { name = 'Untitled', onProgress }: { name?: string } & Progress = {},
): Promise<ImportedDocument> {
  const tree = await new SvgImporter(text).runAsync({ onProgress });
  return documentFromImport({ ...tree, name, rasterResolution: resolutionOf(tree) });
}

/** Filters work on pixels, of which icons have few. So small drawings with filters get a higher resolution. */
function resolutionOf({ nodes, artboard: { w, h } }: ImportTree): number | undefined {
  const hasFilter = [...nodes.values()].some(node => node.effects?.some(({ type }) => type === 'svgFilter'));
  return hasFilter ? clamp(Math.round(72_000 / Math.max(w, h)), 72, 2400) : undefined;
}

/** Converts SVG text to a single object without blocking the page. */
export async function svgToNodesAsync(text: string, { onProgress }: Progress = {}): Promise<PlaceResult> {
  return asOneObject(await new SvgImporter(text).runAsync({ onProgress }));
}

export async function openSVGFile(app: App, bytes: Uint8Array, fileName: string): Promise<ImportedDocument> {
  const text = await textOf(bytes);
  const name = stripKnownExtension(baseName(fileName));
  return withImportProgress(app, 'Importing SVG', onProgress => svgToDocument(text, { name, onProgress }));
}

export async function placeSvgFile(
  app: App,
  editor: Editor,
  file: File,
  options: PlaceOptions,
): Promise<string | null> {
  return placeSVG(app, editor, await readSvgFileText(file), options);
}

/** Places the artwork of an SVG text. Returns null if it shows nothing or there is nowhere to place it. */
async function placeSVG(
  app: App,
  editor: Editor,
  text: string,
  options: PlaceOptions = {},
): Promise<string | null> {
  if (!placeTargetLayer(app, editor)) return null;
  const result = await withImportProgress(app, 'Importing SVG', onProgress =>
    svgToNodesAsync(text, { onProgress }),
  );
  return placeImported(app, editor, result, { ...options, empty: 'The SVG has no visible artwork.' });
}

/** Returns the text of an SVG file, compressed or not. */
export async function readSvgFileText(file: Blob): Promise<string> {
  return textOf(new Uint8Array(await file.arrayBuffer()));
}

async function textOf(bytes: Uint8Array): Promise<string> {
  return decodeSvg(isGzip(bytes) ? await unpackFile(bytes) : bytes);
}

/** Merges all layers into one, since placed artwork has none. */
function asOneObject(tree: ImportTree): PlaceResult {
  return placeResultFromImport({
    ...tree,
    layers: [{ name: '', ids: tree.layers.flatMap(({ ids }) => ids) }],
  });
}
