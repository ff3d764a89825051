import { wholeBounds } from '../../core/bounds/node-bounds';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { Rect } from '../../core/geometry/types';
import { plainName } from '../../core/live/display-name';
import type { ExportScale } from '../export/scales';

/** A piece of artwork that is exported again and again. */
export interface ExportAsset {
  id: string;
  /** The name of its files. */
  name: string;
  /** Its artwork in the order in which it was collected; some of it may be deleted by now. */
  ids: readonly string[];
}

declare module '../../core/document/node' {
  interface RootRecord {
    exportAssets?: readonly ExportAsset[];
    /** In which scales and formats every asset is written. */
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

/** Replaces the list of assets, as one step. */
export function changeAssets(
  doc: Document,
  label: string,
  change: (assets: readonly ExportAsset[]) => readonly ExportAsset[],
): void {
  doc.transact(label, () => doc.updateRoot({ exportAssets: change(exportAssetsOf(doc)) }));
}

/** The artwork of an asset that still exists. */
export function assetNodeIds(doc: Document, asset: ExportAsset): string[] {
  return asset.ids.filter(id => doc.has(id));
}

/** The box around an asset; null when all of its artwork is deleted. */
export function assetBounds(doc: Document, asset: ExportAsset): Rect | null {
  return wholeBounds(doc, assetNodeIds(doc, asset));
}

/** Adds objects to the assets, together as one or each as one of its own, and answers the new assets. */
export function collectAssets(doc: Document, ids: readonly string[], { single = false } = {}): ExportAsset[] {
  const groups = single ? [ids] : ids.map(id => [id]);
  const added: ExportAsset[] = [];
  const label = single ? 'Collect as Single Asset' : 'Collect as Multiple Assets';
  changeAssets(doc, label, assets => {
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

/** The name itself, or with the first number that makes it differ from all others. */
function uniqueAssetName(assets: readonly ExportAsset[], name: string): string {
  const wanted = name.trim() || 'Asset';
  const taken = new Set(assets.map(asset => asset.name));
  let free = wanted;
  for (let i = 2; taken.has(free); i++) free = `${wanted} ${i}`;
  return free;
}
