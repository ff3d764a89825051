import { keepLatest } from '../../base/keep-latest';
import { boundsVersion } from '../../core/bounds/node-bounds';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { imageLoadHook } from '../../core/render/decoded-images';
import type { App } from '../app/app';
import { changedLooks } from './changed-looks';
import { paintThumbnail } from './paint-thumbnail';

interface Thumbnail {
  /** Null if the node paints nothing. */
  url: string | null;
  size: number;
  /** True if the node has changed since. */
  stale: boolean;
}

/** The thumbnails of a document, and the state at which they were last checked. */
interface DocumentThumbnails {
  byId: Map<string, Thumbnail>;
  version: number;
  looks: string;
}

interface Request {
  doc: Document;
  id: string;
  size: number;
}

/** Maximum number of thumbnails kept per document. */
const KEPT = 2000;
/** Thumbnails of containers are redrawn when none has been requested for this time, in milliseconds. */
const QUIET = 400;
/** Maximum time for drawing without a pause, in milliseconds. */
const SLICE = 5;

/**
 * Creates thumbnails of objects for a panel. They are drawn while the page is idle. Until then, the panel
 * shows the old ones.
 */
export class NodeThumbnails {
  private readonly documents = new WeakMap<Document, DocumentThumbnails>();
  private readonly onDrawn: () => void;
  private readonly look: (node: Node) => Node;
  private readonly requests = new Map<string, Request>();
  /**
   * Requests for containers, which change with each of their descendants. They wait until the document is
   * quiet.
   */
  private readonly postponed = new Map<string, Request>();
  private painting: Generator<void> | null = null;
  private isScheduled = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private decodedImages = 0;

  /**
   * `onDrawn` is called when thumbnails have changed. `look` returns the node to draw in place of another.
   */
  constructor(app: App, onDrawn: () => void, look = (node: Node) => node) {
    this.onDrawn = onDrawn;
    this.look = look;
    const drawAgain = (): void => {
      this.decodedImages++;
      onDrawn();
    };
    app.own(imageLoadHook.on('ready', drawAgain));
  }

  /** Starts a new round of requests for the visible rows and drops all earlier requests. */
  begin(doc: Document): void {
    this.requests.clear();
    this.postponed.clear();
    this.findStale(doc);
  }

  /**
   * Returns the address of a thumbnail, null if the node paints nothing, or undefined if there is none yet.
   */
  request(doc: Document, node: Node, size: number): string | null | undefined {
    const known = this.thumbnailsOf(doc).byId.get(node.id);
    if (known && !known.stale && known.size === size) return known.url;
    const request = { doc, id: node.id, size };
    if (known && node.children) this.postpone(request);
    else {
      this.requests.set(node.id, request);
      this.schedule();
    }
    return known?.url;
  }

  private thumbnailsOf(doc: Document): DocumentThumbnails {
    let known = this.documents.get(doc);
    if (!known) {
      known = { byId: new Map(), version: doc.nodes.version, looks: this.looks() };
      this.documents.set(doc, known);
    }
    return known;
  }

  /**
   * Returns a value that changes when nodes look different without changed records, for example because a
   * font or image has loaded.
   */
  private looks(): string {
    return `${boundsVersion()} ${this.decodedImages}`;
  }

  /** Marks the thumbnails of all changed nodes and their ancestors as outdated. */
  private findStale(doc: Document): void {
    const known = this.thumbnailsOf(doc);
    const changed = known.looks === this.looks() ? changedLooks(doc, known.version) : null;
    known.version = doc.nodes.version;
    known.looks = this.looks();
    for (const id of changed ?? known.byId.keys()) {
      const thumbnail = known.byId.get(id);
      if (thumbnail) thumbnail.stale = true;
    }
  }

  private postpone(request: Request): void {
    this.postponed.set(request.id, request);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      for (const [id, each] of this.postponed) this.requests.set(id, each);
      this.postponed.clear();
      this.schedule();
    }, QUIET);
  }

  private schedule(): void {
    if (this.isScheduled) return;
    this.isScheduled = true;
    whenIdle(() => {
      this.isScheduled = false;
      this.work();
    });
  }

  private work(): void {
    const end = performance.now() + SLICE;
    let isNew = false;
    do {
      this.painting ??= this.paintNext();
      if (!this.painting?.next().done) continue;
      this.painting = null;
      isNew = true;
    } while ((this.painting || this.requests.size) && performance.now() < end);
    if (this.painting || this.requests.size) this.schedule();
    if (isNew) this.onDrawn();
  }

  private paintNext(): Generator<void> | null {
    const [request] = this.requests.values();
    if (!request) return null;
    this.requests.delete(request.id);
    return this.paint(request);
  }

  private *paint({ doc, id, size }: Request): Generator<void> {
    const node = doc.get(id);
    if (!node) return;
    const { version } = doc.nodes;
    let url: string | null = null;
    try {
      url = yield* paintThumbnail(doc, this.look(node), size);
    } catch (error) {
      // Browsers can refuse to read the canvas. The row then shows an icon.
      console.warn(`No thumbnail for ${id}`, error);
    }
    const { byId } = this.thumbnailsOf(doc);
    keepLatest(byId, id, { url, size, stale: doc.nodes.version !== version }, KEPT);
  }
}

function whenIdle(run: () => void): void {
  if ('requestIdleCallback' in window) window.requestIdleCallback(run, { timeout: 500 });
  else setTimeout(run, 30);
}
