import type { RasterImage } from '../../../base/raster-image';
import type { DocumentView } from '../../../core/document/document-view';
import type { BlendMode } from '../../../core/document/node';
import type { Matrix, Rect, Subpath } from '../../../core/geometry/types';

/** What the PDF writer offers to those who write single kinds of nodes for it. */
export interface PdfPainter {
  readonly doc: DocumentView;
  readonly w: PdfObjects;
  /** Shown to the user after the export, each once. */
  readonly warnings: Set<string>;
  /** A number in PDF syntax. */
  f(value: number): string;
  /** What the file's colors are given in, as the entry of a dictionary. */
  readonly colorSpace: string;
  /** The components of `#rrggbb` in it, 0 to 1. */
  components(color: string): readonly number[];
  /** The operators that build a path. */
  pathOps(subpaths: readonly Subpath[]): string;
  /** The object number of a graphics state, or null when nothing differs from an opaque one. */
  extGState(fillOpacity: number, strokeOpacity: number, blendMode: BlendMode): number | null;
  /**
   * Writes nodes of another document, such as the tile of a pattern, and answers the object number of that piece of
   * artwork; null when nothing of it is seen.
   */
  artwork(doc: DocumentView, ids: readonly string[], bounds: Rect): Promise<number | null>;
  /** Names the colors that artwork is written in just now: what is shared between places is shared by this, too. */
  readonly colorKey: string;
  /** The object number of a picture. */
  pixelsXObject(image: RasterImage): number | Promise<number>;
}

/** The numbered objects of a PDF file. */
export interface PdfObjects {
  add(body: string): number;
  /** `dictionary` has no angle brackets, length or filter. */
  addStream(dictionary: string, data: string | Uint8Array, options?: { compress?: boolean }): number;
}

/** The page, or the part of one, that is being written. */
export interface PdfContext {
  /** The operators so far. */
  readonly ops: string[];
  readonly res: PdfResourceNames;
  /** From the document to the space in which patterns lie. */
  readonly patternBase: Readonly<Matrix>;
}

/** The names that one content stream uses for objects. */
export interface PdfResourceNames {
  readonly ext: Map<string, number>;
  readonly xobject: Map<string, number>;
  readonly shading: Map<string, number>;
  /** The name of an object in one of the maps, made from the prefix on first use. */
  name(map: Map<string, number>, prefix: string, object: number): string;
}
