import type { Asset } from '../../core/document/node';
import { assetReferences } from '../../files/format/write-document';

/** The pictures and profiles that nodes or changes of nodes mention, at whatever depth. */
export function assetsNamedIn(
  records: readonly object[],
  assets: ReadonlyMap<string, Asset>,
): [string, Asset][] {
  if (!assets.size) return [];
  const references = assetReferences(assets);
  for (const record of records) references.look(JSON.stringify(record));
  return references.found();
}
