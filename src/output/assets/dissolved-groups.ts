import type { Document } from '../../core/document/document';
import type { NodeStates } from '../../core/document/history';
import type { ExportAsset } from './assets';

/** Has an asset hold what its groups held that a step has dissolved, whichever command did so; at the end of the step. */
export function keepDissolvedGroups(doc: Document, before: NodeStates): void {
  const { exportAssets } = doc.root;
  if (!exportAssets?.length) return;
  const isGone = (id: string) => !doc.has(id) && !!before.get(id)?.children;
  const heldIn = (id: string): string[] =>
    before.get(id)!.children!.flatMap(child => (doc.has(child) ? child : isGone(child) ? heldIn(child) : []));
  const kept = (asset: ExportAsset): ExportAsset => {
    if (!asset.ids.some(isGone)) return asset;
    // Of one that was deleted with all that it held, nothing is left to name.
    const ids = asset.ids.flatMap(id => (isGone(id) && heldIn(id).length ? heldIn(id) : id));
    return { ...asset, ids };
  };
  const assets = exportAssets.map(kept);
  if (assets.some((asset, i) => asset !== exportAssets[i])) doc.updateRoot({ exportAssets: assets });
}
