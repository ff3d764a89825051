import type { DocumentView } from '../core/document/document-view';
import type { Node } from '../core/document/node';
import type { Matrix } from '../core/geometry/types';
import type { Paint } from '../paint/model/paint-types';

/** What an SVG writer offers to those who write single paints for it. */
export interface SvgDefinitions {
  readonly doc: DocumentView;
  /** The document point that becomes the picture's origin. */
  readonly ox: number;
  readonly oy: number;
  /** A number in the writer's format. */
  n(value: number): string;
  /** A line break with the indent of a depth. */
  nl(depth: number): string;
  /** Adds a shared definition, once for equal texts, and answers its id. */
  def(prefix: string, build: (id: string) => string): string;
}

/**
 * Writes a paint as a definition and answers its id, or null for no paint. `mapped` tells where the painted shape
 * lies: true for the document's space moved to the origin, else the space of a text, which a matrix may lead into.
 */
export type SvgPaintWriter<P extends Paint = Paint> = (
  writer: SvgDefinitions,
  paint: P,
  node: Node,
  mapped: boolean | Matrix,
) => string | null;

/** The paints that features write to SVG themselves, by type. */
export const svgPaintWriters: { [T in Paint['type']]?: SvgPaintWriter<Extract<Paint, { type: T }>> } = {};

/** Replaces what most file formats can't hold, in the copy of the document that exporters write. */
export interface ExportBaker {
  key: string;
  test(node: Node): boolean;
  /** The record to write instead; further nodes that it needs go into `extra`. */
  bake(node: Node, view: DocumentView, extra: Map<string, Node>): Node;
}

/** In the order in which they are applied. */
export const exportBakers: ExportBaker[] = [];
