import type { TransformOptions } from '../bounds/transform-options';
import type { Document } from '../document/document';
import type { DocumentView } from '../document/document-view';
import type { Node, NodePatch } from '../document/node';
import type { Matrix } from '../geometry/types';
import type { DrawOptions } from '../render/draw-options';

/** Generated artwork: records or ids in drawing order, and the generated records by id. */
export interface GeneratedArtwork {
  items: (Node | string)[];
  extra?: Map<string, Node>;
}

/** A kind of node whose visible artwork is generated from its children and fields. */
export interface LiveKind {
  /** The display name, in angle brackets like those of plain nodes. */
  label?: string | ((node: Node) => string);
  /** Whether a node without a fitting `live` record is of this kind. */
  test?(node: Node): boolean;
  /** Tried before all kinds that don't say so. */
  first?: boolean;
  /** Values outside the node's own subtree whose identity must be unchanged for a result to be reused. */
  deps?(doc: DocumentView, node: Node): readonly unknown[];
  generate(doc: DocumentView, node: Node): GeneratedArtwork;
  /** The kind's own Expand, inside an open transaction. */
  expand?(doc: Document, node: Node): Node | null;
  expandNode?(node: Node): Node;
  expandArtwork?(doc: DocumentView, node: Node): GeneratedArtwork;
  /** `source`: bounds are those of the node's own children and geometry, not of the generated artwork. */
  bounds?: 'source';
  transform?(
    doc: DocumentView,
    node: Node,
    matrix: Matrix,
    options: TransformOptions,
  ): { patch?: NodePatch; matrix?: Matrix } | null;
  transformParams?(node: Node, matrix: Matrix, options: TransformOptions): NodePatch | null;
  /** The node's children live in a space of their own: outlines and hit tests don't descend into them. */
  ownSpace?: boolean;
  /** `bounds`: the selection shows the node's box instead of outlines. */
  highlight?: 'bounds';
  draw?(context: CanvasRenderingContext2D, doc: DocumentView, node: Node, options: DrawOptions): void;
  /** Output writers take the node as it is instead of its generated artwork. */
  exportSelf?: boolean;
}

/** A kind as the registry keeps it. */
export type RegisteredLiveKind = LiveKind & { key: string };

/**
 * Kinds that may fit one node at the same time, in the order in which they are tried: a stack of fills and strokes
 * first, since the copies that it makes are then drawn by the others. Kinds not named here follow.
 */
const TRIED_IN_ORDER = ['appearance', 'groupEffects', 'blend', 'brush', 'variableWidth', 'strokeGradient'];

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

export function isLiveNode(node: Node | null | undefined): boolean {
  return liveGeneratorOf(node) !== null;
}

function findKind(node: Node): RegisteredLiveKind | null {
  const named = node.live && kinds.find(kind => kind.key === node.live!.kind);
  if (named && (!named.test || named.test(node))) return named;
  return kinds.find(kind => kind.test?.(node)) ?? null;
}

function turn(kind: RegisteredLiveKind): number {
  if (kind.first) return -1;
  const place = TRIED_IN_ORDER.indexOf(kind.key);
  return place < 0 ? TRIED_IN_ORDER.length : place;
}
