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

/** The points of a dimension that can hold on to other objects. */
export const HELD_POINTS = ['p1', 'p2', 'vertex'] as const;
export type HeldPoint = (typeof HELD_POINTS)[number];

/** A place on another object: an anchor of a path, or a place in an object's box, in fractions of its sides. */
export type DimensionRef = { id: string; anchor: number } | { id: string; box: [number, number] };

/** What the points of a dimension hold on to. It counts only for the dimension whose id is `of`. */
export type Attachment = { [Part in HeldPoint]?: DimensionRef } & { of: string };

export interface DrawingScale {
  on: boolean;
  /** This much on the drawing … */
  paper: number;
  paperUnit: string;
  /** … stands for this much of the real thing. */
  real: number;
  realUnit: string;
}

/** How a dimension looks and reads. Sizes are points. */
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
  /** What `textColor` is printed with, and the swatch that it follows. */
  textColorFields?: ColorFields;
  labelPosition: 'above' | 'center' | 'below';
  labelOrientation: 'aligned' | 'horizontal';
  lineColor: string;
  lineColorFields?: ColorFields;
  lineWidth: number;
  ends: 'arrow' | 'open' | 'tick' | 'dot' | 'none';
  endSize: number;
  extension: boolean;
  /** Between what is measured and its extension line. */
  extGap: number;
  extOvershoot: number;
  centerMark: boolean;
}

/** A style as records keep it: what is left out is as usual. */
export type StoredStyle = Partial<Omit<DimensionStyle, 'scale'>> & { scale?: Partial<DrawingScale> };

/** The points that a dimension is drawn by. */
export interface MeasuredPoints {
  /** The measured points; of a circle its centre and a point on it, of an angle a point on each arm. */
  p1: Point;
  p2: Point;
  /** The corner of an angle. */
  vertex?: Point;
}

/** A measure of the drawing: a length, an angle, or the size of a circle. Its lines and label are made of these fields. */
export interface DimensionNode extends NodeBase, MeasuredPoints {
  type: 'dimension';
  kind: DimensionKind;
  orient?: LinearOrientation | RadialMeasure;
  /** Of a `rotated` dimension, in degrees, counter-clockwise on screen. */
  angle?: number;
  /** Where the dimension line, the arc or the label was placed. */
  at?: Point;
  /** How far the label was moved along the line or the arc. */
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

/** All dimensions of a document, in the order in which they came into it. */
export function dimensionsIn({ nodes }: Pick<Document, 'nodes'>): DimensionNode[] {
  const found: DimensionNode[] = [];
  for (const node of nodes.values()) if (isDimension(node)) found.push(node);
  return found;
}

/** The whole style of a dimension. */
export function dimensionStyle(stored: StoredStyle | null | undefined): DimensionStyle {
  return { ...DIMENSION_STYLE, ...stored, scale: { ...DIMENSION_STYLE.scale, ...stored?.scale } };
}
