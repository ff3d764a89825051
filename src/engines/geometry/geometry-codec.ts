import type { Anchor, Point, Subpath } from '../../core/geometry/types';

/** Codes of the geometry engine's operations. */
export const GeomOp = Object.freeze({
  UNITE: 0,
  INTERSECT: 1,
  EXCLUDE: 2,
  MINUS_FRONT: 3,
  MINUS_BACK: 4,
  DIVIDE: 5,
  TRIM: 6,
  MERGE: 7,
  CROP: 8,
  OUTLINE: 9,
  SUBTRACT_EACH: 10,
  DIVIDE_BELOW: 11,
  SLICE_EACH: 12,
  STROKE: 13,
  OFFSET: 14,
  SIMPLIFY: 15,
  NORMALIZE: 16,
  UNITE_GROUPS: 17,
} as const);

export type GeomOpCode = (typeof GeomOp)[keyof typeof GeomOp];

/** An input shape for the engine. Shapes are passed in paint order, the lowest first. */
export interface GeomShape {
  subpaths: readonly Pick<Subpath, 'anchors' | 'closed'>[];
  filled?: boolean;
  evenodd?: boolean;
  /** An open path that only cuts other shapes and has no area. */
  string?: boolean;
  /** Some operations treat shapes with the same key as one group. */
  key?: number;
}

export interface GeomResult {
  /** Index of the input shape to which the result belongs. */
  owner: number;
  /** Whether the operation left the owner unchanged. */
  unchanged: boolean;
  /**
   * Indexes of all input shapes that cover this face, or an empty list if the operation has no faces. If
   * `DIVIDE_BELOW` leaves a shape unchanged that the cutter covers, wholly or in parts, the list contains the
   * cutter.
   */
  cover: number[];
  subpaths: Subpath[];
}

const FILLED = 1;
const EVENODD = 2;
/** Flag for a shape that only cuts. */
export const STRING = 4;
const UNCHANGED = 1;
const ANCHOR_SIZE = 6;

export function countShapeAnchors(shapes: readonly GeomShape[]): number {
  let count = 0;
  for (const shape of shapes) for (const { anchors } of shape.subpaths) count += anchors.length;
  return count;
}

/** Packs parameters and shapes into the array that the engine reads. */
export function encodeGeomInput(
  shapes: readonly GeomShape[],
  params: readonly number[] = [],
): Float64Array<ArrayBuffer> {
  let size = 2 + params.length + ANCHOR_SIZE * countShapeAnchors(shapes);
  for (const shape of shapes) size += 3 + 2 * shape.subpaths.length;
  const data = new Float64Array(size);
  let at = 0;
  data[at++] = params.length;
  for (const value of params) data[at++] = value;
  data[at++] = shapes.length;
  for (const shape of shapes) {
    data[at++] = (shape.filled ? FILLED : 0) + (shape.evenodd ? EVENODD : 0) + (shape.string ? STRING : 0);
    data[at++] = shape.key ?? -1;
    data[at++] = shape.subpaths.length;
    for (const { anchors, closed } of shape.subpaths) {
      data[at++] = closed ? 1 : 0;
      data[at++] = anchors.length;
      for (const anchor of anchors) {
        data[at++] = anchor.x;
        data[at++] = anchor.y;
        data[at++] = anchor.ix;
        data[at++] = anchor.iy;
        data[at++] = anchor.ox;
        data[at++] = anchor.oy;
      }
    }
  }
  return data;
}

/** Coordinates that differ by less than this count as equal. */
const ROUNDING = 1e-8;

/** Returns the offset between two packed inputs, or null if they differ by more than a translation. */
export function moveBetween(from: Float64Array, to: Float64Array): Point | null {
  if (from.length !== to.length) return null;
  let at = 0;
  const same = (count: number): boolean => {
    for (const end = at + count; at < end; at++) if (from[at] !== to[at]) return false;
    return true;
  };
  if (!same(from[0] + 2)) return null;
  let x = Number.NaN;
  let y = Number.NaN;
  for (let shapes = from[at - 1]; shapes > 0; shapes--) {
    if (!same(3)) return null;
    for (let subpaths = from[at - 1]; subpaths > 0; subpaths--) {
      if (!same(2)) return null;
      for (const end = at + ANCHOR_SIZE * from[at - 1]; at < end; at += 2) {
        const dx = to[at] - from[at];
        const dy = to[at + 1] - from[at + 1];
        if (Number.isNaN(x)) [x, y] = [dx, dy];
        if (Math.abs(dx - x) > ROUNDING || Math.abs(dy - y) > ROUNDING) return null;
      }
    }
  }
  return Number.isNaN(x) ? { x: 0, y: 0 } : { x, y };
}

/** Translates results. */
export function moveResults(results: readonly GeomResult[], { x, y }: Point): GeomResult[] {
  const move = (anchor: Anchor): Anchor => ({
    x: anchor.x + x,
    y: anchor.y + y,
    ix: anchor.ix + x,
    iy: anchor.iy + y,
    ox: anchor.ox + x,
    oy: anchor.oy + y,
  });
  return results.map(result => ({
    ...result,
    subpaths: result.subpaths.map(({ anchors, closed }) => ({ closed, anchors: anchors.map(move) })),
  }));
}

/** Unpacks the engine's output. */
export function decodeGeomOutput(data: Float64Array): GeomResult[] {
  let at = 0;
  const number = () => data[at++] ?? 0;
  const integer = () => Math.trunc(number());
  const list = <T>(length: number, read: () => T): T[] => Array.from({ length }, read);
  const anchor = (): Anchor => ({
    x: number(),
    y: number(),
    ix: number(),
    iy: number(),
    ox: number(),
    oy: number(),
  });
  return list(integer(), () => {
    const owner = integer();
    const unchanged = (integer() & UNCHANGED) !== 0;
    const cover = list(integer(), integer);
    const subpaths = list(integer(), () => {
      const closed = number() !== 0;
      return { closed, anchors: list(integer(), anchor) };
    });
    return { owner, unchanged, cover, subpaths };
  });
}
