import { wholeBounds } from '../../core/bounds/node-bounds';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { Rect } from '../../core/geometry/types';
import { plainName } from '../../core/live/display-name';
import type { ExportScale } from '../export/scales';

/** A named piece of artwork that can be exported repeatedly. */
export interface ExportAsset {
  id: string;
  /** The base name of its files. */
  name: string;
  /** Node ids in the order in which they were collected. Some nodes may be deleted. */
  ids: readonly string[];
}

declare module '../../core/document/node' {
  interface RootRecord {
    exportAssets?: readonly ExportAsset[];
    /** The scales and formats in which every asset is written. */
    assetExportSettings?: readonly ExportScale[];
  }
}

const NO_ASSETS: readonly ExportAsset[] = [];

export const DEFAULT_ASSET_EXPORT_SETTINGS: readonly ExportScale[] = [
  { scale: 1, suffix: '', format: 'png' },
];

export function exportAssetsOf(doc: Document): readonly ExportAsset[] {
  return doc.root.exportAssets ?? NO_ASSETS;
}

export function assetExportSettingsOf(doc: Document): readonly ExportScale[] {
  return doc.root.assetExportSettings ?? DEFAULT_ASSET_EXPORT_SETTINGS;
}

/** Replaces the list of assets in one undo step. */
export function updateExportAssets(
  doc: Document,
  label: string,
  change: (assets: readonly ExportAsset[]) => readonly ExportAsset[],
): void {
  doc.transact(label, () => doc.updateRoot({ exportAssets: change(exportAssetsOf(doc)) }));
}

/** Returns the ids of an asset's nodes that still exist. */
export function assetNodeIds(doc: Document, asset: ExportAsset): string[] {
  return asset.ids.filter(id => doc.has(id));
}

/** Returns the bounding box of an asset, or null if all of its artwork is deleted. */
export function assetBounds(doc: Document, asset: ExportAsset): Rect | null {
  return wholeBounds(doc, assetNodeIds(doc, asset));
}

/** Adds objects as one asset (`single`) or as one asset each, and returns the new assets. */
export function collectAssets(doc: Document, ids: readonly string[], { single = false } = {}): ExportAsset[] {
  const groups = single ? [ids] : ids.map(id => [id]);
  const added: ExportAsset[] = [];
  const label = single ? 'Collect as Single Asset' : 'Collect as Multiple Assets';
  updateExportAssets(doc, label, assets => {
    for (const group of groups) {
      if (!group.length) continue;
      const all = [...assets, ...added];
      added.push({
        id: newId('asset'),
        name: uniqueAssetName(all, nameFor(doc, group, all.length)),
        ids: group,
      });
    }
    return [...assets, ...added];
  });
  return added;
}

function nameFor(doc: Document, ids: readonly string[], count: number): string {
  const node = ids.length === 1 ? doc.get(ids[0]) : undefined;
  return node ? plainName(node) : `Asset ${count + 1}`;
}

/** Returns the name, with a number appended if it is taken. */
function uniqueAssetName(assets: readonly ExportAsset[], name: string): string {
  const wanted = name.trim() || 'Asset';
  const taken = new Set(assets.map(asset => asset.name));
  let free = wanted;
  for (let i = 2; taken.has(free); i++) free = `${wanted} ${i}`;
  return free;
}
