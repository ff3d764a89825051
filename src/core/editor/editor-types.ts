import type { TransformOptions } from '../bounds/transform-options';
import type { DocumentChange } from '../document/document-tree';
import type { Node } from '../document/node';
import type { Paint } from '../document/paint-types';
import type { Matrix, Point } from '../geometry/types';

/** Events of an editor; features add their own by declaration merging. Only some carry a payload. */
export interface EditorEvents {
  /** Objects or anchors were selected or deselected. */
  selection: undefined;
  /** The document changed, and the editor has brought its own state in line. */
  'doc-change': DocumentChange;
  isolation: undefined;
  /** The selection moved to another layer. */
  'active-layer': undefined;
  artboard: undefined;
  style: undefined;
  'view-options': undefined;
  /** The view or a view option changed. */
  view: undefined;
  /** Everything has to be painted again. */
  invalidate: undefined;
  /** Artwork is shown where `dragPreview` says, or no longer is. */
  'drag-preview': undefined;
  /** Only the artwork has to be painted again. */
  repaint: undefined;
  /** Only handles, guides and feedback have to be painted again. */
  overlay: undefined;
}

/** Where the file service keeps an open document. */
export interface FileBinding {
  /** `shared` for a document of a room, which no file holds. */
  kind: 'cirrane' | 'local' | 'download' | 'import' | 'shared';
  name: string;
  path?: string | null;
  handle?: FileSystemFileHandle | null;
  handleId?: string | null;
  format?: string | null;
  /** When the file got the content that the document knows, in milliseconds since 1970; 0 when nobody can tell. */
  modified?: number;
  /** Of a shared document. */
  room?: string;
}

/** The container that new artwork goes into, and its place there. */
export interface DrawTarget {
  parentId: string;
  index: number;
}

/** The text being edited, with its caret and the other end of its range; the type tools add what they need. */
export interface TextEdit {
  id: string;
  caret: number;
  anchor: number;
}

/** What Transform Each does to every object about its own reference point. */
export interface TransformEachParams {
  /** Percent, or with `absolute` the size wanted in points. */
  scaleX?: number;
  scaleY?: number;
  absolute?: boolean;
  moveX?: number;
  moveY?: number;
  /** Degrees counter-clockwise on screen. */
  angle?: number;
  reflectX?: boolean;
  reflectY?: boolean;
  /** Every object gets a random part of move, angle and scale; the same one again for the same seed. */
  random?: boolean;
  seed?: number;
  /** The reference point in fractions of the object's frame. */
  refX?: number;
  refY?: number;
  scaleStrokes?: boolean;
  scaleCorners?: boolean;
  objects?: boolean;
  patterns?: boolean;
}

/** What Transform Again repeats. */
export interface LastTransform {
  matrix?: Matrix;
  /** What a key that was held has done at once, where the matrix is one of its steps. */
  inAll?: Matrix;
  opts?: TransformOptions;
  copy?: boolean;
  /** The middle of what was selected, if the transform went about that: repeated, it does so again. */
  middle?: Point & { of: 'box' | 'frame' };
  /** The parameters of Transform Each, which moves every object for itself. */
  each?: TransformEachParams;
}

/** A drag of many objects that is shown by moving their picture, while the document stays as it is. */
export interface DragPreview {
  /** Stands for the drag: another object, another drag. */
  session: object;
  /** Every moving node, descendants included, as the drag found it. */
  ids: ReadonlyMap<string, Node>;
  matrix: Matrix;
}

/** Other colours for many paths that are shown while they are being chosen; the document follows at the end. */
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

/** The measures beside the pointer; `sx` and `sy` are screen pixels. */
export interface PointerFeedback {
  sx: number;
  sy: number;
  text: string;
}
