import { expect, test } from 'vitest';
import { repeatStop, rulerSteps } from './tab-stops';

test('a stop is repeated at its distance from the one before', () => {
  const stops = [{ pos: 36 }, { pos: 72, leader: '.' }, { pos: 100 }];
  const positions = repeatStop(stops, 1, 0, 288)?.map(({ pos }) => pos);
  expect(positions).toEqual([36, 72, 108, 144, 180, 216, 252, 288]);
  expect(repeatStop(stops, 0, 20, 60)).toEqual([{ pos: 36 }, { pos: 52 }]);
  expect(repeatStop(stops, 0, 35.5, 60)).toBeNull();
});

test.each([
  [1, 'pt', 50, 5],
  [0.1, 'pt', 500, 50],
  [1, 'in', 72, 9],
  [20, 'in', 9, 1.125],
])(
  'at %d pixels a point, a ruler in %s has labels every %d and ticks every %d points',
  (scale, unit, label, minor) => {
    expect(rulerSteps(scale, unit)).toEqual({ label, minor });
  },
);
