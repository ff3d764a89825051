/*
 * Checks the engine's operations on small shapes whose results can be worked out by hand. The
 * helpers at the top build closed shapes and cutting lines, and reduce results to rounded areas or
 * sorted corner lists, so that the start and direction of an outline don't matter. Each test
 * passes shapes through `runGeometrySync`, which needs the engine loaded beforehand. The groups
 * cover operations on all shapes together, those in which the last shape cuts, and strokes and
 * offsets; a last test covers input that is refused.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import {
  cubicDerivative,
  cubicPoint,
  flattenSubpath,
  makeAnchor,
  nearestOnSubpath,
  segmentAt,
  signedArea,
  transformAnchors,
} from '../../core/geometry/curves';
import { rotateMatrix, scaleMatrix, translateMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors, polygonAnchors } from '../../core/geometry/shapes';
import type { Anchor, Matrix, Subpath } from '../../core/geometry/types';
import { GeomOp, type GeomResult, type GeomShape } from './geometry-codec';
import { isInside } from './planar-map/inside';
import type { Pair } from './planar-map/planar-types';
import { runGeometrySync } from './run-geometry';

beforeAll(loadEngineFromDisk);

const polygon = (...points: [number, number][]): Anchor[] => points.map(([x, y]) => makeAnchor(x, y));
const rect = (x: number, y: number, w: number, h: number) =>
  polygon([x, y], [x + w, y], [x + w, y + h], [x, y + h]);
const shape = (...outlines: Anchor[][]): GeomShape => ({
  subpaths: outlines.map(anchors => ({ anchors, closed: true })),
  filled: true,
});
const line = (...points: [number, number][]): GeomShape => ({
  subpaths: [{ anchors: polygon(...points), closed: false }],
  string: true,
});
/**
 * Flattens curves finely first, since the signed area is taken from anchors joined by straight
 * lines.
 */
const polygonArea = ({ anchors, closed }: Subpath) =>
  signedArea(flattenSubpath(anchors, closed, 1e-4).map(({ x, y }) => makeAnchor(x, y)));
/**
 * Keeps the signs until all subpaths are added, so a hole that runs the other way is subtracted:
 * 100 - 16 leaves 84 for a ring.
 */
const areaOf = (subpaths: readonly Subpath[]) =>
  +Math.abs(subpaths.reduce((sum, subpath) => sum + polygonArea(subpath), 0)).toFixed(6);
const areas = (results: readonly GeomResult[]) => results.map(({ subpaths }) => Math.round(areaOf(subpaths)));
/**
 * Sorted as text, so '199,10' stands before '20,10' in the expected lists.
 */
const corners = ({ anchors }: Subpath) =>
  anchors.map(({ x, y }) => `${+x.toFixed(6)},${+y.toFixed(6)}`).sort();

/**
 * Centre 10,10 and radius 10, with anchors at 0,10 and 10,0 and 20,10 and 10,20.
 */
const circle = ellipseAnchors(0, 0, 20, 20);
const left = shape(rect(0, 0, 10, 10));
/**
 * Overlaps `left` from x = 6 to 10, an area of 4 * 10 = 40.
 */
const right = shape(rect(6, 0, 10, 10));

describe('operations on all shapes together', () => {
  test('one result with the right area and owner', () => {
    // Operation, area and owner. The areas follow from an overlap of 40: 100 + 100 - 40 = 160 for
    // the union, 160 - 40 = 120 without the overlap, and 100 - 40 = 60 for either shape less the
    // other.
    const cases: [number, number, number][] = [
      [GeomOp.UNITE, 160, 1],
      [GeomOp.INTERSECT, 40, 1],
      [GeomOp.EXCLUDE, 120, 1],
      [GeomOp.MINUS_FRONT, 60, 0],
      [GeomOp.MINUS_BACK, 60, 1],
    ];
    for (const [op, area, owner] of cases) {
      const results = runGeometrySync(op, [left, right]);
      // The operation is part of both sides, so that a failure tells which case it was.
      expect([op, areas(results), results[0].owner]).toEqual([op, [area], owner]);
    }
  });

  test('untouched anchors keep every digit, and cut curves stay curves', () => {
    const [united] = runGeometrySync(GeomOp.UNITE, [shape(circle), shape(rect(10, 5, 30, 10))]);
    const { anchors } = united.subpaths[0];
    expect(united.subpaths).toHaveLength(1);
    // Three anchors of the circle, two crossings and the two right corners of the rectangle. The
    // circle's anchor at 20,10 lies inside the rectangle, and the rectangle's left corners lie
    // inside the circle.
    expect(anchors).toHaveLength(7);
    const untouched = anchors.filter(anchor =>
      circle.some(original => original.x === anchor.x && original.y === anchor.y),
    );
    expect(untouched).toHaveLength(3);
    // Both segments at the leftmost anchor are uncut, so its handles must be equal too. The other
    // two remaining anchors each border a cut segment, whose handle gets shorter.
    expect(anchors).toContainEqual(circle.find(anchor => anchor.x === 0));
    const [alone] = runGeometrySync(GeomOp.UNITE, [shape(circle), shape(rect(50, 0, 5, 5))]);
    // Nothing touches the circle here, so even the order of its anchors has to stay.
    expect(alone.subpaths[0].anchors).toEqual(circle);
  });

  test('parts of one segment that meet again are one segment', () => {
    const sides = [shape(rect(0, 0, 10, 10)), shape(rect(10, 0, 10, 10))];
    const [united] = runGeometrySync(GeomOp.UNITE, sides);
    // The shared side at x = 10 is gone, and with it the anchors at 10,0 and 10,10, which would
    // only split straight lines.
    expect(corners(united.subpaths[0])).toEqual(['0,0', '0,10', '20,0', '20,10']);
    // The faces of a divided circle, sent back as shapes of their own, make the circle again.
    const faces = runGeometrySync(GeomOp.DIVIDE, [shape(circle), shape(rect(5, -5, 40, 18))]);
    // Takes the faces that shape 0 covers and gives them one key, which makes them a single group
    // for the next operation.
    const parts = faces
      .filter(({ cover }) => cover.includes(0))
      .map(({ subpaths }) => ({ subpaths, key: 3 }));
    const [whole] = runGeometrySync(GeomOp.UNITE_GROUPS, parts);
    // The cuts made by the rectangle must leave no anchors behind on the circle.
    expect(corners(whole.subpaths[0])).toEqual(corners({ anchors: circle, closed: true }));
  });

  test('coinciding outlines cancel out and holes stay holes', () => {
    expect(runGeometrySync(GeomOp.EXCLUDE, [shape(circle), shape(circle)])).toEqual([]);
    const [ring] = runGeometrySync(GeomOp.MINUS_FRONT, [shape(rect(0, 0, 10, 10)), shape(rect(2, 2, 4, 4))]);
    expect(ring.subpaths).toHaveLength(2);
    expect(areaOf(ring.subpaths)).toBeCloseTo(84);
  });

  test('a shape and its copy with other digits unite without doubled anchors', () => {
    // The anchors of the two versions are less than 0.002 apart. If both of a pair survived, the
    // distance check at the end, which asks for more than 0.01, would fail.
    const source = [
      makeAnchor(82.04293120652437, 0.0903512816876173, undefined, undefined, 53.08268109, -11.298511037),
      makeAnchor(54.47263051755726, 55.2916127955541, 78.65798147860914, 81.71097789425403),
      makeAnchor(90.87755486834794, 80.54032761137933),
    ];
    const copy = [
      makeAnchor(82.04333397500726, 0.09088298009225, 82.04346208226, 0.0904327858, 53.0826589, -11.2992706),
      makeAnchor(
        54.47208042364879,
        55.29106579764216,
        78.65793547447,
        81.7108939444,
        54.471728401,
        55.2914309,
      ),
      makeAnchor(
        90.87845276309551,
        80.53988185647115,
        90.87664097,
        80.5405882144,
        90.877903215,
        80.53957190609,
      ),
    ];
    const [united] = runGeometrySync(GeomOp.UNITE, [shape(source), shape(copy)]);
    const [alone] = runGeometrySync(GeomOp.UNITE, [shape(source)]);
    // With 0 digits, the areas may differ by less than 0.5.
    expect(areaOf(united.subpaths)).toBeCloseTo(areaOf(alone.subpaths), 0);
    for (const { anchors } of united.subpaths) {
      anchors.forEach(({ x, y }, i) => {
        const next = anchors[(i + 1) % anchors.length];
        expect(Math.hypot(next.x - x, next.y - y)).toBeGreaterThan(0.01);
      });
    }
  });

  test('near copies unite, and keep their place beside what is level with them', () => {
    const copy = (anchors: Anchor[], matrix: Matrix) => shape(transformAnchors(anchors, matrix));
    const round = ellipseAnchors(90, 90, 20, 20);
    // The circle is turned about its own centre, so both copies cover nearly the same disc. It
    // ends at x = 110, and the rectangle, whose top is level with it at y = 90, begins at 115.
    const level = [shape(round), copy(round, rotateMatrix(-0.01, 100, 100)), shape(rect(115, 90, 30, 30))];
    const [united] = runGeometrySync(GeomOp.UNITE, level);
    // The square's 30 * 30 plus one disc of radius 10, about 314. The near copy must not add to
    // it.
    expect(areas([united])).toEqual([900 + 314]);
    expect(runGeometrySync(GeomOp.INTERSECT, level)).toEqual([]);
    // Curves that cross at next to no angle, each two of them somewhere else.
    const bent = [
      makeAnchor(88, 100, 80, 102, 89, 83),
      makeAnchor(88, 82, 82, 57, 79, 113),
      makeAnchor(61, 75, 46, 85, 87, 66),
    ];
    // The largest copy is in the middle of the list, so the sizes don't follow the paint order.
    const scaled = [1, 1.0002, 1.0001].map(factor => copy(bent, scaleMatrix(factor, factor, 80, 80)));
    const alone = areas(runGeometrySync(GeomOp.UNITE, scaled.slice(0, 1)));
    expect(areas(runGeometrySync(GeomOp.UNITE, scaled))).toEqual(alone);
    // Corners beside each other by hardly more than what counts as one point.
    const octagon = polygonAnchors(50, 50, 35, 8);
    const beside = copy(octagon, translateMatrix(1.05e-7, 0));
    // A regular octagon of radius 35 has the area 2 * sqrt(2) * 35 ** 2, about 3464.8. The tiny
    // shift adds nothing that would show after rounding.
    expect(areas(runGeometrySync(GeomOp.UNITE, [shape(octagon), beside]))).toEqual([3465]);
  });

  test('hairs that stand out from a shape leave it whole', () => {
    // A 4 by 4 square with a spike almost 3000 long and 0.002 wide at its base. The spike's area
    // is about 3, and the limit of 15 lets it be lost, but not the square's 16.
    const hairy = polygon([0, 0], [4, 0], [4, 2], [3000, 2.001], [4, 2.002], [4, 4], [0, 4]);
    expect(
      areaOf(runGeometrySync(GeomOp.UNITE, [shape(hairy), shape(rect(1, 1, 1, 1))])[0].subpaths),
    ).toBeGreaterThan(15);
  });

  test('heaps of shapes unite like any others', () => {
    // The rectangles together reach from x = 0 to 199. The same circle is in each of the 100
    // shapes, and its lower half stands out below them, which leaves six corners.
    const heap = Array.from({ length: 100 }, (_, i) => shape(rect(i, 0, 100, 10), circle));
    const [united] = runGeometrySync(GeomOp.UNITE, heap);
    expect(united.subpaths.map(corners)).toEqual([['0,0', '0,10', '10,20', '199,0', '199,10', '20,10']]);
  });

  test('the fill rule decides about overlapping subpaths', () => {
    // The rectangles share 5 * 10 = 50. Together they cover 150, and the even-odd rule takes out
    // the shared part, which leaves 100.
    const twice = shape(rect(0, 0, 10, 10), rect(5, 0, 10, 10));
    expect(areas(runGeometrySync(GeomOp.UNITE, [twice]))).toEqual([150]);
    expect(areas(runGeometrySync(GeomOp.UNITE, [{ ...twice, evenodd: true }]))).toEqual([100]);
  });

  test('faces know every shape that covers them; lines only cut', () => {
    // The line halves the part that is just `left` into 30 and 30, and cuts a corner of 2 * 5 = 10
    // from the overlap of 40. It doesn't reach the remaining 60 of `right`. The line itself is in
    // no cover list.
    const results = runGeometrySync(GeomOp.DIVIDE, [left, right, line([-5, 5], [8, 5], [8, 20])]);
    const seen = results.map(({ owner, cover }) => `${owner}: ${cover}`);
    expect(seen.sort()).toEqual(['0: 0', '0: 0', '1: 0,1', '1: 0,1', '1: 1']);
    expect(areas(results).sort((a, b) => a - b)).toEqual([10, 30, 30, 30, 60]);
  });

  test('trim, merge and crop show what can be seen of each shape', () => {
    const red = { ...left, key: 0 };
    // Lies between the two red shapes and reaches from x = 4 to 8, so `alsoRed` hides its right
    // half from x = 6 on.
    const blue = { ...shape(rect(4, 2, 4, 4)), key: 1 };
    const alsoRed = { ...right, key: 0 };
    const seen = (op: number) =>
      runGeometrySync(op, [red, blue, alsoRed]).map(({ owner, subpaths }) => [
        owner,
        Math.round(areaOf(subpaths)),
      ]);
    // Of the lowest shape, 60 is left beside `alsoRed`, less the 8 that can be seen of the blue
    // one.
    expect(seen(GeomOp.TRIM)).toEqual([
      [0, 52],
      [1, 8],
      [2, 100],
    ]);
    // The red parts touch and have the same key, so 52 + 100 become one result, owned by the upper
    // shape.
    expect(seen(GeomOp.MERGE)).toEqual([
      [1, 8],
      [2, 152],
    ]);
    // The top shape is just the frame here. Inside it lie 40 of the lowest shape, of which blue
    // hides 8, and the blue 8 itself.
    expect(seen(GeomOp.CROP)).toEqual([
      [0, 32],
      [1, 8],
    ]);
  });

  test('outline gives the edges between meeting points as open lines', () => {
    const results = runGeometrySync(GeomOp.OUTLINE, [left, right]);
    expect(results.every(({ subpaths }) => subpaths.length === 1 && !subpaths[0].closed)).toBe(true);
    // Each shape has two edges of its own. The top and bottom pieces from x = 6 to 10 belong to
    // both outlines and go to the upper shape, which makes four for it.
    expect(results.map(({ owner }) => owner)).toEqual([0, 0, 1, 1, 1, 1]);
  });
});

describe('operations in which the last shape cuts', () => {
  const far = shape(rect(100, 100, 10, 10));
  // Covers y from 4 to 6 across the whole width of `left`.
  const bar = shape(rect(-5, 4, 40, 2));

  test('erasing', () => {
    const results = runGeometrySync(GeomOp.SUBTRACT_EACH, [
      left,
      far,
      shape(rect(1, 4.5, 1, 1)),
      line([3, 0], [3, 10]),
      bar,
    ]);
    // Shape 2 lies wholly under the bar and has no result, while the owners after it keep their
    // input index. `left` and the line are each split in two.
    expect(results.map(({ owner, unchanged }) => [owner, unchanged])).toEqual([
      [0, false],
      [0, false],
      [1, true],
      [3, false],
      [3, false],
    ]);
    expect(results[2].subpaths).toEqual(far.subpaths);
    expect(results[3].subpaths).toEqual([{ anchors: polygon([3, 0], [3, 4]), closed: false }]);
  });

  test('dividing and slicing', () => {
    expect(areas(runGeometrySync(GeomOp.DIVIDE_BELOW, [left, bar])).sort()).toEqual([20, 40, 40]);
    const inside = runGeometrySync(GeomOp.DIVIDE_BELOW, [left, shape(rect(-5, -5, 40, 40))]);
    // The cutter covers the shape without dividing it, so the shape is unchanged but lists the
    // cutter.
    expect(inside.map(({ unchanged, cover }) => [unchanged, cover])).toEqual([[true, [1]]]);
    const sliced = runGeometrySync(GeomOp.SLICE_EACH, [left, far, line([-5, 3], [20, 3])]);
    expect(sliced.map(({ owner, unchanged }) => [owner, unchanged])).toEqual([
      [0, false],
      [0, false],
      [1, true],
    ]);
    // The line ends inside the shape at 5,3. A cut that doesn't go through separates nothing.
    const halfway = runGeometrySync(GeomOp.SLICE_EACH, [left, line([-5, 3], [5, 3])]);
    expect(halfway).toEqual([{ owner: 0, unchanged: true, cover: [], subpaths: left.subpaths }]);
  });
});

describe('strokes and offsets', () => {
  const [MITER, ROUND, BEVEL] = [0, 1, 2];
  const path = (closed: boolean, anchors: Anchor[]): GeomShape => ({ subpaths: [{ anchors, closed }] });
  // The parameters are width, join, cap, miter limit, alignment and dash offset, followed by the
  // lengths of dashes and gaps.
  const outlined = (source: GeomShape, ...params: number[]) =>
    runGeometrySync(GeomOp.STROKE, [source], params)[0].subpaths;

  test('joins, caps and alignment', () => {
    const square = path(true, rect(0, 0, 10, 10));
    // A centred stroke of width 2 lies between squares of 12 and 8: 144 - 64 = 80. Bevels take
    // half a unit off each of the four corners, which gives 78.
    expect(areaOf(outlined(square, 2, MITER, 0, 10, 0, 0))).toBeCloseTo(80);
    expect(areaOf(outlined(square, 2, BEVEL, 0, 10, 0, 0))).toBeCloseTo(78);
    // A right angle needs a miter limit of at least sqrt(2), so with a limit of 1 the corners are
    // bevelled.
    expect(areaOf(outlined(square, 2, MITER, 0, 1, 0, 0))).toBeCloseTo(78);
    expect(areaOf(outlined(square, 2, ROUND, 0, 10, 0, 0))).toBeCloseTo(76 + Math.PI, 2);
    // Alignment 1 puts the whole width inside, 100 - 36 = 64, and alignment 2 puts it outside, 196
    // - 100 = 96.
    expect(areaOf(outlined(square, 2, MITER, 0, 10, 1, 0))).toBeCloseTo(64);
    expect(areaOf(outlined(square, 2, MITER, 0, 10, 2, 0))).toBeCloseTo(96);
    const segment = path(false, polygon([0, 0], [10, 0]));
    const withCap = (cap: number) => areaOf(outlined(segment, 2, 0, cap, 10, 0, 0));
    // Square caps add 1 * 2 at both ends. Round ones add two half discs of radius 1, together pi.
    expect([withCap(0), withCap(2)]).toEqual([20, 24]);
    expect(withCap(1)).toBeCloseTo(20 + Math.PI, 2);
  });

  test('a round outline keeps as many anchors as it had', () => {
    const ring = outlined(path(true, circle), 4, 0, 0, 10, 0, 0);
    expect(ring.map(({ anchors }) => anchors.length)).toEqual([4, 4]);
    const oval = outlined(path(true, ellipseAnchors(0, 0, 29, 21)), 3, 0, 0, 10, 0, 0);
    expect(oval.map(({ anchors }) => anchors.length)).toEqual([4, 4]);
    expect(areaOf(ring)).toBeCloseTo(Math.PI * (144 - 64), 0);
  });

  test('offsets of curves take few anchors, at their extremes, and lie within a tenth of a point', () => {
    const ellipse = ellipseAnchors(0, 0, 160, 60);
    const snake = [0, 1, 2, 3].map(i => {
      const y = i % 2 ? 30 : 0;
      return makeAnchor(i * 40, y, i * 40 - 15, y, i * 40 + 15, y);
    });
    // Beside its end the outline is almost level for a while, which is no reason for a second anchor.
    const hook = [makeAnchor(0, 30, 0, 60, 0, 0), makeAnchor(40, 0, 20, 0, 60, 0)];
    // The last number is the most anchors allowed in all outlines of the stroke together.
    const cases: [Anchor[], boolean, number, number][] = [
      [ellipse, true, 20, 16],
      [snake, false, 2, 10],
      [hook, false, 12, 7],
    ];
    for (const [anchors, closed, width, most] of cases) {
      // Round caps and joins keep the outline half the width away from the path even at its ends,
      // which the distance check relies on.
      const around = outlined(path(closed, anchors), width, ROUND, 1, 10, 0, 0);
      expect(around.flatMap(each => each.anchors).length).toBeLessThanOrEqual(most);
      for (const { x, y } of around.flatMap(each => flattenSubpath(each.anchors, true, 0.01)))
        expect(Math.abs(nearestOnSubpath(anchors, closed, x, y)!.d - width / 2)).toBeLessThan(0.1);
    }
  });

  test('the copy around something round has anchors where it reaches furthest', () => {
    const [copy] = runGeometrySync(GeomOp.OFFSET, [path(true, ellipseAnchors(0, 0, 80, 60))], [10, ROUND, 4]);
    const places = copy.subpaths[0].anchors.map(({ x, y }) => [Math.round(x), Math.round(y)].join());
    // The ellipse measures 80 by 60, so 10 more on each side puts the extremes at -10 and 90
    // across, and at -10 and 70 down.
    expect(places).toEqual(expect.arrayContaining(['-10,30', '40,-10', '90,30', '40,70']));
    expect(places).toHaveLength(8);
  });

  test('a pen wider than a bend covers all that it passes', () => {
    // Half an ellipse with radii of 15 and 20, less than the pen's reach of 30, so the inner side
    // of the stroke folds over itself.
    const bend = ellipseAnchors(0, 0, 30, 40).slice(0, 3);
    const outline = outlined(path(false, bend), 60, MITER, 0, 10, 0, 0).map(({ anchors, closed }) =>
      flattenSubpath(anchors, closed, 1e-3).map(({ x, y }): Pair => [x, y]),
    );
    for (let i = 0; i < 2; i++) {
      const segment = segmentAt(bend, i);
      for (let t = 0.01; t < 1; t += 0.02) {
        const { x, y } = cubicPoint(segment, t);
        const along = cubicDerivative(segment, t);
        const size = Math.hypot(along.x, along.y);
        // Just short of the pen's reach of 30 on both sides, so that the error of the flattened
        // outline can't decide the answer.
        for (const reach of [-29.9, 29.9]) {
          const place = [x - (along.y / size) * reach, y + (along.x / size) * reach] as const;
          const around = outline.filter(line => isInside(line, ...place));
          // An odd number of outlines around a point means that it is filled. Position and reach
          // are included to show where a failure happened.
          expect([t, reach, around.length % 2]).toEqual([t, reach, 1]);
        }
      }
    }
  });

  test('dashes, with the last one of a closed path running into the first', () => {
    const dashes = outlined(path(false, polygon([0, 0], [10, 0])), 2, 0, 0, 10, 0, 0, 3, 1);
    // Dashes run from 0 to 3, 4 to 7 and 8 to 10. The last is cut short by the end of the path.
    expect(dashes.map(dash => areaOf([dash]))).toEqual([6, 6, 4]);
    // With an offset of 2, dashes cover 8 to 12, 18 to 22, 28 to 32 and 38 to 42 along the outline
    // of 40. The last goes on past the start, so there are four, and the corner at 0,0 gets a
    // proper join with its tip at -1,-1.
    const around = outlined(path(true, rect(0, 0, 10, 10)), 2, 0, 0, 10, 0, 2, 4, 6);
    expect(around).toHaveLength(4);
    expect(around.flatMap(corners)).toContain('-1,-1');
  });

  test('dots, from the very beginning of a path', () => {
    const line = path(false, polygon([0, 0], [25, 0]));
    // A dash of length 0 with round caps is a disc of radius 1, so its centre is 1 to the right of
    // its leftmost anchor.
    const places = (source: GeomShape, offset: number) =>
      outlined(source, 2, 0, 1, 10, 0, offset, 0, 10)
        .map(({ anchors }) => Math.min(...anchors.map(({ x }) => x)) + 1)
        .map(x => +x.toFixed(3));
    // An offset of 3 moves the dots back to 7 and 17, and the next at 27 is beyond the end. An
    // offset of 20 is two whole periods and changes nothing.
    expect([places(line, 0), places(line, 3), places(line, 20)]).toEqual([
      [0, 10, 20],
      [7, 17],
      [0, 10, 20],
    ]);
    // One dot per corner. The end of the closed path meets its start and must not get a fifth.
    expect(places(path(true, rect(0, 0, 10, 10)), 0).sort()).toEqual([0, 0, 10, 10]);
  });

  test('two lines that go straight on are one, in strokes and offsets', () => {
    const source = shape(polygon([0, 0], [5, 0], [10, 0], [10, 10], [0, 10]));
    const [offset] = runGeometrySync(GeomOp.OFFSET, [source], [2, MITER, 4]);
    expect(offset.subpaths[0].anchors).toHaveLength(4);
    // Rounding may leave a handle next to its anchor: the side is a line all the same.
    const [first, ...others] = source.subpaths[0].anchors;
    const rounded = shape([{ ...first, oy: first.oy + 1e-14 }, ...others]);
    expect(runGeometrySync(GeomOp.OFFSET, [rounded], [2, MITER, 4])[0].subpaths[0].anchors).toHaveLength(4);
  });

  test('offsets grow, shrink and swallow', () => {
    const grown = (distance: number, join = MITER) =>
      areas(runGeometrySync(GeomOp.OFFSET, [left], [distance, join, 4]));
    // The side of 10 becomes 14, then 6. Shrinking by 6 on both sides leaves nothing, and so no
    // result.
    expect([grown(2), grown(-2), grown(-6)]).toEqual([[196], [36], []]);
    // What lies inside the filled area has no border to offset.
    const twice = shape(rect(0, 0, 10, 10), rect(5, 0, 10, 10));
    // The union is 15 by 10, and shrinks to 11 * 6 = 66.
    expect(areas(runGeometrySync(GeomOp.OFFSET, [twice], [-2, MITER, 4]))).toEqual([66]);
  });

  test('simplifying keeps corners and the number of subpaths', () => {
    const many = runGeometrySync(
      GeomOp.SIMPLIFY,
      [shape(polygon([0, 0], [5, 0], [10, 0], [10, 10], [0, 10]), circle)],
      [0.05, 0.5],
    );
    // The square loses the anchor at 5,0 in the middle of its side, and the circle keeps its four.
    expect(many[0].subpaths.map(({ anchors }) => anchors.length)).toEqual([4, 4]);
    const doubled = runGeometrySync(
      GeomOp.SIMPLIFY,
      [shape(polygon([0, 0], [10, 0], [10, 0], [10, 10]))],
      [0.05, 0.5],
    );
    // The repeated anchor at 10,0 counts once.
    expect(doubled[0].subpaths[0].anchors).toHaveLength(3);
  });
});

test('what can not be computed is refused', () => {
  for (const far of [Number.NaN, 1e9]) {
    const broken = shape(polygon([0, 0], [far, 1], [1, 1]));
    expect(() => runGeometrySync(GeomOp.UNITE, [broken])).toThrow('rejected the input');
  }
  // An error must not spoil later runs, so a plain union has to work right after the refusals.
  expect(areas(runGeometrySync(GeomOp.UNITE, [left]))).toEqual([100]);
});
