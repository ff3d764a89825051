/*
 * Checks how adding, inserting and removing color points renumbers the lines of a freeform
 * gradient, and which colors its lookups return. The edits return new paints, so results are
 * compared by value, except where an unchanged paint must come back as the same object.
 */
import { describe, expect, it } from 'vitest';
import type { FreeformPaint } from '../../core/document/paint-types';
import { addFreeformPoint, insertFreeformPoint, removeFreeformPoint } from './freeform';
import { freeformColorAtPaint, rasterizeFreeform } from './freeform-color';

const point = (x: number, color: string, spread = 0) => ({ x, y: 0.5, color, spread });
const paint = (lines?: number[][]): FreeformPaint => ({
  type: 'freeform',
  mode: lines ? 'lines' : 'points',
  points: [point(0, '#ff0000'), point(0.5, '#00ff00'), point(1, '#0000ff')],
  lines,
});

describe('lines through color points', () => {
  it.each([
    [2, [[0, 1, 2, 3]]],
    [0, [[3, 0, 1, 2]]],
    [
      1,
      [
        [0, 1, 2],
        [1, 3],
      ],
    ],
  ])('a new point after point %i gives %j', (after, lines) => {
    // The new point has index 3. It joins a line at whichever end the chosen point is; point 1 is
    // inside the line, so a second line starts there.
    expect(addFreeformPoint(paint([[0, 1, 2]]), 0.2, 2, '#123456', after).paint.lines).toEqual(lines);
  });

  it('keep their points in order when one comes or goes', () => {
    // Point 2 moves up to index 1, so the line must follow.
    expect(removeFreeformPoint(paint([[0, 1, 2]]), 1).lines).toEqual([[0, 1]]);
    const added = insertFreeformPoint(paint([[0, 1, 2]]), 0, 1, 0.5)!;
    expect(added.paint.lines).toEqual([[0, 1, 3, 2]]);
    expect(added.paint.points[3]).toEqual({ x: 0.75, y: 0.5, color: '#008080', spread: 0 });
    const single = { ...paint(), points: [point(0, '#000000')] };
    expect(removeFreeformPoint(single, 0)).toBe(single);
  });
});

describe('the color of a place', () => {
  it('is that of a point on it and within its spread', () => {
    const spread = { ...paint(), points: [point(0.5, '#102030', 0.3), point(0.5, '#ffffff')] };
    // White is equally near but has no spread, so the first point's color is returned before white
    // is weighed.
    expect(freeformColorAtPaint(spread, 0.6, 0.5, 4)).toEqual({ r: 16, g: 32, b: 48, a: 1 });
  });

  it('runs along lines, whose points are no colors of their own any more', () => {
    // Green, now outside the line, adds nothing because the position lies exactly on it.
    const color = freeformColorAtPaint(paint([[0, 2]]), 0.25, 0.5, 1);
    expect(color).toEqual({ r: 191.25, g: 0, b: 63.75, a: 1 });
  });

  it('is nothing without points', () => {
    expect([...rasterizeFreeform({ ...paint(), points: [] }, 1, 1, 1, [0, 0, 1, 1])]).toEqual([0, 0, 0, 0]);
  });
});
