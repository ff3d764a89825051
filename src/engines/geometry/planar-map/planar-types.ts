import type { Rect, Segment } from '../../../core/geometry/types';
import type { FaceOutline } from './face-outlines';

/** Points closer than this are one vertex. */
export const PLANAR_EPS = 0.01;

/** A place as a pair, the form in which samples and polygons are kept. */
export type Pair = [x: number, y: number];

/** A piece of an outline, or a straight line that closes a gap between outlines. */
export interface PlanarSegment {
  c: Segment;
  /** The source whose outline it belongs to; null for a gap. */
  owner: string | null;
  kind: 'path' | 'gap';
  /** The length of a gap in points. */
  length?: number;
}

export interface PlanarVertex {
  id: number;
  x: number;
  y: number;
}

export interface PlanarEdge {
  id: number;
  /** From vertex `a` to vertex `b`, with its end points exactly on them. */
  c: Segment;
  a: number;
  b: number;
  /** The source whose stroke the edge takes. */
  owner: string | null;
  /** Every source with a piece along this edge, in order of arrival. */
  owners: string[];
  kind: 'path' | 'gap';
}

export interface PlanarFace {
  id: number;
  /** The same in every map in which its edges are. */
  outline: FaceOutline;
  /** The outer boundary, then one polygon a hole. */
  polys: Pair[][];
  /** The half-edges of the same boundaries. */
  cycles: number[][];
  area: number;
  bounds: Rect;
  /** The connected part of the drawing that its outer boundary belongs to. */
  comp: number;
}

/**
 * The plane as outlines divide it. Half-edge 2k runs along edge k from `a` to `b`, half-edge 2k + 1 back.
 */
export interface PlanarMap {
  vertices: PlanarVertex[];
  edges: PlanarEdge[];
  faces: PlanarFace[];
  /** The gaps that were closed. */
  gaps: readonly PlanarSegment[];
  /** The face along each half-edge, or -1. */
  faceOfHalf: Int32Array;
}
