import { onArtworkModule } from '../../base/artwork-modules';
import { getOrMake } from '../../base/get-or-make';
import type { BoundsKind } from '../bounds/bounds-kind';
import type { TransformOptions } from '../bounds/transform-options';
import type { Document } from '../document/document';
import type { DocumentView } from '../document/document-view';
import type { GroupNode, Node, NodePatch } from '../document/node';
import type { Matrix, Point, Rect } from '../geometry/types';
import type { DrawOptions } from '../render/draw-options';

/** Generated artwork: records or ids in drawing order, and all generated records by id. */
export interface GeneratedArtwork {
  items: (Node | string)[];
  extra?: Map<string, Node>;
}

/**
 * A kind of node whose visible artwork is generated from its children and fields: blends, repeats, brushed
 * strokes, symbol instances. Features register their kinds when they are installed. Drawing, bounds, clicks,
 * Expand and exports only use this interface and never name a kind:
 *
 *     registerLiveKind('echo', {
 *       label: '<Echo>',
 *       icon: 'copy',
 *       generate(doc, node) {
 *         const extra = new Map<string, Node>();
 *         const copies = childRecords(doc, node).map(child => transformIntoVirtual(doc, child, ASIDE, extra));
 *         for (const copy of copies) extra.set(copy.id, copy);
 *         return { items: [...copies, ...node.children!], extra };
 *       },
 *     });
 *
 * A group with `live: { kind: 'echo' }` is then drawn with the result of `generate`. Generated records need
 * an id from `newVirtualId`, and as `source` the id of the node that a click on them selects;
 * `transformIntoVirtual` sets both.
 *
 * The artwork and its bounds are cached until the node or a record below it changes. A generator that reads
 * anything else must return it in `deps`.
 */
export interface LiveKind {
  /** The name of an unnamed node, in angle brackets as for plain nodes, or taken from its content. */
  label?: string | ((node: Node) => string);
  /** The type of object shown in panels. Only needed if the label describes the content instead. */
  typeName?: string;
  /** Name of its icon in lists. */
  icon?: string;
  /** Whether a node without a matching `live` record is of this kind. */
  test?(node: Node): boolean;
  /** Tried before all other kinds, even before the one in the node's `live` record. */
  first?: boolean;
  /** The effect type that the artwork already includes. Expanded artwork doesn't get that effect again. */
  drawsEffect?: string;
  /**
   * Returns what the artwork depends on outside the node's own subtree: records of other nodes, or objects
   * that are replaced when something changes. They are compared by identity.
   *
   * Called for each node of the kind after each change of the document, so it must be fast, and should return
   * the same array if nothing changed. Dependencies of live objects in the subtree or in the result are
   * included automatically. If a dependency outside the document changes, call `clearPathEffectCaches`.
   */
  deps?(doc: DocumentView, node: Node): readonly unknown[];
  generate(doc: DocumentView, node: Node): GeneratedArtwork;
  /**
   * Whether the children of a group are only visible as part of the generated artwork, which is the default.
   * If a kind returns false, they are drawn, clicked and dragged one by one.
   */
  composites?(node: Node): boolean;
  /** Replaces the default Expand, inside an open transaction. */
  expand?(doc: Document, node: Node): Node | null;
  /**
   * Prepares the children for being released from their group, inside an open transaction. Returns false if
   * the group has to stay.
   */
  release?(doc: Document, node: Node): unknown;
  /** Returns the artwork for Expand if it differs from what is drawn. */
  expandArtwork?(doc: DocumentView, node: Node): GeneratedArtwork;
  /**
   * `source`: the bounds are those of the node's own children and geometry. A function can return the bounds
   * without generating the artwork; if it returns undefined, the artwork is measured.
   */
  bounds?: 'source' | ((doc: DocumentView, node: Node, kind: BoundsKind) => Rect | null | undefined);
  /**
   * Returns how far the artwork of a path can reach beyond its outline, in points, so that it isn't generated
   * while it is out of view. Null or absent if only the artwork shows that.
   */
  reach?(doc: DocumentView, node: Node): number | null;
  /**
   * Returns how a matrix changes a group: a patch for the group itself, and the matrix for all or for each of
   * its children. Null for the default.
   */
  transform?(
    doc: DocumentView,
    node: Node,
    matrix: Matrix,
    options: TransformOptions,
  ): { patch?: NodePatch; matrix?: Matrix | ((child: string) => Matrix) } | null;
  /**
   * Returns the fields that change with a matrix. A `transform` field of the node is updated automatically.
   */
  transformParams?(
    node: Node,
    matrix: Matrix,
    options: TransformOptions,
    doc: DocumentView,
  ): NodePatch | null;
  /** The children have a coordinate space of their own, so outlines and hit tests ignore them. */
  ownSpace?: boolean;
  /**
   * The artwork looks different at another position, so neither a picture of it nor its records can simply be
   * moved.
   */
  dependsOnPlace?: boolean;
  /** Id of the command that edits the texts of a selected node, if they can't be edited in place. */
  textCommand?: string;
  /** The artwork is the path's own fill and a special form of its stroke. */
  paintsStroke?: true;
  /**
   * Artwork without a `source` belongs to the node itself. A click there selects the node instead of its
   * first child.
   */
  ownArtwork?: true;
  /**
   * What is outlined instead of the children when the node is selected: its bounding box, or the artwork if
   * that isn't at the position of the children.
   */
  highlight?: 'bounds' | 'artwork';
  /**
   * Draws the node instead of its generated items, which are still used for clicks and bounds. Returns false
   * without drawing anything if the items should be drawn.
   */
  draw?(context: CanvasRenderingContext2D, doc: DocumentView, node: Node, options: DrawOptions): unknown;
  /**
   * Draws the whole node in one step, so that opacity and blend mode of the context apply to it as a whole.
   * Returns false without drawing anything if it has to be composited on a layer.
   */
  drawAsOne?(context: CanvasRenderingContext2D, doc: DocumentView, node: Node, options: DrawOptions): boolean;
  /**
   * `draw` always restores the context itself, so the caller doesn't have to. Saves time for kinds that are
   * drawn thousands of times.
   */
  keepsContext?: boolean;
  /**
   * Returns the artwork of another node that looks the same at another position, if there is any. Questions
   * about colors, fonts and the like then need no copy.
   */
  alike?(doc: DocumentView, node: Node): AlikeArtwork | null | undefined;
  /**
   * Returns all points among the node's own children that are displayed at a point near the artwork, topmost
   * first. Clicks then test these instead of the generated items. Undefined to test the items.
   */
  placesAt?(doc: DocumentView, node: Node, point: Point, tolerance: number): Point[] | undefined;
  /**
   * What a compound path includes of the node, if not all of the artwork. It then consists of the children's
   * outlines, only cut into pieces.
   */
  joinsWith?: 'children';
  /** Exporters write the node itself instead of its generated artwork. */
  exportSelf?: boolean;
}

/** Artwork that looks like that of a node, possibly generated for another one. */
export interface AlikeArtwork {
  readonly items: readonly Node[];
  readonly vdoc: DocumentView;
}

/** A kind with its key in the registry. */
export type RegisteredLiveKind = LiveKind & { key: string };

/**
 * Kinds that can match the same node, in the order in which they are tried. An appearance stack comes first,
 * since the copies that it generates are drawn by the other kinds. Effects on groups come last.
 */
const TRIED_IN_ORDER = [
  'appearance',
  'brush',
  'variableWidth',
  'strokeGradient',
  'all others',
  'groupEffects',
];

/**
 * Set by effects on groups. Returns a kind that also applies effects to the artwork of another kind, if the
 * node has such effects.
 */
export const bentKinds: {
  of: ((node: Node, kind: RegisteredLiveKind) => RegisteredLiveKind | null) | null;
} = { of: null };

let kinds: RegisteredLiveKind[] = [];
let found = new WeakMap<Node, RegisteredLiveKind | null>();
let tries = 0;

/** Registers a kind. Registering it again keeps its position among the others. */
export function registerLiveKind(key: string, kind: LiveKind): void {
  const at = kinds.findIndex(each => each.key === key);
  kinds = kinds.toSpliced(at < 0 ? kinds.length : at, at < 0 ? 0 : 1, { key, ...kind });
  kinds.sort((a, b) => turn(a) - turn(b));
  forgetLiveGenerators();
}

/** Clears the cached kinds of all nodes. Must be called after registering something that their tests use. */
export function forgetLiveGenerators(): void {
  found = new WeakMap();
  tries++;
}

// Kinds whose module is still loading give preliminary results.
onArtworkModule(forgetLiveGenerators);

/** Returns a counter that rises whenever `liveGeneratorOf` may return another kind for the same record. */
export function liveGeneratorsVersion(): number {
  return tries;
}

/**
 * Returns the kind that generates a node's artwork: the one in its `live` record, or the first whose test
 * passes.
 */
export function liveGeneratorOf(node: Node | null | undefined): RegisteredLiveKind | null {
  if (!node || node.type === 'root' || node.type === 'layer') return null;
  return getOrMake(found, node, () => findKind(node));
}

/**
 * Whether the children of a group are visible at their own position, so that other objects can be aligned
 * with them.
 */
export function showsChildrenInPlace(group: Node): boolean {
  const kind = liveGeneratorOf(group);
  return !kind?.ownSpace && !kind?.ownArtwork;
}

/**
 * Returns the kind that draws a node in place of its children. Null for groups that show their children as
 * they are.
 */
export function artworkKindOf(node: Node): RegisteredLiveKind | null {
  const kind = liveGeneratorOf(node);
  return kind?.composites?.(node) === false ? null : kind;
}

/** Returns the kind that draws the contents item of a node's appearance stack. */
export function contentsKindOf(node: Node): RegisteredLiveKind | null {
  return node.appearance ? findKind({ ...node, appearance: undefined }) : liveGeneratorOf(node);
}

/** Whether a node, or the source of its effects, looks different at another position. */
export function dependsOnPlace(node: Node): boolean {
  const named = node.live && kinds.find(({ key }) => key === node.live!.kind);
  return !!(named?.dependsOnPlace || liveGeneratorOf(node)?.dependsOnPlace);
}

/** Whether a group only consists of its children, apart from effects and an appearance stack. */
export function isPlainGroup(node: Node | undefined): node is GroupNode {
  if (node?.type !== 'group' || node.live) return false;
  const kind = contentsKindOf(node);
  return !kind || kind.key === 'groupEffects';
}

export function isLiveNode(node: Node | null | undefined): boolean {
  return liveGeneratorOf(node) !== null;
}

function findKind(node: Node): RegisteredLiveKind | null {
  const first = kinds.find(each => each.first && each.test?.(node));
  const named = node.live && kinds.find(kind => kind.key === node.live!.kind);
  const kind =
    first ??
    (named && (!named.test || named.test(node)) ? named : (kinds.find(each => each.test?.(node)) ?? null));
  return kind && (bentKinds.of?.(node, kind) ?? kind);
}

function turn(kind: RegisteredLiveKind): number {
  if (kind.first) return -1;
  const place = TRIED_IN_ORDER.indexOf(kind.key);
  return place < 0 ? TRIED_IN_ORDER.indexOf('all others') : place;
}
