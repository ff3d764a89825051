import type { Anchor, LiveShape, Matrix, Rect } from '../geometry/types';
import type { Paint } from './paint-types';
import type { TextNodeFields, TextStyle } from './text-types';

/**
 * The records of a document. They are immutable: each change creates a new record, and unchanged ones keep
 * their identity, which caches use as their key.
 */

/** Opacity, blend mode, fills and strokes; a fill or stroke of null means no paint. */
export interface StyleFields {
  fill: Paint | null;
  stroke: Paint | null;
  strokeWidth: number;
  strokeCap: 'butt' | 'round' | 'square';
  strokeJoin: 'miter' | 'round' | 'bevel';
  miterLimit: number;
  strokeAlign: 'center' | 'inside' | 'outside';
  dash: number[];
  dashOffset: number;
  arrowStart: Arrowhead | null;
  arrowEnd: Arrowhead | null;
  opacity: number;
  blendMode: BlendMode;
  effects: Effect[];
}

export type BlendMode =
  | 'normal'
  | 'multiply'
  | 'screen'
  | 'overlay'
  | 'darken'
  | 'lighten'
  | 'colorDodge'
  | 'colorBurn'
  | 'hardLight'
  | 'softLight'
  | 'difference'
  | 'exclusion'
  | 'hue'
  | 'saturation'
  | 'color'
  | 'luminosity';

/** An arrowhead at the end of an open path. */
export interface Arrowhead {
  shape: string;
  /** Percent; absent means 100. */
  scale?: number;
  /**
   * `end`: the tip is on the path's end, and the line is shortened. `beyond`, the default: the tip lies
   * beyond the end.
   */
  align?: 'beyond' | 'end';
}

/** A live effect. Its other fields are the parameters of its `type`. */
export interface Effect {
  type: string;
  hidden?: boolean;
  /**
   * For effects that a group passes down: the unrotated bounds of the group, used instead of the node's own.
   * `angle` is their rotation.
   */
  frame?: Rect & { angle?: number };
  [parameter: string]: unknown;
}

/** One entry of an appearance stack: a fill, a stroke, or the node's own contents. */
export interface AppearanceItem extends Partial<StyleFields> {
  type: 'fill' | 'stroke' | 'contents';
  /** The item uses the node's own fill or stroke. */
  base?: boolean;
  hidden?: boolean;
  dashAlign?: 'corners';
}

/** Artwork whose brightness controls the transparency of the masked object. */
export interface OpacityMask {
  art: Subtree;
  transform: Matrix;
  clip?: boolean;
  invert?: boolean;
  disabled?: boolean;
  unlinked?: boolean;
  /** Id of the group in which the mask is being edited. */
  editing?: string;
}

/** Marks the group in which an opacity mask is being edited. Its contents mask the node `owner`. */
export interface MaskEdit {
  owner: string;
}

/** Settings of a node whose artwork is generated. The fields beside `kind` belong to that kind. */
export interface LiveObject {
  kind: string;
  [field: string]: unknown;
}

/** A node with its descendants, in pre-order, outside any document. */
export interface Subtree {
  root: string;
  nodes: Node[];
}

/** Fields that every node can have. Features add their own optional fields by declaration merging. */
export interface NodeBase extends Partial<StyleFields> {
  id: string;
  name: string;
  /** Set by the document when the node is inserted; the root has none. */
  parent?: string | null;
  /**
   * Child ids from bottom to top; containers only. In a group with `clip` the last one is the clipping path.
   */
  children?: string[];
  /** Hides, or locks, the whole subtree. */
  hidden?: boolean;
  locked?: boolean;
  appearance?: AppearanceItem[];
  opacityMask?: OpacityMask;
  graphicStyle?: string;
  isolate?: boolean;
  knockout?: boolean;
  knockoutShape?: boolean;
  live?: LiveObject;
  dashAlign?: 'corners';
  /** Rotation of the object's frame, in degrees. */
  frameAngle?: number;
  /** The data set that has filled the object; in the root, the current one. */
  dataSet?: string;
  /**
   * On an outlined letter: the number of outlines before it in its text. Random effects continue counting
   * from there.
   */
  outlinesBefore?: number;
  /** On generated nodes: id of the real node that they represent. */
  source?: string;
  /** On generated nodes: the appearance item that they come from. */
  appearanceItem?: string;
  /**
   * On a generated group: its lines fill the gaps between adjacent shapes, so that the page doesn't show
   * through. Files for cutters leave them out.
   */
  isSeams?: true;
}

/** A node that always has the style fields. */
export interface StyledNode extends Omit<NodeBase, keyof StyleFields>, StyleFields {}

export interface LayerNode extends NodeBase {
  type: 'layer';
  color: string;
  children: string[];
}

export interface GroupNode extends NodeBase {
  type: 'group';
  children: string[];
  clip: boolean;
  maskEdit?: MaskEdit;
}

export interface CompoundNode extends StyledNode {
  type: 'compound';
  children: string[];
  fillRule: 'nonzero' | 'evenodd';
}

export interface PathNode extends StyledNode {
  type: 'path';
  anchors: Anchor[];
  closed: boolean;
  shape?: LiveShape;
}

export interface TextNode extends StyledNode, TextNodeFields {
  type: 'text';
}

export interface ImageNode extends NodeBase {
  type: 'image';
  /** Key of the picture's data in the document's assets. */
  asset: string;
  width: number;
  height: number;
  transform: Matrix;
}

export interface Artboard {
  id: string;
  name: string;
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface Guide {
  axis: 'x' | 'y';
  pos: number;
}

export interface Swatch {
  id: string;
  name: string;
  paint: Paint;
}

export interface Sides {
  top: number;
  bottom: number;
  left: number;
  right: number;
}

export interface GridSettings {
  spacing: number;
  subdivisions: number;
}

/** The node `root`: the layers from bottom to top, and the settings of the whole document. */
export interface RootRecord extends NodeBase {
  type: 'root';
  children: string[];
  artboards: Artboard[];
  guides: Guide[];
  swatches: Swatch[];
  paraStyles: TextStyle[];
  charStyles?: TextStyle[];
  units: string;
  colorMode: 'RGB' | 'CMYK';
  bleed: Sides;
  rasterResolution: number;
  grid: GridSettings;
}

/** Node records by type. Features add their kinds here by declaration merging. */
export interface NodeKinds {
  root: RootRecord;
  layer: LayerNode;
  group: GroupNode;
  compound: CompoundNode;
  path: PathNode;
  text: TextNode;
  image: ImageNode;
}

export type Node = NodeKinds[keyof NodeKinds];

type KeyOfAny<T> = T extends T ? keyof T : never;
type FieldOfAny<T, K extends PropertyKey> = T extends T ? (K extends keyof T ? T[K] : never) : never;

/** Changed fields of a node of any kind. */
export type NodePatch = { [K in KeyOfAny<Node>]?: FieldOfAny<Node, K> };

/** Image data and other binary content that nodes refer to; features add fields of their own. */
export interface Asset {
  /** The bytes as a data URL, or the address of a linked picture. */
  data: string;
  /** The picture stays on the web; `data` is its address. */
  external?: boolean;
  mime?: string;
  name?: string;
}

/** Whether the node can hold others: the root, layers, groups and compound paths. */
export function isContainer(
  node: Node | null | undefined,
): node is RootRecord | LayerNode | GroupNode | CompoundNode {
  return (
    !!node &&
    (node.type === 'root' || node.type === 'layer' || node.type === 'group' || node.type === 'compound')
  );
}
