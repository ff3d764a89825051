import type {
  Asset,
  ImageNode,
  Node,
  NodePatch,
  RootRecord,
  Sides,
  Subtree,
  Swatch,
} from '../core/document/node';
import type { Rect } from '../core/geometry/types';
import type { PatternSwatch } from '../engines/paint/pattern-definitions';

/**
 * What every importer makes of a file, in document points. `documentFromImport` opens it as a document, and
 * `placeResultFromImport` makes it ready for an open one.
 */
export interface ImportTree {
  /** From bottom to top. */
  layers: ImportLayer[];
  /** Every node that the layers lead to, by id. */
  nodes: Map<string, Node>;
  assets: Map<string, Asset>;
  /** Groups among them that are layers within layers where the file is opened. */
  sublayers?: ReadonlySet<string>;
  /** The page of the file. */
  artboard: Rect;
  /** All pages, where there are several or they have names. */
  artboards?: (Rect & { name: string })[];
  /** What is printed around them, to be cut off. */
  bleed?: Sides;
  /** Absent means RGB. */
  colorMode?: 'RGB' | 'CMYK';
  /** What could not be taken over, as full sentences, each once. */
  warnings: string[];
  /** Spot colours for the swatches of the document. */
  spots?: Swatch[];
  /** What pattern paints of the nodes refer to. */
  patterns?: PatternSwatch[];
  name?: string;
  /** What the file says about itself. */
  about?: Partial<Pick<RootRecord, 'info' | 'spoken'>>;
  /** Absent means points. */
  units?: string;
}

export interface ImportLayer {
  name: string;
  /** The nodes of the layer from bottom to top. */
  ids: string[];
  hidden?: boolean;
  locked?: boolean;
  color?: string;
  /** What else the file says of it. */
  own?: NodePatch;
}

/** Artwork of a file that is ready to be inserted into an open document. */
export interface PlaceResult {
  /** Null when the file shows nothing. */
  subtree: Subtree | null;
  assets: Record<string, Asset>;
  bounds: Rect | null;
  warnings: string[];
  /** Spot colours for the swatches of the document. */
  swatches?: Swatch[];
  patterns?: PatternSwatch[];
  /** For an object that has no name. */
  name?: string;
}

/** A picture file as a node of its size in pixels, with the asset that it shows. */
export interface ImageNodeData {
  /** The points that each pixel is wide on paper; one where the file doesn't say. */
  pointsPerPixel: number;
  node: ImageNode;
  assetId: string;
  asset: Asset;
  width: number;
  height: number;
  /** The file has further pictures, which aren't taken. */
  isFirst?: boolean;
}
