import { sharedBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import type { DocumentView, NodeVisitor } from '../../core/document/document-view';
import type { Artboard, Asset, Node, RootRecord } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { VirtualDocument } from '../../core/live/virtual-document';
import type { PatternSwatch } from './pattern-definitions';

const ART_ROOT = '__pattern';

/**
 * The artwork of a tile as a document. It has the pictures, brushes, symbols and other patterns of the document that
 * the pattern belongs to, its host.
 */
class PatternArtDocument implements DocumentView {
  readonly name: string;
  readonly artboards: Artboard[] = [];
  readonly roots: readonly string[];
  readonly host: DocumentView | null;
  private readonly nodes: ReadonlyMap<string, Node>;
  private rootRecord: { from: RootRecord | undefined; record: RootRecord } | null = null;

  constructor(host: DocumentView | null, { name, art }: PatternSwatch) {
    this.name = name;
    this.host = host;
    this.nodes = new Map(art.nodes.map(node => [node.id, node]));
    this.roots = art.roots.filter(id => this.nodes.has(id));
  }

  get root(): RootRecord {
    const from = this.host?.root;
    if (!this.rootRecord || this.rootRecord.from !== from) {
      const record = { ...from, id: ART_ROOT, type: 'root', children: this.roots, artboards: [] };
      this.rootRecord = { from, record: record as unknown as RootRecord };
    }
    return this.rootRecord.record;
  }

  get assets(): ReadonlyMap<string, Asset> {
    return this.host?.assets ?? NO_ASSETS;
  }

  get nodesVersion(): number {
    return this.host?.nodesVersion ?? 0;
  }

  get(id: string): Node | undefined {
    return id === ART_ROOT ? this.root : (this.nodes.get(id) ?? this.host?.get(id));
  }

  has(id: string): boolean {
    return this.get(id) !== undefined;
  }

  walk(visitor: NodeVisitor, startId = ART_ROOT, depth = 0): void {
    const node = this.get(startId);
    if (!node || (startId !== ART_ROOT && visitor(node, depth) === false)) return;
    for (const id of node.children ?? []) this.walk(visitor, id, depth + 1);
  }
}

export type { PatternArtDocument };

const NO_ASSETS: ReadonlyMap<string, Asset> = new Map();
const NO_HOST = {};
const views = new WeakMap<PatternSwatch, WeakMap<object, PatternArtDocument>>();

/** The artwork of a pattern to be drawn, measured or copied; the same view for as long as neither changes. */
export function patternArtDocument(host: DocumentView | null, pattern: PatternSwatch): PatternArtDocument {
  const home = host && ownDocument(host);
  let known = views.get(pattern);
  if (!known) views.set(pattern, (known = new WeakMap()));
  let view = known.get(home ?? NO_HOST);
  if (!view) known.set(home ?? NO_HOST, (view = new PatternArtDocument(home, pattern)));
  return view;
}

/** What the artwork of a tile covers in tile coordinates, strokes included; null when there is none. */
export function patternArtBounds(pattern: PatternSwatch, host: DocumentView | null = null): Rect | null {
  const view = patternArtDocument(host, pattern);
  let union: Rect | null = null;
  for (const id of view.roots) {
    const node = view.get(id);
    union = unionRect(union, sharedBounds(view, node, 'visual') ?? sharedBounds(view, node, 'geometric'));
  }
  return union;
}

/** The document that generated artwork and the artwork of other patterns belong to. */
function ownDocument(host: DocumentView): DocumentView {
  let own = host;
  while (own instanceof VirtualDocument || own instanceof PatternArtDocument) {
    const next = own instanceof VirtualDocument ? own.base : own.host;
    if (!next) return own;
    own = next;
  }
  return own;
}
