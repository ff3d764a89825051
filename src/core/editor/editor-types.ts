import type { TransformOptions } from '../bounds/transform-options';
import type { DocumentChange } from '../document/document-tree';
import type { Node } from '../document/node';
import type { Paint } from '../document/paint-types';
import type { Matrix, Point } from '../geometry/types';

/** Events of an editor; features add their own by declaration merging. Only some carry a payload. */
export interface EditorEvents {
  /** Objects or anchors were selected or deselected. */
  selection: undefined;
  /** The document changed, and the editor has updated its own state. */
  'doc-change': DocumentChange;
  isolation: undefined;
  /** The selection moved to another layer. */
  'active-layer': undefined;
  artboard: undefined;
  style: undefined;
  'view-options': undefined;
  /** The view or a view option changed. */
  view: undefined;
  /** Everything has to be redrawn. */
  invalidate: undefined;
  /** `dragPreview` was set, changed or removed. */
  'drag-preview': undefined;
  /** Only the artwork has to be redrawn. */
  repaint: undefined;
  /** Only handles, guides and pointer feedback have to be redrawn. */
  overlay: undefined;
}

/** Where an open document is saved. */
export interface FileBinding {
  /** `shared` for a document in a room, which isn't stored in a file. */
  kind: 'cirrane' | 'local' | 'download' | 'import' | 'shared';
  name: string;
  path?: string | null;
  handle?: FileSystemFileHandle | null;
  handleId?: string | null;
  format?: string | null;
  /**
   * Modification time of the file when its content was last read or written, in milliseconds since 1970; 0 if
   * unknown.
   */
  modified?: number;
  /** Id of the room of a shared document. */
  room?: string;
}

/** The container of new artwork, and the index there. */
export interface DrawTarget {
  parentId: string;
  index: number;
}

/**
 * The text being edited. `caret` and `anchor` are the ends of the selected range. The type tools add their
 * own fields.
 */
export interface TextEdit {
  id: string;
  caret: number;
  anchor: number;
}

/** Parameters of Transform Each, which transforms each object around its own reference point. */
export interface TransformEachParams {
  /** Percent; with `absolute`, the new size in points. */
  scaleX?: number;
  scaleY?: number;
  absolute?: boolean;
  moveX?: number;
  moveY?: number;
  /** Degrees, counterclockwise on screen. */
  angle?: number;
  reflectX?: boolean;
  reflectY?: boolean;
  /**
   * Moves, rotates and scales each object by a random part of these values. The same seed gives the same
   * result.
   */
  random?: boolean;
  seed?: number;
  /** The reference point, in fractions of the object's frame. */
  refX?: number;
  refY?: number;
  scaleStrokes?: boolean;
  scaleCorners?: boolean;
  objects?: boolean;
  patterns?: boolean;
}

/** The transform that Transform Again repeats. */
export interface LastTransform {
  matrix?: Matrix;
  /** The total transform of a held key, of which `matrix` is one step. */
  inAll?: Matrix;
  opts?: TransformOptions;
  copy?: boolean;
  /** The center of the selection, if the transform used it. A repeated transform uses the new center. */
  middle?: Point & { of: 'box' | 'frame' };
  /** The parameters of Transform Each, which transforms each object separately. */
  each?: TransformEachParams;
}

/**
 * A drag of many objects, which moves a picture of them. The document is only changed at the end.
 */
export interface DragPreview {
  /** Identifies the drag. */
  session: object;
  /** All moving nodes, including descendants, as they were when the drag began. */
  ids: ReadonlyMap<string, Node>;
  matrix: Matrix;
}

/** Other colors for many paths, shown while the user chooses them. The document changes at the end. */
export interface Repaint {
  /** Paths among the `repaintablePaths`. */
  ids: ReadonlySet<string>;
  change(paint: Paint, key: 'fill' | 'stroke'): Paint;
}

/** Lines and labels that show how a dragged object aligns, in document points. */
export interface AlignmentGuides {
  lines: { x1: number; y1: number; x2: number; y2: number }[];
  labels: (Point & { text: string })[];
}

/** The measurements beside the pointer. `sx` and `sy` are screen pixels. */
export interface PointerFeedback {
  sx: number;
  sy: number;
  text: string;
}
