import type { Document } from '../../core/document/document';
import { encodeCanvas } from '../../raster/raster-export';
import { renderRegion } from '../../raster/render-region';
import { changedLooks } from '../../shell/panels/changed-looks';
import { assetBounds, assetNodeIds, type ExportAsset } from './assets';

/** The longer side of a picture in pixels. */
const SIZE = 72;
const MAX_SCALE = 4;
/** How long a document must have been left alone before changed pictures are drawn again, in milliseconds. */
const QUIET = 400;

interface Thumbnail {
  /** Null for an asset whose artwork is deleted or can't be drawn. */
  url: string | null;
  ids: readonly string[];
  stale: boolean;
}

/** The address of a small picture of an asset, which the caller releases; null when there is nothing to draw. */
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

/** Pictures of the assets in sight, drawn again once the document rests after a change of their artwork. */
export class AssetThumbnails {
  private readonly known = new Map<string, Thumbnail>();
  private readonly places = new Map<HTMLImageElement, ExportAsset>();
  private readonly visible = new Set<HTMLImageElement>();
  private readonly observer: IntersectionObserver;
  private doc: Document | null = null;
  private version = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Rises with every reason to look again at what is to be drawn. */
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

  /** Shows the assets of a document in these images from now on. */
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

  /** To be called after every change of the document. */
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

  /** One after the other, until there is a reason to begin anew. */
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

  /** Lets go of a document that is closed, whose pictures nobody sees any more. */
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
