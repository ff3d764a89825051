import { paintsInPlace } from '../core/bounds/paints-in-place';
import { hasAppearance, isPathOrCompound } from '../core/document/appearance';
import { clippingPathId } from '../core/document/clipping-path';
import { DerivedDocument } from '../core/document/derived-document';
import { childRecords, type DocumentView } from '../core/document/document-view';
import { asDrawn } from '../core/document/edited-in-place';
import { newVirtualId } from '../core/document/ids';
import type { CompoundNode, Node, NodePatch, PathNode } from '../core/document/node';
import type { Rect, Subpath } from '../core/geometry/types';
import { appearanceExpansion } from '../core/live/appearance-kind';
import '../core/live/core-live-kinds';
import { effectsAroundArtwork } from '../core/live/expand-live';
import { generateLiveStrictly, type LiveResult } from '../core/live/generate-live';
import { pathAlong } from '../core/live/line-after-effects';
import { liveGeneratorOf } from '../core/live/live-kinds';
import { effectSubpaths, groupSubpathsByPaint, hasPathEffects } from '../core/live/path-effects';
import { isWithin } from '../core/live/settled-artwork';
import { VirtualDocument } from '../core/live/virtual-document';
import { showsChildrenAsTheyAre } from '../core/render/child-table';
import { type ExportBaker, exportBakers } from './export-hooks';

export interface BakeOptions {
  /** Returns true for live nodes that the caller writes itself. */
  keep?(node: Node): boolean;
  /** Keys of the bakers to skip, since the caller does their work. */
  native?: readonly string[];
  /** The result is drawn and not written to a file, so it may keep every paint that the canvas can draw. */
  drawn?: boolean;
  /**
   * The visible areas of the document. Objects in plain layers and groups outside them are left out and never
   * generated.
   */
  areas?: readonly Rect[];
}

/**
 * Returns a view of a document for file writers, in which live objects, brushes, path effects and appearance
 * stacks are plain paths and groups. The source isn't changed; one that is plain already is returned itself.
 * Reading a node whose artwork can't be generated throws.
 */
export function bakeDocument(source: DocumentView, options: BakeOptions = {}): DocumentView {
  const { native = [] } = options;
  const doc = asDrawn(source);
  const bakers = exportBakers.filter(({ key }) => !native.includes(key));
  let isPlain = true;
  doc.walk(node => {
    isPlain &&= !isGenerated(node) && !hasPathEffects(node) && !bakers.some(baker => baker.test(node));
    return isPlain;
  });
  return isPlain ? doc : new BakedDocument(doc, bakers, options);
}

/**
 * Returns the record that a node of a baked document was made from, or the node itself if it wasn't baked.
 */
export function unbaked(node: Node): Node {
  return origins.get(node) ?? node;
}

/**
 * Like `unbaked`, for code that needs the ends, corners or length of a path: returns the path with its
 * effects applied.
 */
export function unbakedLine(node: Node): Node {
  const source = unbaked(node);
  return source === node ? node : pathAlong(source, node.type === 'path' ? [node] : []);
}

/** Returns a changed copy of a baked node that still counts as made from the same record. */
export function changedCopy<N extends Node>(node: N, changes: NodePatch): N {
  const copy = { ...node, ...changes } as N;
  origins.set(copy, unbaked(node));
  return copy;
}

const origins = new WeakMap<Node, Node>();

/** Bakes each node when it is first read, and caches it for the lifetime of the view. */
class BakedDocument extends DerivedDocument {
  private readonly bakers: readonly ExportBaker[];
  private readonly options: BakeOptions;
  private readonly baked = new Map<string, Node>();
  /** Nodes made for this view. */
  private readonly extra = new Map<string, Node>();
  private readonly withExtra: VirtualDocument;
  /**
   * The documents of generated nodes. They are the ones that the canvas uses, so their artwork is already
   * cached.
   */
  private readonly homes = new Map<string, DocumentView>();

  constructor(base: DocumentView, bakers: readonly ExportBaker[], options: BakeOptions) {
    super(base);
    this.bakers = bakers;
    this.options = options;
    this.withExtra = new VirtualDocument(base, this.extra);
  }

  get(id: string): Node | undefined {
    const known = this.baked.get(id);
    if (known) return known;
    const home = this.homes.get(id) ?? (this.extra.has(id) ? this.withExtra : this.base);
    const source = this.extra.get(id) ?? home.get(id);
    if (!source) return undefined;
    const node = this.bake(source, home);
    if (node !== source) {
      origins.set(node, source);
      // Callers that draw the source must find its children, even generated ones.
      for (const child of source.children ?? [])
        if (source.type === 'compound') this.takeMember(child, home);
        else this.settle(child, home);
    }
    this.baked.set(id, node);
    return node;
  }

  override has(id: string): boolean {
    return this.extra.has(id) || this.homes.has(id) || this.base.has(id);
  }

  private bake(source: Node, home: DocumentView): Node {
    const node = this.runBakers(this.shownPart(source, home));
    if (isGenerated(node) && !liveGeneratorOf(node)?.exportSelf && !this.options.keep?.(node)) {
      const isLayer = node.type === 'layer';
      return this.standIn(node, isLayer ? appearanceExpansion(home, node) : generateLiveStrictly(home, node));
    }
    if (isPathOrCompound(node) && hasPathEffects(node)) return this.runBakers(this.reshape(node, home));
    const clipping = clippingPathId(node);
    for (const id of node.children ?? []) {
      if (node.type === 'compound') this.takeMember(id, home);
      else if (id !== clipping || !this.takeClippingPath(id, home)) this.settle(id, home);
    }
    return node;
  }

  /** Leaves out the children of a plain layer or group that lie outside the visible areas. */
  private shownPart(node: Node, home: DocumentView): Node {
    const { areas } = this.options;
    if (!areas || home !== this.base || !isOpen(home, node)) return node;
    const children = childRecords(home, node).filter(
      child => child.textWrap || isOpen(home, child) || isWithin(home, child, areas),
    );
    return { ...node, children: children.map(({ id }) => id) } as Node;
  }

  private runBakers(source: Node): Node {
    const { drawn } = this.options;
    let node = source;
    for (const baker of this.bakers) if (baker.test(node)) node = baker.bake(node, this, this.extra, drawn);
    return node;
  }

  /** Returns the node that replaces a live node and holds its artwork: a group, or the layer itself. */
  private standIn(node: Node, { items, vdoc, error }: LiveResult): Node {
    if (error) throw error;
    for (const item of items) {
      if (vdoc.get(item.id) !== item) this.extra.set(item.id, item);
      else this.settle(item.id, vdoc);
    }
    const children = items.map(({ id }) => id);
    if (node.type === 'layer') return { ...node, children, appearance: undefined };
    return { ...withoutOwnArtwork(node), type: 'group', clip: false, children } as Node;
  }

  /** Members of a compound path only provide their outlines, without their own effects. */
  private takeMember(id: string, home: DocumentView): void {
    const member = this.extra.get(id) ?? home.get(id);
    if (member) this.baked.set(id, member);
  }

  /**
   * Like members of compound paths, a clipping path only provides its outline. Returns whether it has an
   * appearance or path effects.
   */
  private takeClippingPath(id: string, home: DocumentView): boolean {
    const path = this.extra.get(id) ?? home.get(id);
    if (!isPathOrCompound(path) || !(hasAppearance(path) || hasPathEffects(path))) return false;
    for (const member of path.children ?? []) this.takeMember(member, home);
    const outline = hasPathEffects(path) && effectSubpaths(home, path);
    this.baked.set(id, outline ? this.withOutline({ ...path, effects: [] }, outline) : path);
    return true;
  }

  private settle(id: string, home: DocumentView): void {
    if (home !== this.base && !this.extra.has(id)) this.homes.set(id, home);
  }

  /** Returns a path with its effects applied, or a group if the effects paint parts of it differently. */
  private reshape(source: PathNode | CompoundNode, home: DocumentView): Node {
    const node = { ...source, ...paintsInPlace(home, source) };
    const subpaths = effectSubpaths(home, source);
    const parts = groupSubpathsByPaint(node, subpaths);
    if (!parts) return this.withOutline({ ...node, effects: effectsAroundArtwork(node) }, subpaths);
    const children = parts.map(({ style, subpaths: own }) => {
      const id = newVirtualId(node.id);
      const look = { ...PART_OF_A_NODE, id, parent: node.id };
      this.extra.set(id, this.withOutline({ ...node, ...style, ...look } as PathNode, own));
      return id;
    });
    return { ...withoutOwnArtwork(node), type: 'group', clip: false, children } as Node;
  }

  private withOutline(node: PathNode | CompoundNode, subpaths: readonly Subpath[]): Node {
    if (node.type === 'path' && subpaths.length === 1) {
      const [{ anchors, closed }] = subpaths;
      return { ...node, anchors, closed, shape: undefined };
    }
    const children = subpaths.map(({ anchors, closed }) => {
      const id = newVirtualId(node.id);
      this.extra.set(id, {
        id,
        type: 'path',
        name: '',
        parent: node.id,
        anchors,
        closed,
      } as unknown as PathNode);
      return id;
    });
    const { anchors: _, closed: __, shape: ___, ...plain } = node as PathNode;
    const fillRule = node.type === 'compound' ? node.fillRule : 'nonzero';
    return { ...plain, type: 'compound', children, fillRule };
  }
}

/** Properties that a part resets because the whole node applies them. */
const PART_OF_A_NODE: Partial<PathNode> = {
  name: '',
  opacity: 1,
  blendMode: 'normal',
  effects: [],
  opacityMask: undefined,
};

/**
 * Returns whether a node and all its ancestors are layers or groups that only show their children in order.
 */
function isOpen(doc: DocumentView, node: Node): boolean {
  if (node.type === 'root') return true;
  const parent = node.parent && doc.get(node.parent);
  return (
    !!parent && showsChildrenAsTheyAre(node) && !(node.type === 'group' && node.clip) && isOpen(doc, parent)
  );
}

function isGenerated(node: Node): boolean {
  return liveGeneratorOf(node) !== null || (node.type === 'layer' && hasAppearance(node));
}

/**
 * Fields that make a node draw something itself or make it live. The group that replaces the node must not
 * have them.
 */
const OWN_ARTWORK = [
  'live',
  'blend',
  'symbol',
  'appearance',
  'transform',
  'anchors',
  'closed',
  'shape',
  'fillRule',
  'fill',
  'stroke',
  'strokeWidth',
  'brush',
  'brushPressure',
  'widthProfile',
  'text',
  'runs',
  'paras',
];

/** Returns the fields of a node that the group replacing it keeps. */
export function withoutOwnArtwork(node: Node): Record<string, unknown> {
  const rest: Record<string, unknown> = { ...node, effects: effectsAroundArtwork(node) };
  for (const key of OWN_ARTWORK) delete rest[key];
  // In an appearance stack, the contents knock out and not the group.
  if (hasAppearance(node)) delete rest.knockout;
  return rest;
}
