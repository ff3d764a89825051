import type { Rect, Segment } from '../../../core/geometry/types';
import type { FaceOutline } from './face-outlines';

/** Points closer together than this become one vertex. */
export const PLANAR_EPS = 0.01;

/** A point as an array, which samples and polygons use. */
export type Pair = [x: number, y: number];

/** A segment of an outline, or a straight line that closes a gap. */
export interface PlanarSegment {
  c: Segment;
  /** The id of the source path, or null for a gap. */
  owner: string | null;
  /** Length of a gap in points. */
  length?: number;
}

export interface PlanarVertex {
  id: number;
  x: number;
  y: number;
}

export interface PlanarEdge {
  id: number;
  /** The curve from vertex `a` to vertex `b`. Its end points are exactly those of the vertices. */
  c: Segment;
  a: number;
  b: number;
  /** The source whose stroke the edge gets, or null for a gap. */
  owner: string | null;
  /** All sources along this edge, in paint order. */
  owners: string[];
}

export interface PlanarFace {
  id: number;
  /** The same object in every map in which the face has the same edges. */
  outline: FaceOutline;
  /** The outer boundary, followed by the holes. */
  polys: Pair[][];
  /** The half-edges of these boundaries. */
  cycles: number[][];
  area: number;
  bounds: Rect;
}

/**
 * A subdivision of the plane by outlines. Half-edge 2k runs along edge k from `a` to `b`, half-edge 2k + 1
 * back.
 */
export interface PlanarMap {
  vertices: PlanarVertex[];
  edges: PlanarEdge[];
  faces: PlanarFace[];
  /** The closed gaps. */
  gaps: readonly PlanarSegment[];
  /** The face of each half-edge, or -1. */
  faceOfHalf: Int32Array;
}
