import type { Asset } from '../../core/document/node';
import { assetReferences } from '../../files/format/write-document';
import { PendingChange, randomId } from './pending-change';
import type { SharedCopy } from './shared-copy';

/** Longer pictures are sent separately. A bad connection may manage one photo, but not ten at once. */
const HEAVY_PICTURE = 1_000_000;

/** Returns the pictures and color profiles that nodes or node operations refer to, at any depth. */
export function assetsNamedIn(
  records: readonly object[],
  assets: ReadonlyMap<string, Asset>,
): [string, Asset][] {
  if (!assets.size) return [];
  const references = assetReferences(assets);
  for (const record of records) references.look(JSON.stringify(record));
  return references.found();
}

/** Adds the pictures that a change needs and the room lacks. Large ones are sent separately before it. */
export function addPictures(
  copy: SharedCopy,
  change: PendingChange,
  assets: ReadonlyMap<string, Asset>,
): void {
  const missing = new Map<string, Asset>();
  for (const [id, asset] of assets)
    if (!copy.base.assets.has(id) && !copy.pending.some(each => each.assets.has(id))) missing.set(id, asset);
  if (!missing.size) return;
  for (const [id, asset] of assetsNamedIn(change.nodes, missing)) {
    if (asset.data.length > HEAVY_PICTURE)
      copy.pending.splice(copy.pending.indexOf(change), 0, pictureAlone(id, asset));
    else change.assets.set(id, asset);
  }
}

function pictureAlone(id: string, asset: Asset): PendingChange {
  return new PendingChange({ id: randomId('b'), assets: { [id]: asset } });
}
