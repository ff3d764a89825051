/*
 * Checks the geometry of strokes from the path up to the finished outline. Helpers build anchors,
 * a constant offset and a fill test, so that most cases run a path through buildSpine and
 * strokeOutline and then ask which points are covered or how many points remain. Random paths are
 * compared with the plain distance to the path, and hand-made ones pin down corners, loops and
 * holes. The last group covers strokes whose width follows a profile, and the splitting of a
 * length into dashes.
 */
import { describe, expect, it } from 'vitest';
import { seededRandom } from '../../base/random';
import { makeAnchor, subpathsBounds } from '../../core/geometry/curves';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Anchor, Subpath } from '../../core/geometry/types';
import { arcLengthSpine, buildSpine, clipSpineRange, nearestOnSpine } from './spine';
import type { StrokeAttributes } from './stroke-attributes';
import { type OutlinePolygon, type StrokeOutlineOptions, strokeOutline } from './stroke-outline';
import { dashRanges, variableWidthOutline } from './variable-width';
import { WIDTH_PROFILE_PRESETS } from './width-profile';

const line = (...points: [number, number][]) => points.map(([x, y]) => makeAnchor(x, y));
/**
 * Ignores the side and the distance, so both edges stay at the same distance from the path along
 * its whole length.
 */
const evenly =
  (half: number): StrokeOutlineOptions['offset'] =>
  (_side, _s, nx, ny) => ({ x: nx * half, y: ny * half });

/**
 * Follows the nonzero rule, which strokeOutline expects of its fill: counts the edges that cross a
 * ray from the point to the right, with opposite signs for upward and downward ones.
 */
function isFilled(polygons: readonly OutlinePolygon[], x: number, y: number): boolean {
  let winding = 0;
  for (const { pts } of polygons)
    pts.forEach((b, i) => {
      // Index -1 gives the last point for the first one, which closes the polygon.
      const a = pts.at(i - 1)!;
      // Skips edges with both ends on the same side of the ray. Because an end at exactly y counts
      // as one side only, a shared vertex is not counted twice, and horizontal edges never reach
      // the division below.
      if (a.y <= y === b.y <= y) return;
      if (a.x + ((y - a.y) / (b.y - a.y)) * (b.x - a.x) > x) winding += b.y > a.y ? 1 : -1;
    });
  return winding !== 0;
}

describe('the path of a stroke', () => {
  it('is followed beyond its ends, round a closed path, and out of a corner', () => {
    // The path is 20 long, so 22 lies 2 beyond its end at (10, 10). At the corner, the direction
    // after it is expected.
    const open = arcLengthSpine(buildSpine(line([0, 0], [10, 0], [10, 10]), false));
    expect([open.at(-2), open.at(10), open.at(22)]).toMatchObject([
      { x: -2, y: 0 },
      { x: 10, y: 0, tx: 0, ty: 1 },
      { x: 10, y: 12 },
    ]);
    const square = buildSpine(roundedRectAnchors(0, 0, 25, 25), true);
    expect([square.length, square.corners.length]).toEqual([100, 4]);
    // Position -1 wraps round to 99, which is 1 before the start on the left side.
    expect(arcLengthSpine(square).at(-1)).toMatchObject({ x: 0, y: expect.closeTo(1) });
    // The range passes the start at 100, which is also a corner. The result is therefore two
    // parts, and the second continues counting beyond the length.
    expect(clipSpineRange(square, 90, 110).map(run => [run[0].s, run.at(-1)!.s])).toEqual([
      [90, 100],
      [100, 110],
    ]);
    // The closest point is (25, 10) on the right side: 25 along the top plus 10 down.
    expect(nearestOnSpine(square, 30, 10)).toMatchObject({ s: 35, d: 5 });
  });
});

describe('the edge of a stroke', () => {
  /**
   * Random paths with tight bends, cusps, corners and crossings. Many strokes are wider than the bends allow.
   */
  function wildPath(seed: number): { anchors: Anchor[]; closed: boolean; half: number } {
    // The seed makes each path repeatable, so a failing one can be built again. The order of the
    // random calls matters too: another call in between changes all paths that follow.
    const random = seededRandom(seed);
    const count = 2 + Math.floor(random() * 6);
    const straight = random() < 0.3;
    const anchors = Array.from({ length: count }, () => {
      const [x, y, out] = [random() * 100, random() * 100, random() * 7];
      // Half of the anchors get opposite handles and are smooth, the others usually form a corner.
      const into = random() < 0.5 ? out + Math.PI : random() * 7;
      const [near, far] = [random() * 40, random() * 40];
      if (straight) return makeAnchor(x, y);
      const handle = (angle: number, length: number) =>
        [x + Math.cos(angle) * length, y + Math.sin(angle) * length] as const;
      return makeAnchor(x, y, ...handle(out, near), ...handle(into, far));
    });
    // Squaring favors thin strokes, between 0.5 and 20.5 for half the width.
    return { anchors, closed: random() < 0.3 && count > 2, half: 0.5 + random() ** 2 * 20 };
  }

  it('holds all that is near the path, and nothing else', () => {
    let [wrong, all] = [0, 0];
    for (let seed = 1; seed <= 150; seed++) {
      const { anchors, closed, half } = wildPath(seed);
      const spine = buildSpine(anchors, closed);
      const stroke = strokeOutline(spine, { offset: evenly(half), cap: 'round', maxWidth: 2 * half });
      const random = seededRandom(seed);
      for (let i = 0; i < 200; i++) {
        const [x, y] = [random() * 140 - 20, random() * 140 - 20];
        // With round ends, a point should be filled exactly if it is closer to the path than half
        // the width. This needs no knowledge of how the outline is made.
        const away = nearestOnSpine(spine, x, y)!.d;
        // Leaves out points close to the edge, where the polygon only approximates the curve. For
        // a half width of 10, this band reaches 0.2 to both sides.
        if (Math.abs(away - half) < 0.1 + half / 100) continue;
        all++;
        if (isFilled(stroke, x, y) !== away < half) wrong++;
      }
    }
    // At most 30,000 points are counted, so fewer than 9 may be wrong.
    expect(wrong / all).toBeLessThan(0.0003);
  });

  // The two flat ends have 4 corners. The mitred bend adds one inside and one outside, which makes
  // 6. A right angle needs a miter ratio of about 1.41, so a limit of 1 cuts the tip off and
  // leaves 2 points outside.
  it.each([
    ['a corner that is mitred', line([0, 0], [50, 0], [50, 50]), { join: 'miter' as const }, 6],
    ['one beyond the limit', line([0, 0], [50, 0], [50, 50]), { join: 'miter' as const, miterLimit: 1 }, 7],
    ['square ends', line([0, 0], [50, 0]), { cap: 'square' as const }, 4],
  ])('has no more points than it needs: %s', (_, anchors, options, count) => {
    const [{ pts }] = strokeOutline(buildSpine(anchors, false), {
      offset: evenly(5),
      maxWidth: 10,
      ...options,
    });
    // Both counts are the same, so every remaining point has to be a corner.
    expect(pts.filter(({ corner }) => corner)).toHaveLength(count);
    expect(pts).toHaveLength(count);
  });

  it('keeps the loops of the path, and leaves a hole only where there is room for one', () => {
    const loop = [
      makeAnchor(0, 20, 0, 20, 30, 20),
      makeAnchor(15, 5, 25, 5, 5, 5),
      makeAnchor(30, 20, 0, 20),
    ];
    const stroke = strokeOutline(buildSpine(loop, false), { offset: evenly(1), maxWidth: 2 });
    // The path crosses itself below the loop. (15, 12) lies inside the loop, farther from the path
    // than the half width of 1, while (15, 5) is on the path itself.
    expect([isFilled(stroke, 15, 12), isFilled(stroke, 15, 5)]).toEqual([false, true]);
    const ring = (half: number) =>
      strokeOutline(buildSpine(ellipseAnchors(0, 0, 20, 20), true), {
        offset: evenly(half),
        maxWidth: 2 * half,
      });
    // The ring has a radius of 10. Half a width of 2 leaves a hole with an edge of its own, but 15
    // reaches past the center, so only the outer edge remains.
    expect([ring(2).length, ring(15).length]).toEqual([2, 1]);
    // Two equal points give a spine without length, which has no outline.
    expect(strokeOutline(buildSpine(line([3, 3], [3, 3]), false), { offset: evenly(1) })).toEqual([]);
  });
});

describe('a stroke of varying width', () => {
  const style: StrokeAttributes = { stroke: { type: 'solid', color: '#000000' }, strokeWidth: 10 };
  const widthProfile = WIDTH_PROFILE_PRESETS.find(({ id }) => id === 'lens')!.points!;
  // Gives undefined if there is no outline at all, as for a width of 0.
  const outline = (path: Subpath, extra: StrokeAttributes, dash?: number[]) =>
    variableWidthOutline([path], { ...style, ...extra }, { dash })[0]?.subpaths;

  it('is one closed curve with few anchors, as wide as the profile says', () => {
    const path = { anchors: line([0, 0], [100, 0]), closed: false };
    const [shape] = outline(path, { widthProfile });
    expect(shape.anchors.length).toBeLessThan(12);
    const { y, h } = subpathsBounds([shape])!;
    // The width of 10 is reached at the widest place, 5 to each side of the path.
    expect([y, h].map(value => Math.round(value * 100) / 100)).toEqual([-5, 10]);
    expect(outline(path, {})[0].anchors).toHaveLength(4);
    expect(outline(path, { strokeWidth: 0 })).toBeUndefined();
  });

  it('lies on one side of a closed path where it is aligned so', () => {
    const square = { anchors: roundedRectAnchors(0, 0, 50, 50), closed: true };
    // The sides are 5 and 2.5 wide, half of 10 times each factor. Aligned, all 7.5 lie on one
    // side: outside, the box grows from 50 to 65, and inside it stays as it is.
    const box = (strokeAlign: 'inside' | 'outside') =>
      subpathsBounds(outline(square, { strokeAlign, widthProfile: [{ t: 0, l: 1, r: 0.5 }] }))!;
    expect(box('inside')).toMatchObject({ x: expect.closeTo(0), w: expect.closeTo(50) });
    expect(box('outside')).toMatchObject({ x: expect.closeTo(-7.5), w: expect.closeTo(65) });
  });

  // The length is always 20. A single 4 serves as dash and gap alike. With an offset of 12, the
  // pattern of 10 starts 2 into its first dash, which leaves [0, 2]. A pattern of zeros gives one
  // unbroken range. Dashes of length zero vanish unless the last argument keeps them as tiny
  // ranges.
  it.each([
    [
      'an odd pattern',
      [4],
      0,
      false,
      [
        [0, 4],
        [8, 12],
        [16, 20],
      ],
    ],
    [
      'an offset',
      [4, 6],
      12,
      false,
      [
        [0, 2],
        [8, 12],
        [18, 20],
      ],
    ],
    ['nothing', [0, 0], 0, false, [[0, 20]]],
    ['dots without ends', [0, 10], 0, false, []],
    [
      'dots',
      [0, 10],
      5,
      true,
      [
        [5, 5 + 1e-8],
        [15, 15 + 1e-8],
      ],
    ],
  ])('is dashed: %s', (_, dash, offset, dots, ranges) => {
    expect(dashRanges(20, dash, offset, dots)).toEqual(ranges);
  });

  it('comes to an end however fine its dashes are', () => {
    expect(dashRanges(1e6, [0, 1e-9], 0, true).length).toBeLessThan(10_003);
    const ranges = dashRanges(1000, [0.01, 0.01]);
    // Dashes of 0.01 would make 50,000 ranges. The number is limited instead, and the last range
    // still reaches the end.
    expect([ranges.length, ranges.at(-1)![1]]).toEqual([10_002, 1000]);
  });
});
