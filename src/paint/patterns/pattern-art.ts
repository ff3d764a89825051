import { getOrMake } from '../../base/get-or-make';
import { sharedBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import type { DocumentView, NodeVisitor } from '../../core/document/document-view';
import type { Artboard, Node, RootRecord } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import type { Rect } from '../../core/geometry/types';
import { VirtualDocument } from '../../core/live/virtual-document';
import type { PatternSwatch } from '../../engines/paint/pattern-definitions';

const ART_ROOT = '__pattern';

/** Artwork that is stored outside the layers, such as the tile of a pattern. */
export type KeptArt = Pick<PatternSwatch, 'name' | 'art'> & { id?: string };

/**
 * A document view of a tile's artwork. Images, brushes, symbols and other patterns come from the host, the
 * document that contains the pattern.
 */
class PatternArtDocument extends VirtualDocument {
  readonly roots: string[];
  private readonly title: string;
  private ownRoot: RootRecord | null = null;
  private hostRoot: RootRecord | null = null;

  constructor(host: DocumentView, { name, art }: KeptArt) {
    super(host, new Map(art.nodes.map(node => [node.id, node])));
    this.title = name;
    this.roots = art.roots.filter(id => this.extra.has(id));
    this.complete = true;
  }

  override get name(): string {
    return this.title;
  }

  override get artboards(): Artboard[] {
    return this.root.artboards;
  }

  override get root(): RootRecord {
    const { root } = this.base;
    if (!this.ownRoot || this.hostRoot !== root) {
      this.hostRoot = root;
      this.ownRoot = { ...root, id: ART_ROOT, children: this.roots, artboards: [] };
    }
    return this.ownRoot;
  }

  override get(id: string): Node | undefined {
    return id === ART_ROOT || id === 'root' ? this.root : super.get(id);
  }

  override walk(visitor: NodeVisitor, startId = ART_ROOT, depth = 0): void {
    const node = this.get(startId);
    if (!node || (node.type !== 'root' && visitor(node, depth) === false)) return;
    for (const id of node.children ?? []) this.walk(visitor, id, depth + 1);
  }
}

export type { PatternArtDocument };

/** The host for patterns that don't belong to a document yet. */
const NO_DOCUMENT: DocumentView = {
  root: { id: 'root', type: 'root', name: '', children: [], artboards: [] } as unknown as RootRecord,
  name: '',
  artboards: [],
  assets: new Map(),
  nodesVersion: 0,
  get: () => undefined,
  has: () => false,
  walk() {},
};

const views = new WeakMap<KeptArt, WeakMap<DocumentView, PatternArtDocument>>();

/** Returns the artwork of a pattern as a document view. Returns the same view until the pattern changes. */
export function patternArtDocument(host: DocumentView | null, pattern: KeptArt): PatternArtDocument {
  let own = host ?? NO_DOCUMENT;
  // Use the real document as host, not a view of generated artwork or of another pattern.
  while (own instanceof VirtualDocument) own = own.base;
  const known = getOrMake(views, pattern, () => new WeakMap());
  return getOrMake(known, own, () => new PatternArtDocument(own, pattern));
}

/** Returns the visual bounds of a tile's artwork in tile coordinates, or null if it is empty. */
export function patternArtBounds(pattern: PatternSwatch, host: DocumentView | null = null): Rect | null {
  const view = patternArtDocument(host, pattern);
  return visibleBounds(view, view.roots);
}

/** Returns the union of the nodes' bounds, without hidden ones. */
export function visibleBounds(doc: DocumentView, ids: readonly string[]): Rect | null {
  let union: Rect | null = null;
  for (const id of ids) {
    const node = doc.get(id);
    if (node?.hidden) continue;
    union = unionRect(union, sharedBounds(doc, node, 'visual') ?? sharedBounds(doc, node, 'geometric'));
  }
  return union;
}

/** Returns the color that represents a pattern where it can't be displayed. */
export function patternRepresentativeColor(pattern: PatternSwatch | undefined): SolidPaint {
  for (const { fill, stroke, strokeWidth = 0 } of pattern?.art.nodes ?? []) {
    if (fill?.type === 'solid') return { type: 'solid', color: fill.color };
    if (stroke?.type === 'solid' && strokeWidth > 0) return { type: 'solid', color: stroke.color };
  }
  return { type: 'solid', color: '#808080' };
}
