import { documentFromImport } from '../../import-document';
import type { ImportedDocument } from '../../importers';
import { SvgImporter } from './svg-importer';

/** Opens the text of an SVG file as a document; the page goes on meanwhile. */
export async function svgToDocument(
  text: string,
  { name = 'Untitled', onProgress }: { name?: string; onProgress?: (share: number) => void } = {},
): Promise<ImportedDocument> {
  const tree = await new SvgImporter(text).runAsync({ onProgress });
  return documentFromImport({ ...tree, name, units: 'px' });
}
