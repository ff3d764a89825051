/*
 * Checks the subdivision of the plane by building small maps whose face areas can be worked out by
 * hand, then asking the lookups about them. Helpers turn shapes into anchors and anchors into
 * owned segments, which go through `buildPlanarMap`; most checks compare sorted, rounded areas or
 * the numbers of edges, faces and gaps. Later tests cover closing gaps, reusing the steps of a
 * previous map, sample points and the gap sizes of a group. The geometry engine has to be loaded
 * before the first map is built.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { loadEngineFromDisk } from '../../../../test/fixtures/geometry-engine';
import { seededRandom } from '../../../base/random';
import {
  insertAnchorAt,
  makeAnchor,
  segmentAt,
  segmentCount,
  splitCubic,
  transformAnchors,
} from '../../../core/geometry/curves';
import { rotateMatrix } from '../../../core/geometry/matrix';
import { ellipseAnchors } from '../../../core/geometry/shapes';
import type { Anchor, Segment } from '../../../core/geometry/types';
import { edgeAt, edgeSamplePoints, faceAt, faceSamplePoints, faceSubpaths } from './planar-lookup';
import { buildPlanarMap } from './planar-map';
import type { PlanarMap, PlanarSegment } from './planar-types';
import { regionGapSize } from './region-gaps';

beforeAll(loadEngineFromDisk);

const corners = (...points: [number, number][]) => points.map(([x, y]) => makeAnchor(x, y));
const rect = (x: number, y: number, w: number, h = w) =>
  corners([x, y], [x + w, y], [x + w, y + h], [x, y + h]);

/**
 * Gives every segment the same owner. A closed path also gets the segment from its last anchor
 * back to the first, so four corners give four segments.
 */
function path(anchors: Anchor[], owner: string, closed = true): PlanarSegment[] {
  return Array.from({ length: segmentCount(anchors, closed) }, (_, i) => {
    return { c: segmentAt(anchors, i), owner };
  });
}

/** The first segment of a closed path, cut in two at an odd place and closed by a line. */
function quarterOf(anchors: Anchor[]): Anchor[] {
  const [first, middle, last] = insertAnchorAt(anchors.slice(0, 2), false, 0, 0.3);
  // Pulling the incoming handle of the first anchor and the outgoing one of the last onto their
  // anchors makes the closing segment straight. Only the two curved parts still coincide with the
  // circle.
  return [{ ...first, ix: first.x, iy: first.y }, middle, { ...last, ox: last.x, oy: last.y }];
}

const oval = ellipseAnchors(0, 0, 200, 100);
/**
 * Sorting makes the result independent of the order in which faces are traced, and rounding
 * absorbs the small error of curves that approximate circles.
 */
const areas = ({ faces }: PlanarMap) => faces.map(({ area }) => Math.round(area)).sort((a, b) => a - b);

describe('faces', () => {
  test('of shapes that cross, touch, coincide and lie inside each other', () => {
    // Each case lists its areas in ascending order. Two squares of 100 that share 5 × 5 leave 25,
    // 75 and 75. The quarter of a circle with radius 10 cuts off 78.5 - 50, about 29, and leaves
    // 286 of 314.
    const cases: [string, PlanarSegment[], number[]][] = [
      ['overlapping squares', [...path(rect(0, 0, 10), 'a'), ...path(rect(5, 5, 10), 'b')], [25, 75, 75]],
      ['squares side by side', [...path(rect(0, 0, 10), 'a'), ...path(rect(10, 0, 10), 'b')], [100, 100]],
      ['a square in a square', [...path(rect(0, 0, 10), 'a'), ...path(rect(2, 2, 4), 'b')], [16, 84]],
      ['a figure of eight', path(corners([0, 0], [10, 10], [10, 0], [0, 10]), 'a'), [25, 25]],
      [
        'the same circle twice',
        [...path(ellipseAnchors(0, 0, 20, 20), 'a'), ...path(ellipseAnchors(0, 0, 20, 20), 'b')],
        [314],
      ],
      ['lines that enclose nothing', path(corners([0, 0], [10, 0], [10, 10]), 'a', false), []],
      [
        'a line that crosses close to the end of another',
        [...path(rect(0, 0, 100), 'a'), ...path(corners([1, -5], [1, 105]), 'b', false)],
        [100, 9900],
      ],
      [
        'circles that touch, one inside the other',
        [...path(ellipseAnchors(0, 0, 20, 20), 'a'), ...path(ellipseAnchors(5, 0, 10, 10), 'b')],
        [79, 236],
      ],
      [
        'an ellipse and its copy turned by a tenth of a degree',
        [...path(oval, 'a'), ...path(transformAnchors(oval, rotateMatrix(0.1, 100, 50)), 'b')],
        [7, 7, 7, 7, 15699],
      ],
      [
        'a circle and a piece of it',
        [...path(ellipseAnchors(0, 0, 20, 20), 'a'), ...path(quarterOf(ellipseAnchors(0, 0, 20, 20)), 'b')],
        [29, 286],
      ],
    ];
    for (const [name, segments, expected] of cases) {
      // The name is part of the compared value, so that a failure shows which case it belongs to.
      expect([name, areas(buildPlanarMap(segments))]).toEqual([name, expected]);
    }
  });

  test('an open line divides a square; what sticks out borders no face', () => {
    const map = buildPlanarMap([
      ...path(rect(0, 0, 10), 'a'),
      ...path(corners([-5, 5], [15, 5]), 'b', false),
    ]);
    expect(areas(map)).toEqual([50, 50]);
    // An edge has one half-edge per side, 2k and 2k + 1. If both have -1, no face lies on either
    // side. Here these are the pieces from x = -5 to 0 and from 10 to 15.
    const outside = map.edges.filter(
      ({ id }) => map.faceOfHalf[2 * id] < 0 && map.faceOfHalf[2 * id + 1] < 0,
    );
    expect(outside.map(({ owner }) => owner)).toEqual(['b', 'b']);
  });

  test('a line that runs on within a face is no part of its border', () => {
    const square = path(rect(0, 0, 30), 'a');
    const branch = path(corners([0, 5], [10, 5]), 'b', false);
    // The line `d` ties the inner square to the top side of the outer one, so the hole isn't
    // separate from the outer boundary until such connecting edges are left out.
    const held = [...path(rect(10, 10, 10), 'c'), ...path(corners([15, 0], [15, 10]), 'd', false)];
    const map = buildPlanarMap([
      ...square,
      ...branch,
      ...path(corners([2, 25], [9, 25]), 'e', false),
      ...held,
    ]);
    const face = faceAt(map, 5, 15)!;
    expect(areas(map)).toEqual([100, 800]);
    // The outer square has its 4 corners and the vertices where `b` and `d` start. The hole has 4
    // corners and the one where `d` ends.
    expect(faceSubpaths(face).map(({ anchors }) => anchors.length)).toEqual([6, 5]);
    // The lines `b`, `d` and `e` have the face on both sides, which adds two half-edges for each
    // of them to the 6 + 5 of the border.
    expect(map.faceOfHalf.filter(id => id === face.id)).toHaveLength(6 + 5 + 2 * 3);
  });

  test('a curve that loops over itself, anywhere along it', () => {
    const loop: Segment = [0, 0, 30, 30, -20, 30, 10, 0];
    // Splitting at 2 extends the curve beyond its end, so the loop sits at other parameters than
    // in the symmetric original.
    const longer = splitCubic(loop, 2)[0];
    for (const c of [loop, longer]) {
      const map = buildPlanarMap([{ c, owner: 'a' }]);
      expect(map.faces).toHaveLength(1);
      // The crossing cuts the curve into the way in, the loop and the way out.
      expect(map.edges).toHaveLength(3);
    }
  });

  test('between lines that met in one point until a file rounded their ends', () => {
    // The height of an equilateral triangle with sides of 10. Its area is 5 * height, about 43.3.
    const height = Math.sqrt(75);
    const line = (...ends: number[]): PlanarSegment => {
      const [x0, y0, x1, y1] = ends.map(value => Math.round(value * 1e4) / 1e4);
      return { c: [x0, y0, x0, y0, x1, y1, x1, y1], owner: `${ends}` };
    };
    const tiling = Array.from({ length: 13 }, (_, i) => {
      const [x, y] = [10 * i + 0.3, height * i + 0.7];
      return [
        line(0, y, 120, y),
        line(x, 0.7, x + 60, height * 12 + 0.7),
        line(x, 0.7, x - 60, height * 12 + 0.7),
      ];
    });
    const { faces } = buildPlanarMap(tiling.flat());
    const triangles = faces.filter(({ area }) => Math.abs(area - 5 * height) < 0.1);
    // Without this minimum, the next check would also pass if no triangles were found.
    expect(triangles.length).toBeGreaterThan(100);
    // A triangle has exactly three edges only if the lines at each corner share one vertex.
    // Separate crossings there would add tiny edges.
    expect(triangles.filter(({ cycles }) => cycles[0].length !== 3)).toEqual([]);
  });

  test('a shared edge knows all its sources and takes the stroke of the last', () => {
    const map = buildPlanarMap([...path(rect(0, 0, 10), 'a'), ...path(rect(0, 0, 10), 'b')]);
    expect(map.edges).toHaveLength(4);
    expect(map.edges.every(({ owner, owners }) => owner === 'b' && owners.join() === 'a,b')).toBe(true);
  });

  test('next to nothing is left out, next to each other is together', () => {
    // Width and height add up to 0.004, which is below half of `PLANAR_EPS`, so the segment is
    // filtered out before ends are settled.
    const speck: PlanarSegment = { c: [3, 3, 3, 3, 3.002, 3.002, 3.002, 3.002], owner: 'a' };
    const broken: PlanarSegment = { c: [0, 0, 0, 0, Number.NaN, 0, 9, 9], owner: 'a' };
    expect(buildPlanarMap([speck, broken]).edges).toEqual([]);
    // The last point is 0.008 from the first, less than `PLANAR_EPS`, so both become one vertex
    // and the square closes without a gap.
    const nearly = corners([0, 0], [10, 0], [10, 10], [0, 10], [0, 0.008]);
    expect(areas(buildPlanarMap(path(nearly, 'a', false)))).toEqual([100]);
  });
});

describe('gaps', () => {
  // A square whose top side is open from x = 4 to x = 6, which leaves two loose ends 2 apart.
  const open = path(corners([4, 0], [0, 0], [0, 10], [10, 10], [10, 0], [6, 0]), 'a', false);

  test('two loose ends are joined once, if they are near enough', () => {
    const map = buildPlanarMap(open, { gap: 3 });
    expect([areas(map), map.gaps.map(({ length }) => length)]).toEqual([[100], [2]]);
    expect(areas(buildPlanarMap(open, { gap: 1.9 }))).toEqual([]);
    expect(areas(buildPlanarMap(open))).toEqual([]);
  });

  test('an end that stops short of an outline is joined to it', () => {
    const branch = path(corners([0, 5], [8, 5]), 'b', false);
    const map = buildPlanarMap([...path(rect(0, 0, 10), 'a'), ...branch], { gap: 3 });
    expect([areas(map), map.gaps[0].length]).toEqual([[50, 50], 2]);
    // The point lies on the closed gap, but edges without an owner are skipped, and the nearest
    // drawn edges are 1 away.
    expect(edgeAt(map, 9, 5, 0.5)).toBeNull();
  });

  test('an end that has run on a little beyond an outline needs none back to it', () => {
    const ray = path(corners([-9, 3], [1, 5], [2, 5.5]), 'b', false);
    const around = [...path(ellipseAnchors(20, 0, 20, 20), 'a'), ...ray];
    expect(buildPlanarMap(around, { gap: 6 }).gaps).toEqual([]);
    const inner = path(corners([4, -9], [4, 9]), 'c', false);
    expect(buildPlanarMap([...around, ...inner], { gap: 3 }).gaps.map(({ length }) => length)).toEqual([2]);
  });

  test('many anchors of a line drawn by hand are no gaps', () => {
    const side = (x: number, y: number, dx: number, dy: number) =>
      Array.from({ length: 20 }, (_, i) => [x + i * dx, y + i * dy + (i % 2) / 5] as [number, number]);
    // Neighboring anchors are about 1 apart, well within the gap of 3, yet only the ends at (1,
    // 1.2) and (2, 0) may be joined.
    const drawn = [...side(2, 0, 1, 0), ...side(22, 0, 0, 1), ...side(22, 20, -1, 0), ...side(1, 20, 0, -1)];
    const map = buildPlanarMap(path(corners(...drawn), 'a', false), { gap: 3 });
    expect([map.gaps.length, map.faces.length]).toEqual([1, 1]);
  });
});

test('the points by which a ring is found lie in it, not in its hole', () => {
  const map = buildPlanarMap([...path(rect(0, 0, 90), 'a'), ...path(rect(30, 30, 30), 'b')]);
  const ring = faceAt(map, 5, 5)!;
  // On the line through the hole, the middle sample would fall on its border at x = 30. It is held
  // back to 27, 0.9 of the span from 0 to 30, so a shift by 0.5 still finds the ring.
  expect(faceSamplePoints(ring).every(([x, y]) => faceAt(map, x + 0.5, y) === ring)).toBe(true);
});

test('a map that goes on from the one before is the same as one from scratch', () => {
  const random = seededRandom(3);
  const place = () => Math.round(random() * 80) / 2;
  // On a coarse grid many ends meet, and lines pass ends.
  const line = (i: number): PlanarSegment => ({
    c: [place(), place(), place(), place(), place(), place(), place(), place()],
    owner: `${i}`,
  });
  const segments = Array.from({ length: 24 }, (_, i) => line(i));
  // Compares what has to agree however a map was built, leaving out ids and the order of faces.
  const shape = (map: PlanarMap) => [map.edges.length, map.gaps.map(({ length }) => length), areas(map)];
  let before: PlanarMap | undefined;
  for (let step = 0; step < 16; step++) {
    const i = Math.floor(random() * segments.length);
    // Every fourth step, starting with the first, the segment becomes a near copy of its neighbor
    // with only the starting x changed. `with` returns a new array, which matters because settled
    // curves are looked up by the identity of `c`.
    segments[i] = step % 4 ? line(i) : { ...segments[i], c: segments[(i + 1) % 24].c.with(0, 7) as Segment };
    // Each map builds on the previous one, so a mistake in reused steps can carry through the
    // remaining rounds.
    before = buildPlanarMap(segments, { gap: 3, before });
    expect(shape(before)).toEqual(shape(buildPlanarMap(segments, { gap: 3 })));
  }
});

test('places find their faces and edges, and faces their places', () => {
  const map = buildPlanarMap([...path(rect(0, 0, 10), 'a'), ...path(rect(2, 2, 4), 'b')]);
  const [inner, around] = [faceAt(map, 4, 4), faceAt(map, 1, 1)];
  expect([inner?.area, around?.area, faceAt(map, 11, 1)]).toEqual([16, 84, null]);
  expect(edgeAt(map, 2.2, 4, 0.3)?.owner).toBe('b');
  expect(edgeSamplePoints(map.edges[0])).toHaveLength(3);
  const samples = faceSamplePoints(around!);
  // The center of the widest span, plus 3 points on each of 5 lines. None is lost to rounding in a
  // face this wide.
  expect(samples).toHaveLength(16);
  expect(samples.every(([x, y]) => faceAt(map, x, y) === around)).toBe(true);
  const subpaths = faceSubpaths(around!);
  expect(subpaths.map(({ anchors, closed }) => [anchors.length, closed])).toEqual([
    [4, true],
    [4, true],
  ]);
});

test('gap sizes', () => {
  const size = (gaps: object) => regionGapSize({ kind: 'paintRegions', gaps });
  // Missing options take the defaults, so an empty object means small, and an unknown name falls
  // back to small as well.
  expect([size({ on: false }), size({}), size({ size: 'medium' }), size({ size: 'huge' })]).toEqual([
    0, 3, 6, 3,
  ]);
  expect([size({ size: 'custom', custom: 5 }), size({ size: 'custom', custom: -1 })]).toEqual([5, 0]);
});
