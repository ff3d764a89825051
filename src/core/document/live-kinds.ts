import type { TransformOptions } from '../bounds/transform-options';
import type { Matrix } from '../geometry/types';
import type { DrawOptions } from '../render/draw-options';
import type { Document } from './document';
import type { DocumentView } from './document-view';
import type { Node, NodePatch } from './node';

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

let kinds = new Map<string, RegisteredLiveKind>();

/** Stores a kind. One registered again keeps its place in the order in which kinds are tried. */
export function registerLiveKind(key: string, kind: LiveKind): void {
  kinds.set(key, { key, ...kind });
  if (kind.first) {
    const all = [...kinds.values()];
    const ordered = [...all.filter(each => each.first), ...all.filter(each => !each.first)];
    kinds = new Map(ordered.map(each => [each.key, each]));
  }
}

/** The kind that makes a node's artwork: the one that its `live` record names, else the first whose test passes. */
export function liveGeneratorOf(node: Node | null | undefined): RegisteredLiveKind | null {
  if (!node || node.type === 'root' || node.type === 'layer') return null;
  const named = node.live && kinds.get(node.live.kind);
  if (named && (!named.test || named.test(node))) return named;
  for (const kind of kinds.values()) if (kind.test?.(node)) return kind;
  return null;
}

export function isLiveNode(node: Node | null | undefined): boolean {
  return liveGeneratorOf(node) !== null;
}
