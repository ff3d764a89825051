import fc from 'fast-check';
import { expect, it } from 'vitest';
import { makeAnchor, nearestOnSubpath } from './curves';
import { fitCurves, simplifyPolyline } from './fit-curves';

const points = fc.array(
  fc.record({ x: fc.integer({ min: 0, max: 300 }), y: fc.integer({ min: 0, max: 300 }) }),
  { minLength: 2, maxLength: 40 },
);

it('fitted curves pass every sample within the tolerance, which is a squared distance', () => {
  fc.assert(
    fc.property(points, samples => {
      const anchors = fitCurves(samples, 4);
      if (anchors.length < 2) return;
      for (const { x, y } of samples) {
        expect(nearestOnSubpath(anchors, false, x, y)!.d).toBeLessThan(2 + 1e-6);
      }
    }),
  );
});

it('a smooth stroke needs few anchors', () => {
  const wave = Array.from({ length: 200 }, (_, i) => ({ x: i * 2, y: 40 * Math.sin(i / 20) }));
  expect(fitCurves(wave).length).toBeLessThan(10);
});

it.each([
  ['nothing', [], []],
  [
    'three times one point',
    [
      [2, 2],
      [2, 2],
      [2, 2],
    ],
    [makeAnchor(2, 2)],
  ],
  [
    'two points',
    [
      [0, 0],
      [9, 0],
    ],
    [makeAnchor(0, 0, 0, 0, 3, 0), makeAnchor(9, 0, 6, 0)],
  ],
])('fits %s', (_name, samples, anchors) => {
  expect(fitCurves(samples.map(([x, y]) => ({ x, y })))).toEqual(anchors);
});

it('fits a long line that no cubic satisfies without exhausting the stack', () => {
  const samples = Array.from({ length: 3000 }, (_, i) => ({ x: i, y: 0 }));
  expect(fitCurves(samples, 0).length).toBeGreaterThan(1000);
});

it('simplifying keeps the ends and stays within the tolerance', () => {
  fc.assert(
    fc.property(points, fc.integer({ min: 0, max: 50 }), (line, tolerance) => {
      const kept = simplifyPolyline(line, tolerance);
      expect([kept[0], kept.at(-1)]).toEqual([line[0], line.at(-1)]);
      const anchors = kept.map(({ x, y }) => makeAnchor(x, y));
      for (const { x, y } of line) {
        expect(nearestOnSubpath(anchors, false, x, y)!.d).toBeLessThan(tolerance + 1e-6);
      }
    }),
  );
  const straight = [0, 3, 5, 10].map(x => ({ x, y: x }));
  const kept = simplifyPolyline(straight, 0.1);
  expect(kept).toHaveLength(2);
  expect(kept[1]).toBe(straight[3]);
});
