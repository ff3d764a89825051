import type { DocumentView } from '../core/document/document-view';
import type { Node, NodeKinds } from '../core/document/node';
import type { Paint } from '../core/document/paint-types';
import type { Matrix, Point, Rect, Subpath } from '../core/geometry/types';
import type { PdfContext, PdfPainter } from '../engines/pdf/objects/pdf-painter';

/**
 * Where features tell exporters how to write what only they know. Installers fill these lists while the page starts;
 * the writers load with the first export and read them each time. In the order in which they come up:
 *
 * 1. `exportBakers` replace nodes in the copy of the document that exporters write.
 * 2. `svgWriterHooks.element` may write a whole node, `nodeTypeWriters` write kinds of nodes of their own.
 * 3. `svgPaintWriters` and `pdfPaintWriters` write fills and strokes, `pdfOverprintWriters` those that overprint,
 *    `svgWriterHooks.attrs` add attributes.
 * 4. `svgPostProcessors` may change or wrap the markup of a node.
 * 5. `svgWriterHooks.head` add to the head of the file.
 */

/** Replaces what most file formats can't hold, in the copy of the document that exporters write. */
export interface ExportBaker {
  /** Exporters that can hold it skip the baker by this key; those of paints are named after the paint's type. */
  key: string;
  test(node: Node): boolean;
  /**
   * The record to write instead; further nodes that it needs go into `extra`. What is only `drawn` may keep paints that
   * no shapes can stand for.
   */
  bake(node: Node, view: DocumentView, extra: Map<string, Node>, drawn?: boolean): Node;
}

/** In the order in which they are applied. */
export const exportBakers: ExportBaker[] = [];

/** Text that is written into the SVG as it is: whoever makes it escapes what comes from the document. */
export type Markup = string;

/** Where a piece of artwork of its own is written; what is left out stays as it is. */
export interface SvgSpace {
  /** Its live objects are expanded as those of the exported document are. */
  doc?: DocumentView;
  /** The point that becomes the origin. */
  origin?: Point;
  /** Whether nodes outside the exported area are left out. */
  cull?: boolean;
  /** Whether names of objects become ids. */
  names?: boolean;
}

/** What the SVG writer offers to features. */
export interface SvgWriter {
  readonly doc: DocumentView;
  /** The document point that becomes the picture's origin. */
  readonly ox: number;
  readonly oy: number;
  readonly minify: boolean;
  /** The text becomes a file of its own. Anything else may end up in a page, where nothing of a document may run. */
  readonly isFile: boolean;
  /** A number in the writer's format. */
  n(value: number): string;
  /** A line break with the indent of a depth; nothing when the file is to be small. */
  nl(depth: number): string;
  /** A document point in the coordinates of the file. */
  map(x: number, y: number): Point;
  /** Path data; false keeps the outlines where they are instead of moving them to the origin. */
  d(subpaths: readonly Subpath[], mapped?: boolean): string;
  /** A new id. */
  newId(prefix: string): string;
  /** Adds a shared definition, once for equal texts, and answers its id. */
  def(prefix: string, build: (id: string) => Markup): string;
  /** The attributes below begin with a space, or are empty. */
  nameId(name: string): Markup;
  matrixAttr(matrix: Matrix): Markup;
  /** The same for a matrix that already leads to the coordinates of the file. */
  transformAttr(matrix: Matrix): Markup;
  /** `xlink:href` with an address, or `#` and an id. */
  href(target: string): Markup;
  fillAttrs(node: Node, paint: Paint | null | undefined, mapped?: boolean | Matrix): Markup;
  strokeAttrs(node: Node, options?: { widthScale?: number; mapped?: boolean | Matrix }): Markup;
  /** Opacity, blending, the filter of the built-in effects, and what `svgWriterHooks.attrs` add. */
  commonAttrs(node: Node): Markup;
  /** Tells people what the file doesn't show as the canvas does. */
  warn(sentence: string): void;
  /** The markup of a node with all its hooks; empty when nothing of it is seen. */
  node(node: Node, depth: number): Markup;
  /** Which nodes are being written, from the outermost on, each by an entry of its own. */
  readonly writing: readonly { readonly node: Node }[];
  /** The markup of a node as if there were no `svgWriterHooks.element`. */
  element(node: Node, depth: number): Markup;
  /** Writes a piece of artwork that lies in a space of its own, such as the tile of a pattern. */
  within(space: SvgSpace, write: () => Markup): Markup;
}

/**
 * Writes a paint as a definition and answers its id, or null for no paint. `mapped` tells where the painted shape
 * lies: true for the document's space moved to the origin, else the space of a text, which a matrix may lead into.
 */
export type SvgPaintWriter<P extends Paint = Paint> = (
  writer: SvgWriter,
  paint: P,
  node: Node,
  mapped: boolean | Matrix,
) => string | null;

/** The paints that features write to SVG themselves, by type. */
export const svgPaintWriters: { [T in Paint['type']]?: SvgPaintWriter<Extract<Paint, { type: T }>> } = {};

/**
 * Makes a paint a pattern of a PDF file and answers its object, or null when there is nothing to paint with. Patterns
 * lie in the space that the context's `patternBase` leads to.
 */
export type PdfPaintWriter<P extends Paint = Paint> = (
  painter: PdfPainter,
  context: PdfContext,
  paint: P,
  node: Node,
) => number | null | Promise<number | null>;

/** The paints that features write to PDF themselves, by type. */
export const pdfPaintWriters: { [T in Paint['type']]?: PdfPaintWriter<Extract<Paint, { type: T }>> } = {};

/** Copies of a piece of artwork, an object of the file, that cover an area together. */
export interface PdfCopies {
  artwork: number;
  places: readonly Matrix[];
}

/**
 * Covers an area in which a paint is printed over what lies beneath, which printers don't do with patterns. Null leaves it
 * to the pattern. Without `most`, there are no more copies than viewers draw as quickly as that.
 */
export type PdfOverprintWriter<P extends Paint = Paint> = (
  painter: PdfPainter,
  paint: P,
  area: Rect | null,
  most?: number,
) => PdfCopies | null | Promise<PdfCopies | null>;

/** The paints for which that is so, by type. */
export const pdfOverprintWriters: {
  [T in Paint['type']]?: PdfOverprintWriter<Extract<Paint, { type: T }>>;
} = {};

export const svgWriterHooks: {
  /** Attributes for a node's element, each with a space before it. */
  attrs: ((node: Node, writer: SvgWriter) => Markup | null | undefined)[];
  /** Elements that stand before the definitions. */
  head: ((doc: DocumentView, writer: SvgWriter) => Markup | null | undefined)[];
  /** The first answer is written in place of the node, an empty one leaves it out; null asks the next. */
  element: ((node: Node, writer: SvgWriter, depth: number) => Markup | null | undefined)[];
} = { attrs: [], head: [], element: [] };

/** Answers other markup for a written node, or nothing to keep it. */
export type SvgPostProcessor = (
  node: Node,
  markup: Markup,
  layout: { nl: string; depth: number; minify: boolean },
) => Markup | null | undefined;

export const svgPostProcessors: SvgPostProcessor[] = [];

/** Writers for the kinds of nodes that features declare. */
export const nodeTypeWriters: {
  svg: { [T in keyof NodeKinds]?: (writer: SvgWriter, node: NodeKinds[T], depth: number) => Markup };
  pdf: {
    [T in keyof NodeKinds]?: (
      painter: PdfPainter,
      context: PdfContext,
      node: NodeKinds[T],
    ) => void | Promise<void>;
  };
} = { svg: {}, pdf: {} };
