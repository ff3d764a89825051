import type { DocumentView } from '../core/document/document-view';
import type { Node, NodeKinds } from '../core/document/node';
import type { Paint } from '../core/document/paint-types';
import type { Matrix, Point, Rect, Subpath } from '../core/geometry/types';
import type { PdfContext, PdfPainter } from '../engines/pdf/objects/pdf-painter';

/**
 * Hooks by which features export their own nodes and paints. Features register them while the page starts;
 * the writers load with the first export. They are applied in this order:
 *
 * 1. `exportBakers` replace nodes in the copy of the document that exporters write.
 * 2. `svgWriterHooks.element` may write a whole node, `nodeTypeWriters` write the node types of features.
 * 3. `svgPaintWriters` and `pdfPaintWriters` write fills and strokes, `pdfOverprintWriters` those that
 *    overprint, `svgWriterHooks.attrs` add attributes.
 * 4. `svgPostProcessors` may change or wrap the markup of a node.
 * 5. `svgWriterHooks.head` add elements to the head of the file.
 */

/** Replaces nodes that most file formats don't support, in the copy of the document that is exported. */
export interface ExportBaker {
  /**
   * Exporters that support the feature themselves skip the baker by this key. Bakers of paints use the
   * paint's type.
   */
  key: string;
  test(node: Node): boolean;
  /**
   * Returns the record to write instead and adds further nodes to `extra`. If `drawn`, the result is only
   * drawn and may keep paints that can't be turned into shapes.
   */
  bake(node: Node, view: DocumentView, extra: Map<string, Node>, drawn?: boolean): Node;
}

/** Applied in this order. */
export const exportBakers: ExportBaker[] = [];

/**
 * Text that is written into the SVG unescaped. The code that builds it must escape values from the document.
 */
export type Markup = string;

/** Settings for artwork that is written in its own coordinate space. Absent ones keep their current value. */
export interface SvgSpace {
  /** The document to read from. Its live objects are expanded like those of the exported document. */
  doc?: DocumentView;
  /** The point that becomes the origin. */
  origin?: Point;
  /** Whether nodes outside the exported area are left out. */
  cull?: boolean;
  /** Whether names of objects become ids. */
  names?: boolean;
}

/** The part of the SVG writer that features may use. */
export interface SvgWriter {
  readonly doc: DocumentView;
  /** The document point that becomes the origin of the file. */
  readonly ox: number;
  readonly oy: number;
  readonly minify: boolean;
  /**
   * The result is a file of its own. Otherwise it may be inserted into a page, where no script of a document
   * may run.
   */
  readonly isFile: boolean;
  /** Formats a number. */
  n(value: number): string;
  /** Returns a line break and the indent for a depth; empty if the file is minified. */
  nl(depth: number): string;
  /** Converts a document point to the coordinates of the file. */
  map(x: number, y: number): Point;
  /** Returns path data. If `mapped` is false, the outlines aren't moved to the origin. */
  d(subpaths: readonly Subpath[], mapped?: boolean): string;
  /** Returns a new id. */
  newId(prefix: string): string;
  /** Adds a shared definition and returns its id. Equal definitions are written once. */
  def(prefix: string, build: (id: string) => Markup): string;
  /** The attributes below begin with a space, or are empty. */
  matrixAttr(matrix: Matrix): Markup;
  /** Like `matrixAttr`, for a matrix that already leads to the coordinates of the file. */
  transformAttr(matrix: Matrix): Markup;
  /** Returns the attribute `xlink:href` with an address, or with `#` and an id. */
  href(target: string): Markup;
  /** Returns opacity, blend mode, the filter for built-in effects, and what `svgWriterHooks.attrs` add. */
  commonAttrs(node: Node): Markup;
  /** Tells the user what the file shows differently from the canvas. */
  warn(sentence: string): void;
  /** Returns the markup of a node with all hooks applied; empty if the node is invisible. */
  node(node: Node, depth: number): Markup;
  /** The nodes being written, outermost first. */
  readonly writing: readonly { readonly node: Node }[];
  /** Returns the markup of a node without calling `svgWriterHooks.element`. */
  element(node: Node, depth: number): Markup;
  /** Writes artwork that has its own coordinate space, such as the tile of a pattern. */
  within(space: SvgSpace, write: () => Markup): Markup;
}

/**
 * Writes a paint as a definition and returns its id, or null for no paint. `mapped` is the space of the
 * painted shape: true for document coordinates moved to the origin; false or a matrix for the space of a
 * text.
 */
export type SvgPaintWriter<P extends Paint = Paint> = (
  writer: SvgWriter,
  paint: P,
  node: Node,
  mapped: boolean | Matrix,
) => string | null;

/** SVG writers for the paints that features define, by type. */
export const svgPaintWriters: { [T in Paint['type']]?: SvgPaintWriter<Extract<Paint, { type: T }>> } = {};

/**
 * Adds a paint to a PDF file as a pattern and returns its object number, or null if there is nothing to
 * paint. Patterns lie in the space that the context's `patternBase` leads to.
 */
export type PdfPaintWriter<P extends Paint = Paint> = (
  painter: PdfPainter,
  context: PdfContext,
  paint: P,
  node: Node,
) => number | null | Promise<number | null>;

/** PDF writers for the paints that features define, by type. */
export const pdfPaintWriters: { [T in Paint['type']]?: PdfPaintWriter<Extract<Paint, { type: T }>> } = {};

/** An artwork object of the PDF file and the places of its copies, which together cover an area. */
export interface PdfCopies {
  artwork: number;
  places: readonly Matrix[];
}

/**
 * Covers an area with copies of artwork instead of a pattern, since printers don't overprint patterns. Null
 * means that the pattern is used. Without `most`, the number of copies is limited to what viewers draw
 * quickly.
 */
export type PdfOverprintWriter<P extends Paint = Paint> = (
  painter: PdfPainter,
  paint: P,
  area: Rect | null,
  most?: number,
) => PdfCopies | null | Promise<PdfCopies | null>;

/** Writers for overprinting paints, by type. */
export const pdfOverprintWriters: {
  [T in Paint['type']]?: PdfOverprintWriter<Extract<Paint, { type: T }>>;
} = {};

export const svgWriterHooks: {
  /** Return attributes for a node's element, each with a leading space. */
  attrs: ((node: Node, writer: SvgWriter) => Markup | null | undefined)[];
  /** Return elements that are written before the definitions. */
  head: ((doc: DocumentView, writer: SvgWriter) => Markup | null | undefined)[];
  /**
   * May write a node in place of the writer. The first result other than null is used; an empty one leaves
   * the node out.
   */
  element: ((node: Node, writer: SvgWriter, depth: number) => Markup | null | undefined)[];
} = { attrs: [], head: [], element: [] };

/** Returns new markup for a written node, or nothing to keep it. */
export type SvgPostProcessor = (
  node: Node,
  markup: Markup,
  layout: { nl: string; depth: number; minify: boolean },
) => Markup | null | undefined;

export const svgPostProcessors: SvgPostProcessor[] = [];

/** Writers for the node types that features define. */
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
