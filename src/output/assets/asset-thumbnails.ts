import type { Document } from '../../core/document/document';
import { encodeCanvas } from '../../raster/raster-export';
import { renderRegion } from '../../raster/render-region';
import { changedLooks } from '../../shell/panels/changed-looks';
import { assetBounds, assetNodeIds, type ExportAsset } from './assets';

/** The longer side of a thumbnail, in pixels. */
const SIZE = 72;
const MAX_SCALE = 4;
/** Delay after the last change before thumbnails are redrawn, in milliseconds. */
const QUIET = 400;

interface Thumbnail {
  /** Null if the artwork was deleted or can't be drawn. */
  url: string | null;
  ids: readonly string[];
  stale: boolean;
}

/**
 * Renders a thumbnail and returns its object URL, which the caller must revoke. Returns null if there is
 * nothing to draw.
 */
async function assetThumbnail(doc: Document, asset: ExportAsset): Promise<string | null> {
  const bounds = assetBounds(doc, asset);
  if (!bounds) return null;
  try {
    const scale = Math.min(MAX_SCALE, SIZE / Math.max(bounds.w, bounds.h, 1));
    const ids = assetNodeIds(doc, asset);
    const canvas = await renderRegion(doc, bounds, { scale, ids, isPreview: true });
    return URL.createObjectURL(await encodeCanvas(canvas, 'image/png'));
  } catch (error) {
    console.warn(`No thumbnail for the asset ${asset.name}`, error);
    return null;
  }
}

/** Draws thumbnails of the visible assets, and redraws changed ones once the document is idle. */
export class AssetThumbnails {
  private readonly known = new Map<string, Thumbnail>();
  private readonly places = new Map<HTMLImageElement, ExportAsset>();
  private readonly visible = new Set<HTMLImageElement>();
  private readonly observer: IntersectionObserver;
  private doc: Document | null = null;
  private version = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Incremented whenever drawing has to start over. */
  private round = 0;

  constructor() {
    this.observer = new IntersectionObserver(entries => {
      for (const { target, isIntersecting } of entries) {
        if (isIntersecting) this.visible.add(target as HTMLImageElement);
        else this.visible.delete(target as HTMLImageElement);
      }
      this.schedule(0);
    });
  }

  /** Assigns assets to image elements and starts to draw them. */
  showIn(doc: Document, places: Iterable<readonly [HTMLImageElement, ExportAsset]>): void {
    this.observer.disconnect();
    this.places.clear();
    this.visible.clear();
    if (doc !== this.doc) this.forget(this.known.keys());
    for (const [image, asset] of places) {
      this.places.set(image, asset);
      this.show(image, this.known.get(asset.id)?.url);
      this.observer.observe(image);
    }
    const shown = new Set([...this.places.values()].map(({ id }) => id));
    this.forget([...this.known.keys()].filter(id => !shown.has(id)));
    this.follow(doc);
  }

  /** Marks outdated thumbnails. Must be called after every document change. */
  follow(doc: Document): void {
    const { version } = doc.nodes;
    if (doc === this.doc && version === this.version) return;
    const changed = doc === this.doc ? changedLooks(doc, this.version) : null;
    this.doc = doc;
    this.version = version;
    for (const thumbnail of this.known.values())
      thumbnail.stale ||= !changed || thumbnail.ids.some(id => changed.has(id));
    this.schedule(QUIET);
  }

  private schedule(delay: number): void {
    const round = ++this.round;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.draw(round), delay);
  }

  /** Draws one thumbnail at a time until a new round starts. */
  private async draw(round: number): Promise<void> {
    const { doc } = this;
    for (const image of this.visible) {
      const asset = this.places.get(image);
      const before = asset && this.known.get(asset.id);
      if (!doc || !asset || (before && !before.stale && before.ids === asset.ids)) continue;
      const { version } = doc.nodes;
      const url = await assetThumbnail(doc, asset);
      if (this.places.get(image) !== asset) {
        if (url) URL.revokeObjectURL(url);
        return;
      }
      if (before?.url) URL.revokeObjectURL(before.url);
      this.known.set(asset.id, { url, ids: asset.ids, stale: doc.nodes.version !== version });
      this.show(image, url);
      if (this.round !== round) return;
    }
  }

  private show(image: HTMLImageElement, url: string | null | undefined): void {
    if (url) image.src = url;
    else image.removeAttribute('src');
  }

  /** Frees the thumbnails of a closed document. */
  leave(): void {
    this.observer.disconnect();
    this.places.clear();
    this.visible.clear();
    this.forget(this.known.keys());
    clearTimeout(this.timer);
    this.doc = null;
    this.round++;
  }

  private forget(ids: Iterable<string>): void {
    for (const id of [...ids]) {
      const url = this.known.get(id)?.url;
      if (url) URL.revokeObjectURL(url);
      this.known.delete(id);
    }
  }
}
