import fc from 'fast-check';
import { describe, expect, it, test } from 'vitest';
import { along, around, drawnByHand } from '../../../test/fixtures/hand-drawn';
import { hasInHandle, hasOutHandle, nearestOnSubpath } from './curves';
import { fitStroke } from './fit-stroke';
import type { Anchor, Point } from './types';

/** The values that tools use at 100 %: halfway between accurate and smooth, and both extremes. */
const MIDDLE = { tolerance: 5.25, grain: 1 };
const ACCURATE = { tolerance: 0.5, grain: 1 };

function strayed(anchors: readonly Anchor[], closed: boolean, points: readonly Point[]): number {
  return Math.max(...points.map(({ x, y }) => nearestOnSubpath(anchors, closed, x, y)!.d));
}

const sharp = (anchors: readonly Anchor[]) =>
  anchors.filter(({ x, y, ix, iy, ox, oy }) => {
    const turn = Math.atan2(
      (x - ix) * (oy - y) - (y - iy) * (ox - x),
      (x - ix) * (ox - x) + (y - iy) * (oy - y),
    );
    return Math.abs(turn) > 0.5;
  });

describe('a line drawn by hand', () => {
  test.each([12, 40, 90, 200])('is a circle of 4 to 8 smooth anchors with a radius of %i', radius => {
    for (let seed = 0; seed < 40; seed++) {
      const drawn = drawnByHand(around(250, 250, radius, radius * 0.9), { seed, drift: radius / 15 });
      const anchors = fitStroke(drawn, { ...MIDDLE, isLoop: true });
      expect(anchors.length).toBeGreaterThanOrEqual(4);
      expect(anchors.length).toBeLessThanOrEqual(8);
      expect(sharp(anchors)).toEqual([]);
      expect(strayed(anchors, true, drawn)).toBeLessThan(8);
    }
  });

  it('keeps its corners where they were drawn', () => {
    const corners = [
      [20, 180],
      [100, 20],
      [180, 180],
    ] as const;
    for (let seed = 0; seed < 40; seed++) {
      const drawn = drawnByHand(along(...corners, corners[0]), { seed });
      const anchors = fitStroke(drawn, { ...MIDDLE, isLoop: true });
      expect(anchors).toHaveLength(3);
      const away = corners.map(([x, y], i) => Math.hypot(anchors[i].x - x, anchors[i].y - y));
      expect(Math.max(...away)).toBeLessThan(8);
    }
  });

  it('is followed as closely as asked for', () => {
    const wave = drawnByHand(at => [20 + 300 * at, 100 + 40 * Math.sin(at * 12)], { samples: 250 });
    const [close, smooth] = [ACCURATE, MIDDLE].map(fit => fitStroke(wave, fit));
    expect(strayed(close, false, wave)).toBeLessThan(1.3);
    expect(strayed(smooth, false, wave)).toBeLessThan(7);
    expect(smooth.length).toBeLessThan(close.length / 2);
  });

  it.each([14, 16, 20])('has corners in a quick zigzag and none in a quick wave of %i samples', samples => {
    const drawn = (height: (at: number) => number) =>
      Array.from({ length: samples }, (_, i) => i / (samples - 1)).map(at => ({
        x: Math.round(260 * at),
        y: Math.round(60 * height(at)),
      }));
    const wave = drawn(at => Math.sin(2 * Math.PI * at));
    const zigzag = drawn(at => Math.abs(((4 * at) % 2) - 1));
    expect(sharp(fitStroke(wave, ACCURATE).slice(1, -1))).toEqual([]);
    expect(sharp(fitStroke(zigzag, ACCURATE).slice(1, -1))).toHaveLength(3);
  });

  it('has two anchors when it is straight', () => {
    const drawn = drawnByHand(along([10, 10], [210, 90]));
    expect(fitStroke(drawn, MIDDLE)).toHaveLength(2);
  });
});

test('whatever is scribbled becomes a path from its start to its end', () => {
  const place = fc.record({ x: fc.integer({ min: 0, max: 60 }), y: fc.integer({ min: 0, max: 60 }) });
  fc.assert(
    fc.property(fc.array(place, { minLength: 2, maxLength: 60 }), fc.boolean(), (scribble, isLoop) => {
      const points = scribble.filter(({ x, y }, i) => x !== scribble[i - 1]?.x || y !== scribble[i - 1]?.y);
      fc.pre(points.length > 1);
      const anchors = fitStroke(points, { ...MIDDLE, isLoop });
      expect(anchors.flatMap(Object.values).every(Number.isFinite)).toBe(true);
      expect(anchors[0]).toMatchObject(points[0]);
      if (isLoop) return;
      expect(hasInHandle(anchors[0]) || hasOutHandle(anchors.at(-1)!)).toBe(false);
      expect(anchors.length).toBeGreaterThan(1);
      expect(new Set(anchors.map(({ x, y }) => `${x} ${y}`)).size).toBeGreaterThan(1);
    }),
  );
});
