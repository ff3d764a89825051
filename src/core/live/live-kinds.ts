import { onArtworkModule } from '../../base/artwork-modules';
import type { BoundsKind } from '../bounds/bounds-kind';
import type { TransformOptions } from '../bounds/transform-options';
import type { Document } from '../document/document';
import type { DocumentView } from '../document/document-view';
import type { GroupNode, Node, NodePatch } from '../document/node';
import type { Matrix, Point, Rect } from '../geometry/types';
import type { DrawOptions } from '../render/draw-options';

/** Generated artwork: records or ids in drawing order, and the generated records by id. */
export interface GeneratedArtwork {
  items: (Node | string)[];
  extra?: Map<string, Node>;
}

/**
 * A kind of node whose visible artwork is generated from its children and fields: blends, repeats, brushed strokes,
 * symbol instances. A feature registers its kinds when it is installed; everything else about them, from drawing,
 * bounds and clicks to Expand and files, asks them here and never names one:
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
 * A group with `live: { kind: 'echo' }` is then drawn with what `generate` answers. Generated records have ids made by
 * `newVirtualId`, and as `source` the id of the node that a click on them means; `transformIntoVirtual` sees to both. What is generated is kept for as long
 * as the node and all records below it are the same, and so are its bounds, by which artwork out of sight is passed
 * over: a generator that reads anything else has to name that in `deps`.
 */
export interface LiveKind {
  /** What an unnamed node is called, in angle brackets like plain nodes, or by what it shows. */
  label?: string | ((node: Node) => string);
  /** What sort of object panels say it is. Only kinds need it whose label tells their content instead. */
  typeName?: string;
  /** The name of the icon that stands for it in lists. */
  icon?: string;
  /** Whether a node without a fitting `live` record is of this kind. */
  test?(node: Node): boolean;
  /** Tried before all kinds that don't say so, also before the one that the node's `live` record names. */
  first?: boolean;
  /** The type of effects that the artwork already shows: what it is expanded into has none of them. */
  drawsEffect?: string;
  /**
   * What the artwork depends on beside the node's own subtree, compared by identity: records of other nodes, or
   * objects that are replaced when something changes. It is asked after every change of the document, for every node
   * of the kind: it must be quick, and best answers the same list again. Dependencies of live objects in the subtree
   * or among the answer count by themselves. Whoever changes one that is no part of the document calls
   * `clearPathEffectCaches`.
   */
  deps?(doc: DocumentView, node: Node): readonly unknown[];
  generate(doc: DocumentView, node: Node): GeneratedArtwork;
  /**
   * Whether the children of a group show only in what is made of all of them. Absent means that they do; a kind whose
   * groups show their children as they are says no, and these are drawn, clicked and dragged one by one.
   */
  composites?(node: Node): boolean;
  /** The kind's own Expand, inside an open transaction. */
  expand?(doc: Document, node: Node): Node | null;
  /**
   * Readies the children, inside an open transaction, for standing by themselves: their group is being dissolved. Answers
   * false where the group has to stay.
   */
  release?(doc: Document, node: Node): unknown;
  /** The node to expand instead: a prepared copy. */
  expandNode?(node: Node): Node;
  /** The artwork to expand into, when it differs from what is drawn. */
  expandArtwork?(doc: DocumentView, node: Node): GeneratedArtwork;
  /**
   * `source`: bounds are those of the node's own children and geometry, not of the generated artwork. A function can
   * tell them without making the artwork; where it answers nothing, that is measured.
   */
  bounds?: 'source' | ((doc: DocumentView, node: Node, kind: BoundsKind) => Rect | null | undefined);
  /**
   * How far the artwork of a path can reach beyond its outline, in points: what is out of sight then needs no artwork.
   * Absent or null means that only the artwork tells.
   */
  reach?(doc: DocumentView, node: Node): number | null;
  /**
   * How a matrix changes a group: its own patch, and the matrix that its children get, or each of them. Null for the
   * usual way.
   */
  transform?(
    doc: DocumentView,
    node: Node,
    matrix: Matrix,
    options: TransformOptions,
  ): { patch?: NodePatch; matrix?: Matrix | ((child: string) => Matrix) } | null;
  /** The fields that follow a matrix. A `transform` of the node does so by itself. */
  transformParams?(
    node: Node,
    matrix: Matrix,
    options: TransformOptions,
    doc: DocumentView,
  ): NodePatch | null;
  /** The node's children live in a space of their own: outlines and hit tests don't descend into them. */
  ownSpace?: boolean;
  /** The artwork looks otherwise in another place: neither a picture of it nor its records can be moved along. */
  dependsOnPlace?: boolean;
  /** The command that has the texts of a selected node changed, where they can't be written in their place. */
  textCommand?: string;
  /** The artwork is a path's own fill, and its stroke drawn in another way. */
  paintsStroke?: true;
  /** Artwork without a `source` is the node's own: a click there means the node, and not the first of its children. */
  ownArtwork?: true;
  /** Whether a child lies ready unused, as nothing that people would want to see or have hidden themselves. */
  isSpare?(node: Node, child: Node): boolean;
  /**
   * What the selection outlines instead of the node's children: its box, or the artwork, where that stands somewhere
   * else than the children do.
   */
  highlight?: 'bounds' | 'artwork';
  /**
   * Draws the node instead of its generated items, which still serve clicks and bounds. Answers false, having drawn
   * nothing, to have them drawn after all.
   */
  draw?(context: CanvasRenderingContext2D, doc: DocumentView, node: Node, options: DrawOptions): unknown;
  /**
   * Draws the whole node in one step, so that the context's opacity and blend mode are those of the node as a whole.
   * Answers false, having drawn nothing, where it has to be put together on a layer first.
   */
  drawAsOne?(context: CanvasRenderingContext2D, doc: DocumentView, node: Node, options: DrawOptions): boolean;
  /** `draw` leaves the context as it found it, whatever happens, and needn't be watched: it is called thousands of times. */
  keepsContext?: boolean;
  /**
   * The artwork of another node that looks the same somewhere else, if there is any: questions about colors, fonts and the
   * like then need no copy of it.
   */
  alike?(doc: DocumentView, node: Node): AlikeArtwork | null | undefined;
  /**
   * For a point near the artwork, all places among the node's own children that show there, topmost first: a click
   * then asks these instead of the generated items. Nothing has the items asked.
   */
  placesAt?(doc: DocumentView, node: Node, point: Point, tolerance: number): Point[] | undefined;
  /**
   * What a compound path takes in of the node, where that isn't all that the artwork shows: this has the outlines of the
   * children, only cut into pieces.
   */
  joinsWith?: 'children';
  /** Output writers take the node as it is instead of its generated artwork. */
  exportSelf?: boolean;
}

/** Artwork as it was generated for whatever node. */
export interface AlikeArtwork {
  readonly items: readonly Node[];
  readonly vdoc: DocumentView | null;
}

/** A kind as the registry keeps it. */
export type RegisteredLiveKind = LiveKind & { key: string };

/**
 * Kinds that may fit one node at the same time, in the order in which they are tried: a stack of fills and strokes
 * first, since the copies that it makes are then drawn by the others; effects on groups that nothing else draws last.
 */
const TRIED_IN_ORDER = [
  'appearance',
  'brush',
  'variableWidth',
  'strokeGradient',
  'all others',
  'groupEffects',
];

/** Set by effects on groups: answers a kind that also bends what another one generates, where a node has such effects. */
export const bentKinds: {
  of: ((node: Node, kind: RegisteredLiveKind) => RegisteredLiveKind | null) | null;
} = { of: null };

let kinds: RegisteredLiveKind[] = [];
let found = new WeakMap<Node, RegisteredLiveKind | null>();
let tries = 0;

/** Stores a kind, whenever its feature is installed; one registered again keeps its place among the others. */
export function registerLiveKind(key: string, kind: LiveKind): void {
  const at = kinds.findIndex(each => each.key === key);
  kinds = kinds.toSpliced(at < 0 ? kinds.length : at, at < 0 ? 0 : 1, { key, ...kind });
  kinds.sort((a, b) => turn(a) - turn(b));
  forgetLiveGenerators();
}

/** Has the kinds tried again on every node. To be called when something was registered that their tests ask for. */
export function forgetLiveGenerators(): void {
  found = new WeakMap();
  tries++;
}

// A kind whose module is still missing answers something provisional.
onArtworkModule(forgetLiveGenerators);

/** Rises whenever `liveGeneratorOf` may answer otherwise for the same record. */
export function liveGeneratorsVersion(): number {
  return tries;
}

/** The kind that makes a node's artwork: the one that its `live` record names, else the first whose test passes. */
export function liveGeneratorOf(node: Node | null | undefined): RegisteredLiveKind | null {
  if (!node || node.type === 'root' || node.type === 'layer') return null;
  let kind = found.get(node);
  if (kind === undefined) found.set(node, (kind = findKind(node)));
  return kind;
}

/** Whether the children of a group stand where people see them, so that other things can be aligned with each. */
export function showsChildrenInPlace(group: Node): boolean {
  const kind = liveGeneratorOf(group);
  return !kind?.ownSpace && !kind?.ownArtwork;
}

/** The kind that draws a node in place of its children; null as well for a group that shows them as they are. */
export function artworkKindOf(node: Node): RegisteredLiveKind | null {
  const kind = liveGeneratorOf(node);
  return kind?.composites?.(node) === false ? null : kind;
}

/** The kind that draws what a node's stack of fills and strokes calls the contents. */
export function contentsKindOf(node: Node): RegisteredLiveKind | null {
  return node.appearance ? findKind({ ...node, appearance: undefined }) : liveGeneratorOf(node);
}

/** Whether a node, or what its effects are made of, looks otherwise in another place. */
export function dependsOnPlace(node: Node): boolean {
  const named = node.live && kinds.find(({ key }) => key === node.live!.kind);
  return !!(named?.dependsOnPlace || liveGeneratorOf(node)?.dependsOnPlace);
}

/** Whether a group is no more than its children, with at most effects and a stack of its own. */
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
