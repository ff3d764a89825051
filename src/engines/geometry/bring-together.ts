import { isStraightSegment, nearestOnSegment, segmentAt, segmentBounds } from '../../core/geometry/curves';
import type { Anchor, Point, Rect } from '../../core/geometry/types';
import type { GeomShape } from './geometry-codec';
import { BoxGrid } from './planar-map/box-grid';

/** A side of a shape between two anchors. Both may still move. */
interface Side {
  shape: GeomShape;
  ends: [Anchor, Anchor];
  box: Rect;
}

/** Maximum rounds of moving anchors. Fewer are usually enough. */
const MOST_ROUNDS = 20;
const SETTLED = 1e-9;

/**
 * Closes small gaps and overlaps between shapes. Moves each anchor that is within `precision` of another
 * shape onto that shape's outline, or onto an anchor there if one is near.
 */
export function bringTogether(shapes: readonly GeomShape[], precision: number): GeomShape[] {
  const moved = shapes.map(shape => ({
    ...shape,
    subpaths: shape.subpaths.map(({ anchors, closed }) => ({
      closed,
      anchors: anchors.map(anchor => ({ ...anchor })),
    })),
  }));
  const sides = moved.flatMap(sidesOf);
  const grid = new BoxGrid(sides.map(side => side.box));
  const near: [Anchor, Side][] = [];
  // Starts at the top, so that lower shapes stay in place if possible.
  for (const shape of moved.toReversed())
    for (const { anchors } of shape.subpaths)
      for (const anchor of anchors) {
        const around = grid.near({ x: anchor.x, y: anchor.y, w: 0, h: 0 }, precision);
        for (let i = 0; i < around.length; i++) {
          const side = sides[around[i]];
          if (
            side.shape !== shape &&
            isAround(side.box, anchor, precision) &&
            placeOn(side, anchor, precision)
          )
            near.push([anchor, side]);
        }
      }
  const homes = new Map(near.map(([anchor]) => [anchor, { x: anchor.x, y: anchor.y }]));
  for (let round = 0; round < MOST_ROUNDS; round++) {
    let most = 0;
    for (const [anchor, side] of near) {
      // Only straight sides need further rounds. Two curves would keep pushing each other away.
      if (round && !isStraightSegment(segmentAt(side.ends, 0))) continue;
      const place = placeOn(side, anchor, precision);
      const home = homes.get(anchor)!;
      if (!place || Math.hypot(place.x - home.x, place.y - home.y) > precision) continue;
      most = Math.max(most, Math.hypot(place.x - anchor.x, place.y - anchor.y));
      moveTo(anchor, place);
    }
    if (most < SETTLED) break;
  }
  return moved;
}

function sidesOf(shape: GeomShape): Side[] {
  return shape.subpaths.flatMap(({ anchors }) =>
    // Includes the closing side of open paths, since fills have one.
    anchors.map(
      (anchor, i): Side => ({
        shape,
        ends: [anchor, anchors[i + 1] ?? anchors[0]],
        box: segmentBounds(segmentAt(anchors, i)),
      }),
    ),
  );
}

function isAround({ x, y, w, h }: Rect, point: Point, distance: number): boolean {
  return (
    point.x >= x - distance &&
    point.y >= y - distance &&
    point.x <= x + w + distance &&
    point.y <= y + h + distance
  );
}

/** Returns the position within `distance` on a side, preferably one of its ends, or null. */
function placeOn({ ends }: Side, { x, y }: Point, distance: number): Point | null {
  const end = ends.find(each => Math.hypot(each.x - x, each.y - y) <= distance);
  if (end) return end;
  const place = nearestOnSegment(segmentAt(ends, 0), x, y);
  return place.d <= distance ? place : null;
}

function moveTo(anchor: Anchor, { x, y }: Point): void {
  const [dx, dy] = [x - anchor.x, y - anchor.y];
  anchor.x = x;
  anchor.y = y;
  anchor.ix += dx;
  anchor.iy += dy;
  anchor.ox += dx;
  anchor.oy += dy;
}
