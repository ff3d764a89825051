import type { RasterImage } from '../../../base/raster-image';
import type { DocumentView } from '../../../core/document/document-view';
import type { BlendMode } from '../../../core/document/node';
import type { Matrix, Rect, Subpath } from '../../../core/geometry/types';

/** The functions of the PDF writer for features that write their own kinds of nodes. */
export interface PdfPainter {
  readonly doc: DocumentView;
  readonly w: PdfObjects;
  /** Unique sentences that the user sees after the export. */
  readonly warnings: Set<string>;
  /** Formats a number in PDF syntax. */
  f(value: number): string;
  /** The color space of the file, as an entry for a dictionary. */
  readonly spaceRef: string;
  /** Returns the components of `#rrggbb` in that color space, from 0 to 1. */
  colorValues(color: string): readonly number[];
  /** Returns the operators that build a path. */
  pathOps(subpaths: readonly Subpath[]): string;
  /** Returns the object number of a graphics state; null if it is the default one. */
  extGState(fillOpacity: number, strokeOpacity: number, blendMode: BlendMode): number | null;
  /**
   * Writes nodes of another document, such as a pattern tile, as a piece of artwork. Returns its object
   * number; null if nothing is visible.
   */
  artwork(doc: DocumentView, ids: readonly string[], bounds: Rect): Promise<number | null>;
  /** Identifies the colors in which artwork is currently written. Use it in the keys of shared objects. */
  readonly colorKey: string;
  /** Adds a picture and returns its object number. */
  pixelsXObject(image: RasterImage): number | Promise<number>;
}

/** The numbered objects of a PDF file. */
export interface PdfObjects {
  add(body: string): number;
  /** `dictionary` has no angle brackets, length or filter. */
  addStream(dictionary: string, data: string | Uint8Array, options?: { compress?: boolean }): number;
}

/** The page, or part of a page, that is being written. */
export interface PdfContext {
  /** The operators so far. */
  readonly ops: string[];
  readonly res: PdfResourceNames;
  /** Maps the document to the space of patterns. */
  readonly patternBase: Readonly<Matrix>;
}

/** The names of resources in a content stream. */
export interface PdfResourceNames {
  readonly ext: Map<string, number>;
  readonly xobject: Map<string, number>;
  readonly shading: Map<string, number>;
  /** Returns the name of an object, which is created from the prefix on first use. */
  name(map: Map<string, number>, prefix: string, object: number): string;
}
