import type { Anchor, LiveShape, Matrix, Rect } from '../geometry/types';
import type { Paint } from './paint-types';
import type { TextNodeFields, TextStyle } from './text-types';

/**
 * The records of a document. Records are immutable and shared: a change makes a new record, and whatever
 * didn't change keeps its identity, which caches everywhere are keyed by.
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
  /** `end`: the tip sits on the path's end, and the line is shortened. Absent or `beyond`: it lies beyond the end. */
  align?: 'beyond' | 'end';
}

/** One live effect; the parameters are those of its type. */
export interface Effect {
  type: string;
  hidden?: boolean;
  /** Stands in for the node's own bounds, as they are without its turn, on what the effects of a group were handed down to. */
  frame?: Rect & { angle?: number };
  [parameter: string]: unknown;
}

/** One entry of an appearance stack: a fill, a stroke, or the node's own contents. */
export interface AppearanceItem extends Partial<StyleFields> {
  type: 'fill' | 'stroke' | 'contents';
  /** The item stands for the node's own fill or stroke, whose values live on the node. */
  base?: boolean;
  hidden?: boolean;
  dashAlign?: 'corners';
}

/** Artwork whose brightness makes the masked object transparent. */
export interface OpacityMask {
  art: Subtree;
  transform: Matrix;
  clip?: boolean;
  invert?: boolean;
  disabled?: boolean;
  unlinked?: boolean;
  /** The group in which the mask is being edited. */
  editing?: string;
}

/** Marks the group in which an opacity mask is being edited: what is in it shows in the masked object. */
export interface MaskEdit {
  owner: string;
}

/** The record of a node whose artwork is generated; the fields beside `kind` are that kind's own. */
export interface LiveObject {
  kind: string;
  [field: string]: unknown;
}

/** A node with its descendants, in pre-order, outside any document. */
export interface Subtree {
  root: string;
  nodes: Node[];
}

/** What every node has or may have; features add their own optional fields by declaration merging. */
export interface NodeBase extends Partial<StyleFields> {
  id: string;
  name: string;
  /** Set by the document when the node is inserted; the root has none. */
  parent?: string | null;
  /** Child ids from bottom to top; containers only. In a group with `clip` the last one is the clipping path. */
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
  /** Degrees by which the frame of a rotated object is turned. */
  frameAngle?: number;
  /** Of a letter that was outlined: how many outlines of its text come before. Random effects go on counting from there. */
  outlinesBefore?: number;
  /** On generated nodes, the real node that they stand for. */
  source?: string;
  /** On generated nodes, the appearance item that they come from. */
  appearanceItem?: string;
  /** On a generated group: its lines lie beneath borders between shapes, lest the page shines through. No cutter needs them. */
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

/** The node `root`: the layers from bottom to top and all that belongs to the whole document. */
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
  /** The picture stays where it is on the web. */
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
