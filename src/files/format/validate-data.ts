import { ensureLayer } from '../../core/document/ensure-layer';
import type { Asset, Node } from '../../core/document/node';
import type { DocumentComments } from '../../engines/sharing/records';
import { soundComments } from '../../engines/sharing/sound-comments';
import { checkRecords } from './check-records';
import { isRecord, isText, type Raw } from './check-values';
import { FileFormatError } from './file-format-error';
import { FORMAT_VERSION } from './write-document';

/**
 * Checked file data. The ids of its nodes and assets are untrusted, so they are only used as keys of maps,
 * never of plain objects.
 */
export interface CheckedData {
  version: number;
  nodes: Map<string, Node>;
  assets: Map<string, Asset>;
  comments: DocumentComments | null;
  /** Author, date, and thumbnail. Never used to build the document. */
  meta: Raw;
}

/**
 * Checks a parsed file and repairs its artwork. `repaired` counts what was removed or repaired. Throws a
 * `FileFormatError` if the data isn't a document.
 */
export function validateData(value: unknown): { data: CheckedData; repaired: number } {
  const { version, nodes: rawNodes, assets, comments, meta } = checkEnvelope(value);
  const { nodes, repaired } = checkRecords(Object.entries(rawNodes));
  ensureLayer(nodes);
  const data = {
    version,
    nodes,
    assets: soundAssets(assets),
    comments: soundComments(comments),
    meta: isRecord(meta) ? meta : {},
  };
  return { data, repaired };
}

/** Returns the fields of a file if it is a document in a supported version. */
function checkEnvelope(value: unknown): Raw & { version: number; nodes: Raw } {
  if (!isRecord(value)) throw new FileFormatError('This file is not a Tessary document.');
  const { format, version = 0, nodes } = value;
  if (format && format !== 'tessary')
    throw new FileFormatError(
      `This file is a "${String(format).slice(0, 40)}" file, not a Tessary document.`,
      'format',
    );
  if (typeof version !== 'number' || !Number.isInteger(version) || version < 0)
    throw new FileFormatError('The document version is not valid.', 'version');
  if (version > FORMAT_VERSION)
    throw new FileFormatError(
      `This document was saved by a newer version of Tessary (format ${version}). Reload the app to get the latest version, then open it again.`,
      'newer',
    );
  if (!isRecord(nodes))
    throw new FileFormatError('The document has no artwork data. The file may be damaged.', 'damaged');
  if (!isRecord(nodes.root))
    throw new FileFormatError('The document is missing its root. The file may be damaged.', 'damaged');
  return { ...value, version, nodes };
}

/** Returns the valid assets. Unless marked as links, they must contain their data. */
export function soundAssets(value: unknown): Map<string, Asset> {
  const assets = new Map<string, Asset>();
  if (!isRecord(value)) return assets;
  for (const [id, asset] of Object.entries(value)) {
    if (!isRecord(asset) || !isText(asset.data)) continue;
    if (asset.external === true || asset.data.startsWith('data:')) assets.set(id, asset as unknown as Asset);
  }
  return assets;
}
