/*
 * Builds small paths in memory and measures the pieces that their dashes are cut into. Two tests
 * call fittedDashes directly; the last goes through dashesOf, which tries that first and otherwise
 * cuts the pattern unfitted. No test shares state with another.
 */
import { expect, test } from 'vitest';
import { createPath } from '../../../core/document/create-node';
import { makeAnchor } from '../../../core/geometry/curves';
import { ellipseAnchors } from '../../../core/geometry/shapes';
import { dashesOf, fittedDashes } from './dashes';

test('dashes around a small circle are all as far apart', () => {
  const line = { stroke: { type: 'solid', color: '#000000' }, dash: [1, 1], dashAlign: 'corners' } as const;
  const dashes = fittedDashes(createPath(ellipseAnchors(0, 0, 12, 12), true, line as never))!;
  const angles = dashes.map(([{ x, y }]) => Math.atan2(y - 6, x - 6));
  // Angles jump from π to -π and the last dash is followed by the first, so a difference may be
  // negative; adding 4π before the remainder makes it a positive turn.
  const steps = angles.map(
    (angle, i) => (angles[(i + 1) % angles.length] - angle + 4 * Math.PI) % (2 * Math.PI),
  );
  // The circumference is 12π ≈ 37.7, or 18.85 periods of 2, which fitting brings to 19 whole ones.
  expect(steps).toHaveLength(19);
  for (const step of steps) expect(step).toBeCloseTo((2 * Math.PI) / 19, 2);
});

test('dashes that are fitted to a line end where its arrowhead begins', () => {
  const stroke = { type: 'solid', color: '#000000' } as const;
  const arrowEnd = { shape: 'triangle', align: 'end' } as const;
  const look = { fill: null, stroke, strokeWidth: 4, dash: [10, 10], dashAlign: 'corners', arrowEnd };
  const line = createPath([makeAnchor(0, 0), makeAnchor(90, 0)], false, look as never);
  const dashes = fittedDashes(line)!;
  const [first, last] = [dashes[0], dashes.at(-1)!].map(dash => dash.at(-1)!.x - dash[0].x);
  expect(last).toBeCloseTo(first);
  expect(dashes.at(-1)!.at(-1)!.x).toBeLessThan(85);
});

test('dashes whose square ends meet are no pieces', () => {
  const stroke = { type: 'solid', color: '#000000' } as const;
  const look = { fill: null, stroke, dash: [6, 3], strokeCap: 'square' } as const;
  const piecesOf = (strokeWidth: number, dashAlign?: 'corners') => {
    const anchors = [makeAnchor(0, 0), makeAnchor(90, 0)];
    const line = createPath(anchors, false, { ...look, strokeWidth, dashAlign } as never);
    return dashesOf(line, [{ anchors, closed: false }])?.length;
  };
  // Square ends reach one line width into a gap in total: 2 leaves some of the 3 open, giving 90 /
  // 9 = 10 dashes, while 5 closes it.
  expect([piecesOf(2), piecesOf(5), piecesOf(5, 'corners')]).toEqual([10, undefined, undefined]);
});
