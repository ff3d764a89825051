/*
 * These tests run the simplification with the real geometry engine, which must be loaded before
 * the first of them. They check two sides of each result: how few anchors are left, and how far
 * the outline has moved from the one given. The last test calls the curve fitting for polygons
 * directly, without the engine.
 */
import { beforeAll, expect, test } from 'vitest';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import {
  flattenSubpath,
  makeAnchor,
  nearestOnSubpath,
  signedArea,
  subpathBounds,
} from '../../core/geometry/curves';
import { ellipseAnchors, polygonAnchors, roundedRectAnchors, starAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';
import { addMidpointAnchors } from './anchor-commands';
import { fitCornerSplitCurves, simplifySubpaths, simplifyTolerance } from './simplify-subpaths';

beforeAll(loadEngineFromDisk);

const circle = ellipseAnchors(0, 0, 100, 100);
/**
 * Adds superfluous anchors in two passes. The expected counts below require that they disappear
 * again.
 */
const cut = (anchors: Anchor[]) => addMidpointAnchors(addMidpointAnchors(anchors, true), true);
/**
 * A closed outline of 200 points, 1.8° apart, whose radius swings between 40 and 60 three times
 * per turn. It has no handles, so it is treated as a traced curve.
 */
const lobes = Array.from({ length: 200 }, (_, i) => {
  const angle = (i * Math.PI) / 100;
  const radius = 50 + 10 * Math.sin(3 * angle);
  return makeAnchor(radius * Math.cos(angle), radius * Math.sin(angle));
});

test('a path gets the anchors that a careful person would set, and stays where it was', async () => {
  // Each case has a name, a closed outline and the number of anchors that must remain.
  const cases: [string, Anchor[], number][] = [
    ['circle', cut(circle), 4],
    ['rounded rectangle', cut(roundedRectAnchors(0, 0, 100, 60, 12)), 8],
    ['star', cut(starAnchors(0, 0, 50, 20, 5)), 10],
    ['traced circle', polygonAnchors(0, 0, 50, 100), 4],
    ['traced lobes, with anchors where they run level or upright', lobes, 10],
    ['bent bar', polygon([0, 0], [100, 0], [200, 40], [200, 60], [100, 20], [0, 20]), 6],
  ];
  for (const [name, anchors, count] of cases) {
    const tolerance = simplifyTolerance(50, subpathBounds(anchors, true));
    const settings = { angle: 30, straight: false };
    const [simple] = await simplifySubpaths([{ anchors, closed: true }], tolerance, settings);
    // The name is part of the comparison so that a failure shows which case it was.
    expect([name, simple.anchors.length]).toEqual([name, count]);
    // Measures from the old outline to the new one, with a tenth of the tolerance as leeway.
    for (const { x, y } of flattenSubpath(anchors, true, 0.01))
      expect(nearestOnSubpath(simple.anchors, true, x, y)!.d).toBeLessThan(tolerance * 1.1);
  }
});

test('straight lines instead of curves', async () => {
  const subpaths = [
    { anchors: circle, closed: true },
    { anchors: circle.slice(0, 2), closed: false },
  ];
  const straight = await simplifySubpaths(subpaths, 1, { angle: 30, straight: true });
  // A quarter of the circle becomes 6 lines. The open quarter needs 7 anchors for them, and the
  // closed circle 4 × 6 = 24, because its first anchor isn't repeated at the end.
  expect(straight.map(({ anchors, closed }) => [anchors.length, closed])).toEqual([
    [24, true],
    [7, false],
  ]);
  expect(straight[0].anchors.every(({ x, ix, ox }) => ix === x && ox === x)).toBe(true);
});

test('what is smaller than the tolerance keeps an area', async () => {
  const [dot, traced] = [ellipseAnchors(0, 0, 2, 2), polygonAnchors(0, 0, 1, 50)];
  for (const anchors of [dot, traced])
    for (const straight of [false, true]) {
      const [left] = await simplifySubpaths([{ anchors, closed: true }], 20, { angle: 30, straight });
      // The sign of the area depends on the direction of the path, which doesn't matter here.
      expect(Math.abs(signedArea(left.anchors))).toBeGreaterThan(0.5);
    }
});

test('curves begin and end at the corners of a polygon', () => {
  // The second slice continues where the first one ends, so the arch runs across index 0 of the
  // polygon.
  const arch = [...polygonAnchors(0, 0, 50, 60).slice(45), ...polygonAnchors(0, 0, 50, 60).slice(0, 16)];
  const house = [...arch, ...polygon([50, 80], [-50, 80])];
  const fitted = fitCornerSplitCurves(house, true, 0.1);
  expect(fitted.length).toBeLessThan(12);
  const bottom = fitted.filter(({ y }) => y > 70);
  // Equality with plain polygon anchors also proves that the long bottom side got no handles.
  expect(bottom).toEqual(polygon([50, 80], [-50, 80]));
  expect(fitCornerSplitCurves(house.slice(0, 2), false, 0.1)).toEqual(house.slice(0, 2));
});

function polygon(...places: [number, number][]): Anchor[] {
  return places.map(([x, y]) => makeAnchor(x, y));
}
