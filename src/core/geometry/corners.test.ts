/*
 * Tests how far live corners reach along their edges, which anchors and handles replace them, and
 * what stays untouched. The expected numbers rest on right angles, where a cut starts as far from
 * the corner as its radius, because tan(45°) is 1. Random polygons then check that rounding stays
 * within the old bounds.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import { applyLiveCorners, cornerGeometry, liveCornerRadii, roundAnchorCorners } from './corners';
import { makeAnchor, signedArea, subpathBounds } from './curves';
import { ellipseAnchors, KAPPA, roundedRectAnchors } from './shapes';
import type { Anchor, CornerRecord, CornerType } from './types';

const square = (corner?: CornerRecord): Anchor[] =>
  roundedRectAnchors(0, 0, 10, 10).map(a => (corner ? { ...a, corner } : a));
const openPath = [makeAnchor(0, 0), makeAnchor(10, 0), makeAnchor(10, 10)];

it('rounds a square like a rounded rectangle, by at most half its edges', () => {
  // A radius of 3 fits the edges of 10, while 100 is cut down to half an edge, 5.
  for (const radius of [3, 100]) {
    const wanted = roundedRectAnchors(0, 0, 10, 10, radius);
    const results = [
      roundAnchorCorners(square(), true, radius),
      applyLiveCorners(square({ r: radius }), true),
      applyLiveCorners(square({ r: radius, rounding: 'relative' }), true),
    ];
    for (const result of results) {
      expect(result).toHaveLength(8);
      expect(subpathBounds(result, true)).toEqual({
        x: expect.closeTo(0, 6),
        y: expect.closeTo(0, 6),
        w: expect.closeTo(10, 6),
        h: expect.closeTo(10, 6),
      });
      // The bounds can't tell arcs from straight cuts. With radius 3, arcs leave an area of about
      // 92.3, straight cuts only 82.
      expect(signedArea(result)).toBeCloseTo(signedArea(wanted), 1);
      expect(result[0].y).toBeCloseTo(Math.min(radius, 5), 6);
    }
  }
});

it('leaves alone what has no corners between straight edges', () => {
  const circle = ellipseAnchors(0, 0, 10, 10);
  const unchanged = square();
  // The anchors are copied before it turns out that none has a corner, so only the contents are
  // equal. The early returns below give back the same array.
  expect(roundAnchorCorners(circle, true, 3)).toEqual(circle);
  expect(roundAnchorCorners(unchanged, true, 0)).toBe(unchanged);
  expect(applyLiveCorners(unchanged, true)).toBe(unchanged);
  expect(roundAnchorCorners(openPath, false, 2)).toHaveLength(4);
  const line = openPath.slice(0, 2);
  expect(roundAnchorCorners(line, true, 2)).toBe(line);
});

it('knows where there is a corner and how far it may reach', () => {
  const straight = [makeAnchor(0, 0), makeAnchor(5, 0), makeAnchor(10, 0)];
  expect(cornerGeometry(straight, false, 1)).toBeNull();
  expect(cornerGeometry(openPath, false, 0)).toBeNull();
  expect(cornerGeometry(openPath, false, 1)).toMatchObject({
    x: 10,
    y: 0,
    back: { x: -1, y: 0 },
    ahead: { x: 0, y: 1 },
    theta: Math.PI / 2,
  });
  const radii = (corner: CornerRecord) => liveCornerRadii(square(corner), true)[0];
  expect(radii({ r: 4 })).toMatchObject({ d: expect.closeTo(4), limited: false });
  expect(radii({ r: 4, rounding: 'relative' })).toMatchObject({ d: 4, limited: false });
  expect(radii({ r: 9 })).toMatchObject({ d: 5, limited: true });
  expect(radii({ r: 0 })).toEqual({ d: 0, limited: false, geom: null });
});

it('cuts each type of corner its own way and keeps the ends of an open path', () => {
  const cut = (type: CornerType) => {
    const [start, ...rest] = applyLiveCorners(
      openPath.map(a => ({ ...a, corner: { r: 2, type } })),
      false,
    );
    expect(rest).toHaveLength(3);
    expect([start.x, start.y, rest[2].x, rest[2].y]).toEqual([0, 0, 10, 10]);
    expect([start, ...rest].some(a => a.corner)).toBe(false);
    return [rest[0].ox, rest[0].oy, rest[1].ix, rest[1].iy];
  };
  const near = (values: number[]) => values.map(value => expect.closeTo(value, 3));
  // The cut runs from (8, 0) to (10, 2). Round handles point towards the corner at (10, 0),
  // inverted ones into the angle between the edges.
  expect(cut('round')).toEqual(near([8 + 2 * KAPPA, 0, 10, 2 - 2 * KAPPA]));
  expect(cut('inverted')).toEqual(near([8, 2 * KAPPA, 10 - 2 * KAPPA, 2]));
  expect(cut('chamfer')).toEqual(near([8, 0, 10, 2]));
});

it('rounding never makes a path larger', () => {
  const coordinate = fc.integer({ min: -50, max: 50 });
  // Inverted corners are left out because their arc bulges away from the corner and can leave the
  // bounds. With two edges of 10 at 160°, it reaches 5 along the bisector, but the edges end at
  // 1.7. Radii of zero or less keep a corner sharp.
  const corner = fc.record({ r: coordinate, type: fc.constantFrom<CornerType>('round', 'chamfer') });
  const polygons = fc.array(fc.tuple(coordinate, coordinate, corner), { minLength: 3, maxLength: 7 });
  fc.assert(
    fc.property(polygons, fc.boolean(), (points, closed) => {
      const path = points.map(([x, y, c]) => ({ ...makeAnchor(x, y), corner: c }));
      const before = subpathBounds(path, closed)!;
      const after = subpathBounds(applyLiveCorners(path, closed), closed)!;
      expect(after.x).toBeGreaterThan(before.x - 1e-6);
      expect(after.y).toBeGreaterThan(before.y - 1e-6);
      expect(after.x + after.w).toBeLessThan(before.x + before.w + 1e-6);
      expect(after.y + after.h).toBeLessThan(before.y + before.h + 1e-6);
    }),
  );
});
