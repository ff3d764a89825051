import type { Document } from '../../core/document/document';
import type { Node, NodeBase } from '../../core/document/node';
import type { ColorFields } from '../../core/document/paint-types';
import type { Point } from '../../core/geometry/types';

declare module '../../core/document/node' {
  interface NodeKinds {
    dimension: DimensionNode;
  }
}

export type DimensionKind = 'linear' | 'angular' | 'radial';
export type LinearOrientation = 'aligned' | 'horizontal' | 'vertical' | 'rotated';
export type RadialMeasure = 'radius' | 'diameter';

/** The points of a dimension that can be attached to other objects. */
export const HELD_POINTS = ['p1', 'p2', 'vertex'] as const;
export type HeldPoint = (typeof HELD_POINTS)[number];

/**
 * A point on another object: an anchor of a path, or a position in its bounding box, as fractions of width
 * and height.
 */
export type DimensionRef = { id: string; anchor: number } | { id: string; box: [number, number] };

/**
 * The objects that the points are attached to. Only valid for the dimension with the id `of`, so that copies
 * aren't attached to the originals.
 */
export type Attachment = { [Part in HeldPoint]?: DimensionRef } & { of: string };

export interface DrawingScale {
  on: boolean;
  /** This length in the drawing … */
  paper: number;
  paperUnit: string;
  /** … represents this length in reality. */
  real: number;
  realUnit: string;
}

/** The style of a dimension. Sizes are in points. */
export interface DimensionStyle {
  units: string;
  precision: number;
  showUnits: boolean;
  scale: DrawingScale;
  prefix: string;
  suffix: string;
  symbol: boolean;
  fontFamily: string;
  fontSize: number;
  textColor: string;
  /** The inks and the linked swatch of `textColor`. */
  textColorFields?: ColorFields;
  labelPosition: 'above' | 'center' | 'below';
  labelOrientation: 'aligned' | 'horizontal';
  lineColor: string;
  lineColorFields?: ColorFields;
  lineWidth: number;
  ends: 'arrow' | 'open' | 'tick' | 'dot' | 'none';
  endSize: number;
  extension: boolean;
  /** Gap between the measured point and its extension line. */
  extGap: number;
  extOvershoot: number;
  centerMark: boolean;
}

/** A style as stored in documents. Missing fields have their default values. */
export type StoredStyle = Partial<Omit<DimensionStyle, 'scale'>> & { scale?: Partial<DrawingScale> };

/** The points that define a dimension. */
export interface MeasuredPoints {
  /**
   * The measured points. For circles, the center and a point on the circle; for angles, a point on each arm.
   */
  p1: Point;
  p2: Point;
  /** The vertex of an angle. */
  vertex?: Point;
}

/**
 * A dimension: a length, an angle, or a radius or diameter. Its lines and label are generated from these
 * fields.
 */
export interface DimensionNode extends NodeBase, MeasuredPoints {
  type: 'dimension';
  kind: DimensionKind;
  orient?: LinearOrientation | RadialMeasure;
  /** Angle of a `rotated` dimension in degrees, counterclockwise on screen. */
  angle?: number;
  /** A point on the dimension line or arc, or the position of a radial label. */
  at?: Point;
  /** How far the label was moved along the line or arc. */
  labelShift?: number;
  attach?: Attachment | null;
  dim: StoredStyle;
}

export const DIMENSION_STYLE: Readonly<DimensionStyle> = Object.freeze({
  units: 'auto',
  precision: 2,
  showUnits: true,
  scale: { on: false, paper: 1, paperUnit: 'in', real: 1, realUnit: 'ft' },
  prefix: '',
  suffix: '',
  symbol: true,
  fontFamily: 'Inter',
  fontSize: 9,
  textColor: '#1a1a1a',
  labelPosition: 'above',
  labelOrientation: 'aligned',
  lineColor: '#1a1a1a',
  lineWidth: 0.75,
  ends: 'arrow',
  endSize: 7,
  extension: true,
  extGap: 2,
  extOvershoot: 4,
  centerMark: true,
});

export const DIMENSION_KIND_LABELS: Readonly<Record<DimensionKind, string>> = {
  linear: 'Linear',
  angular: 'Angular',
  radial: 'Radial',
};

export function isDimension(node: Node | null | undefined): node is DimensionNode {
  return node?.type === 'dimension';
}

/** Attaches a copied dimension to the copies of the objects that the original is attached to. */
export function attachToCopies(copy: Node, copyOf: (id: string) => string | undefined): Node {
  const attach = isDimension(copy) && copy.attach;
  if (!attach || attach.of === copy.id || copyOf(attach.of) !== copy.id) return copy;
  const own: Attachment = { of: copy.id };
  for (const part of HELD_POINTS) {
    const id = attach[part] && copyOf(attach[part].id);
    if (id) own[part] = { ...attach[part]!, id };
  }
  return { ...copy, attach: own };
}

/** Returns all dimensions of a document, in the order in which they were added. */
export function dimensionsIn({ nodes }: Pick<Document, 'nodes'>): DimensionNode[] {
  const found: DimensionNode[] = [];
  for (const node of nodes.values()) if (isDimension(node)) found.push(node);
  return found;
}

/** Returns a style with all defaults filled in. */
export function dimensionStyle(stored: StoredStyle | null | undefined): DimensionStyle {
  return { ...DIMENSION_STYLE, ...stored, scale: { ...DIMENSION_STYLE.scale, ...stored?.scale } };
}
