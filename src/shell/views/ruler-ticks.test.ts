/*
 * Pins the label spacing chosen by `rulerStep` and the positions, lengths and label texts that
 * `rulerTicks` builds from such a step.
 */
import { expect, test } from 'vitest';
import { rulerStep, rulerTicks } from './ruler-ticks';

/**
 * Points per millimeter.
 */
const MM = 72 / 25.4;

// At zoom 1 in millimeters, 60 pixels are about 21.2 units, so 20 is too tight and 50 is taken.
test.each([
  [1, 1, 100],
  [8, 1, 10],
  [0.25, 1, 500],
  [1, MM, 50],
  [640, 72, 0.002],
])('labels stand a round number apart: zoom %d, factor %d', (zoom, factor, step) => {
  expect(rulerStep(zoom, factor)).toBeCloseTo(step, 10);
});

test('ten ticks make a step, longer at the half, and count below zero', () => {
  const ticks = rulerTicks(-30, 120, 100, 1).filter(({ at }) => at >= -60 && at <= 100);
  expect(ticks.map(({ at, length }) => [at, length]).slice(0, 3)).toEqual([
    [-60, 3],
    [-50, 6],
    [-40, 3],
  ]);
  expect(ticks.filter(({ label }) => label).map(({ at, label }) => [at, label])).toEqual([
    [0, '0'],
    [100, '100'],
  ]);
});

test('labels are in the unit, without the dust of sums', () => {
  // Ticks run one step past the end, so a range of three steps yields five labels.
  const labels = (step: number) => rulerTicks(0, 3 * step * MM, step, MM).flatMap(({ label }) => label ?? []);
  expect(labels(0.1)).toEqual(['0', '0.1', '0.2', '0.3', '0.4']);
  expect(labels(0.002)).toEqual(['0', '0.002', '0.004', '0.006', '0.008']);
});
