/*
 * Checks how the pressure and widths of two lines are carried over to the line that joins them,
 * with a gap in between and one line reversed.
 */
import { expect, test } from 'vitest';
import { createPath } from '../core/document/create-node';
import { makeAnchor } from '../core/geometry/curves';
import { widthProfileAt } from '../engines/brushes/width-profile';
import { joinedStroke } from './joined-stroke';

const line = (from: number, to: number, look = {}) =>
  createPath([makeAnchor(from, 0), makeAnchor(to, 0)], false, {}, look);

test('every part of a joined line keeps its pressure and widths, also where it runs the other way', () => {
  const pressed = line(0, 100, {
    brushPressure: [
      [0, 0],
      [1, 1],
    ],
  });
  // Reversed, this line runs from 200 to 400. With the gap from 100 to 200 the whole is 400 long,
  // so the parts cover 0 to 0.25 and 0.5 to 1.
  const tapered = line(400, 200, {
    widthProfile: [
      { t: 0, l: 0, r: 0.5 },
      { t: 1, l: 1, r: 1 },
    ],
  });
  const { brushPressure, widthProfile } = joinedStroke(pressed, [
    { path: pressed, reversed: false },
    { path: tapered, reversed: true },
  ]);
  expect(brushPressure).toEqual([
    [0, 0],
    [0.25, 1],
    [0.5, 0.5],
    [1, 0.5],
  ]);
  const widths = widthProfileAt(widthProfile);
  // The gap keeps width 1 because both of its ends have it. At the far end, the sides 0 and 0.5
  // have changed places.
  expect([widths(0.1), widths(0.25), widths(0.5), widths(1)]).toEqual([
    { l: 1, r: 1 },
    { l: 1, r: 1 },
    { l: 1, r: 1 },
    { l: 0.5, r: 0 },
  ]);
  // Without pressure or widths there is nothing to patch.
  expect(joinedStroke(line(0, 1), [{ path: line(0, 1), reversed: false }])).toEqual({});
});
