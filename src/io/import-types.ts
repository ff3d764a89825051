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
 * The result of every importer, in document points. `documentFromImport` opens it as a document;
 * `placeResultFromImport` prepares it for placing into an open one.
 */
export interface ImportTree {
  /** From bottom to top. */
  layers: ImportLayer[];
  /** All nodes in the layers and their descendants, by id. */
  nodes: Map<string, Node>;
  assets: Map<string, Asset>;
  /** Ids of groups that become sublayers when the file is opened as a document. */
  sublayers?: ReadonlySet<string>;
  /** The page of the file. */
  artboard: Rect;
  /** All pages, if there are several or they have names. */
  artboards?: (Rect & { name: string })[];
  /** The bleed around the pages. */
  bleed?: Sides;
  /** Absent means RGB. */
  colorMode?: 'RGB' | 'CMYK';
  /** What couldn't be imported, as full sentences without duplicates. */
  warnings: string[];
  /** Spot colors to add to the document's swatches. */
  spots?: Swatch[];
  /** The patterns that paints of the nodes refer to. */
  patterns?: PatternSwatch[];
  name?: string;
  /** The file's metadata. */
  about?: Partial<Pick<RootRecord, 'info' | 'spoken'>>;
  /** Absent means points. */
  units?: string;
  /** Absent means the usual one of new documents. */
  rasterResolution?: number;
}

export interface ImportLayer {
  name: string;
  /** The nodes of the layer from bottom to top. */
  ids: string[];
  hidden?: boolean;
  locked?: boolean;
  color?: string;
  /** Further properties from the file. */
  own?: NodePatch;
}

/** Imported artwork that is ready to be inserted into an open document. */
export interface PlaceResult {
  /** Null if the file has no visible artwork. */
  subtree: Subtree | null;
  assets: Record<string, Asset>;
  bounds: Rect | null;
  warnings: string[];
  /** Spot colors to add to the document's swatches. */
  swatches?: Swatch[];
  patterns?: PatternSwatch[];
  /** The name for an object that has none. */
  name?: string;
}

/** An image file as a node whose size is its size in pixels, with its asset. */
export interface ImageNodeData {
  /** The width of a pixel in points; 1 if the file doesn't state a resolution. */
  pointsPerPixel: number;
  node: ImageNode;
  assetId: string;
  asset: Asset;
  width: number;
  height: number;
  /** The file has further images, which are ignored. */
  isFirst?: boolean;
}
