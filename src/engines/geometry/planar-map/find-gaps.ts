import { nearestOnSegment, segmentLength } from '../../../core/geometry/curves';
import type { Point, Segment } from '../../../core/geometry/types';
import { BoxGrid } from './box-grid';
import { crossingsOf, mayReach } from './edge-curves';
import { PLANAR_EPS, type PlanarSegment, type PlanarVertex } from './planar-types';
import { controlRect } from './segment-parts';
import type { SettledPiece } from './settle-ends';

/** The nearest place on a piece of an outline. */
interface NearPlace extends Point, Omit<SettledPiece, 'segment'> {
  distance: number;
}

/** An end without a continuation, and the outlines near it. */
interface LooseEnd {
  near: readonly NearPlace[];
  gap?: PlanarSegment;
}

/** The closed gaps, with intermediate results that the next call reuses. */
export interface ClosedGaps {
  gaps: readonly PlanarSegment[];
  size: number;
  /** The index of each outline in paint order. */
  outlines: ReadonlyMap<Segment, number>;
  ends: ReadonlyMap<PlanarVertex, LooseEnd>;
}

/**
 * Closes gaps: joins each loose end to the nearest other one, or to the nearest outline, within `size`.
 * Places that are almost as near along the end's own line don't count. With the result for nearly the same
 * pieces, only new ones are compared with the others.
 */
export function findGapSegments(
  pieces: readonly SettledPiece[],
  size: number,
  before?: ClosedGaps,
): ClosedGaps {
  // Pieces that coincide share a curve and count as one.
  const distinct = [...new Map(pieces.map(piece => [piece.c, piece])).values()];
  const outlines = new Map(distinct.map(({ c }, i) => [c, i]));
  const last = before?.size === size ? before : null;
  const all = new NearOutlines(distinct, size);
  const added =
    last &&
    new NearOutlines(
      distinct.filter(({ c }) => !last.outlines.has(c)),
      size,
    );

  const piecesAt = new Map<PlanarVertex, SettledPiece[]>();
  for (const piece of distinct)
    for (const vertex of [piece.a, piece.b]) {
      const others = piecesAt.get(vertex);
      if (others) others.push(piece);
      else piecesAt.set(vertex, [piece]);
    }
  // A loose end belongs to a single piece.
  const loose = [...piecesAt.keys()].filter(vertex => piecesAt.get(vertex)!.length === 1);
  const looseGrid = new BoxGrid(loose.map(({ x, y }) => ({ x, y, w: 0, h: 0 })));
  const ends = new Map<PlanarVertex, LooseEnd>();
  const targets = new Map<Point, Point>();
  const gaps: PlanarSegment[] = [];
  for (const end of loose) {
    const known = last?.ends.get(end);
    const near =
      known && added
        ? [...known.near.filter(({ c }) => outlines.has(c)), ...added.around(end)]
        : all.around(end);
    // Among equally near places, the first one in paint order wins.
    if (near.length > 1) near.sort((a, b) => outlines.get(a.c)! - outlines.get(b.c)!);
    const beside = alongLine(end, piecesAt, 2 * size);
    const isOwn = (place: NearPlace) =>
      [place.a, place.b].some(vertex => beside.get(vertex)! + distanceOf(vertex, place) <= 2 * size) ||
      hasCrossed(place, beside, piecesAt, 2 * size);
    let target: Point | null = null;
    let least = size;
    const places = Array.from(looseGrid.near({ x: end.x, y: end.y, w: 0, h: 0 }, size));
    for (const other of places.sort((a, b) => a - b).map(i => loose[i])) {
      const distance = distanceOf(end, other);
      if (distance > least || (target && distance === least) || beside.has(other)) continue;
      [target, least] = [other, distance];
    }
    for (const place of near)
      if ((!target || place.distance < least - 1e-9) && !isOwn(place))
        [target, least] = [place, place.distance];
    // Two ends that are nearest to each other share a gap.
    const isShared = target && targets.get(target) === end;
    const gap = target && !isShared ? gapBetween(end, target, known?.gap) : undefined;
    if (gap) gaps.push(gap);
    if (target) targets.set(end, target);
    ends.set(end, { near, gap });
  }
  return { gaps, size, outlines, ends };
}

/** Returns the distances from an end to other vertices along the outlines, up to a limit. */
function alongLine(
  end: PlanarVertex,
  piecesAt: ReadonlyMap<PlanarVertex, readonly SettledPiece[]>,
  limit: number,
): ReadonlyMap<PlanarVertex, number> {
  const ways = new Map([[end, 0]]);
  const open = [end];
  for (const from of open)
    for (const { a, b, c } of piecesAt.get(from)!) {
      const to = a === from ? b : a;
      if (distanceOf(a, b) > limit) continue;
      const way = ways.get(from)! + segmentLength(c);
      if (way > limit || way >= (ways.get(to) ?? Number.POSITIVE_INFINITY)) continue;
      ways.set(to, way);
      open.push(to);
    }
  return ways;
}

/**
 * Whether the end's line has just crossed the outline at this place. Then the end is a short overhang, not a
 * gap.
 */
function hasCrossed(
  place: NearPlace,
  beside: ReadonlyMap<PlanarVertex, number>,
  piecesAt: ReadonlyMap<PlanarVertex, readonly SettledPiece[]>,
  limit: number,
): boolean {
  for (const [vertex, way] of beside)
    for (const { c } of piecesAt.get(vertex)!) {
      if (c === place.c) continue;
      const isNear = (point: Point) => way + distanceOf(vertex, point) + distanceOf(point, place) <= limit;
      if (crossingsOf(c, place.c).some(isNear)) return true;
    }
  return false;
}

const distanceOf = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);

/**
 * Returns the gap from an end to a place. Returns the same object as before if it hasn't changed, so that
 * caches by gap stay valid.
 */
function gapBetween(end: PlanarVertex, to: Point, before?: PlanarSegment): PlanarSegment {
  if (before && before.c[6] === to.x && before.c[7] === to.y) return before;
  return {
    c: [end.x, end.y, end.x, end.y, to.x, to.y, to.x, to.y],
    owner: null,
    length: distanceOf(end, to),
  };
}

/** Finds the outlines near an end that don't touch it. */
class NearOutlines {
  private readonly pieces: readonly SettledPiece[];
  private readonly size: number;
  private grid: BoxGrid | null = null;

  constructor(pieces: readonly SettledPiece[], size: number) {
    this.pieces = pieces;
    this.size = size;
  }

  around(end: PlanarVertex): NearPlace[] {
    const { pieces, size } = this;
    if (!pieces.length) return [];
    this.grid ??= new BoxGrid(pieces.map(({ c }) => controlRect(c)));
    const { x, y } = end;
    const found: NearPlace[] = [];
    const near = this.grid.near({ x, y, w: 0, h: 0 }, size);
    for (let i = 0; i < near.length; i++) {
      const { a, b, c } = pieces[near[i]];
      if (a === end || b === end || !mayReach(c, x, y, size)) continue;
      const place = nearestOnSegment(c, x, y);
      if (place.d > PLANAR_EPS && place.d <= size)
        found.push({ a, b, c, x: place.x, y: place.y, distance: place.d });
    }
    return found;
  }
}
