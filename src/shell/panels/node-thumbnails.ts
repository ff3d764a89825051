import { keepLatest } from '../../base/keep-latest';
import { boundsVersion } from '../../core/bounds/node-bounds';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { imageLoadHook } from '../../core/render/decoded-images';
import type { App } from '../app/app';
import { changedLooks } from './changed-looks';
import { paintThumbnail } from './paint-thumbnail';

interface Thumbnail {
  /** Null for a node that paints nothing. */
  url: string | null;
  size: number;
  /** What it shows has changed since. */
  stale: boolean;
}

/** The pictures of one document, and the state up to which it is known which of them are stale. */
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

/** How many pictures of a document are kept. */
const KEPT = 2000;
/** Containers are drawn again once nobody has asked for this long, in milliseconds. */
const QUIET = 400;
/** How long the page can spare at a time, in milliseconds. */
const SLICE = 5;

/**
 * Small pictures of objects for a panel. They are drawn while the page has nothing else to do; until then the panel goes
 * on showing those that it had.
 */
export class NodeThumbnails {
  private readonly documents = new WeakMap<Document, DocumentThumbnails>();
  private readonly onDrawn: () => void;
  private readonly look: (node: Node) => Node;
  private readonly requests = new Map<string, Request>();
  /** Containers, which change with everything in them, until the document is quiet. */
  private readonly postponed = new Map<string, Request>();
  private painting: Generator<void> | null = null;
  private isScheduled = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private decodedImages = 0;

  /** `onDrawn` is called whenever rows may have to show other pictures, `look` answers what is drawn of a node. */
  constructor(app: App, onDrawn: () => void, look = (node: Node) => node) {
    this.onDrawn = onDrawn;
    this.look = look;
    const drawAgain = (): void => {
      this.decodedImages++;
      onDrawn();
    };
    app.own(imageLoadHook.on('ready', drawAgain));
  }

  /** Starts a round of requests for the rows that are in sight now; earlier ones are forgotten. */
  begin(doc: Document): void {
    this.requests.clear();
    this.postponed.clear();
    this.findStale(doc);
  }

  /** The address of a node's picture, null when it paints nothing, undefined while there is none yet. */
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

  /** Rises with what changes the look of nodes without changing their records: fonts, pictures, computed outlines. */
  private looks(): string {
    return `${boundsVersion()} ${this.decodedImages}`;
  }

  /** Marks the pictures of all nodes that changed, and of everything around them. */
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
      // A browser may refuse to read back what it drew; the row then shows its icon.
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
