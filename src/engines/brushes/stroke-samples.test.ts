/*
 * Checks how pressure and speed are sampled from pen points, and how these samples survive when a
 * stroke is extended. The same accelerating line serves as the pen input of both parts.
 */
import { describe, expect, it } from 'vitest';
import { createPath } from '../../core/document/create-node';
import { lineAnchors } from '../../core/geometry/shapes';
import type { BrushRef } from './brush';
import { lengthenedStroke } from './lengthened-stroke';
import { joinSamples, penPressure, strokeVelocity } from './stroke-samples';

/** A line from 0 to 100 with increasing speed and pressure. */
const line = Array.from({ length: 30 }, (_, i) => ({
  x: (100 * i * i) / 841,
  y: 0,
  pressure: i / 29,
  time: 8 * i,
}));

describe('what a pen does along a stroke', () => {
  it('is kept at 24 places that are evenly spaced, however the points are', () => {
    // The 24 places have 23 gaps, so sample 6 lies at 6/23, about 0.26 of the length, where the
    // pressure is about 0.51.
    const samples = penPressure(line)!;
    expect(samples).toHaveLength(24);
    expect([samples[0], samples[23]]).toEqual([
      [0, 0],
      [1, 1],
    ]);
    // The pressure grows with the root of the distance.
    expect(samples[6]).toEqual([expect.closeTo(6 / 23, 3), expect.closeTo(Math.sqrt(6 / 23), 2)]);
    // Two equal points have no length to spread samples over.
    expect(penPressure([line[0], line[0]])).toBeUndefined();
  });

  it('counts speed on the screen', () => {
    // A zoom of 8 makes the same movement eight times as fast on the screen, which brings the
    // final value to 1.
    const last = (zoom: number) => strokeVelocity(line, zoom)!.at(-1)![1];
    expect(last(1)).toBeGreaterThan(strokeVelocity(line, 1)![0][1]);
    expect([last(1) < 0.5, last(8)]).toEqual([true, 1]);
  });
});

it('a stroke that is led on keeps the look that it had', () => {
  const brush: BrushRef = {
    id: 'b',
    velocity: [
      [0, 0],
      [1, 1],
    ],
  };
  const path = createPath(
    lineAnchors(0, 0, 100, 0),
    false,
    {},
    {
      brush,
      brushPressure: [
        [0, 0.2],
        [1, 0.4],
      ],
      widthProfile: [
        { t: 0, l: 1, r: 0 },
        { t: 1, l: 0, r: 0 },
      ],
    },
  );
  // A share of 0.5 means that the old stroke takes up the first half of the new one.
  const added = { points: line, zoom: 1, share: 0.5 };
  const onwards = lengthenedStroke(path, { ...added, reversed: false });
  // The old end moves from 1 to 0.5. The new samples begin at the same place with the pen's
  // pressure of 0, so the pressure jumps there.
  expect(onwards.brushPressure!.slice(0, 3)).toEqual([
    [0, 0.2],
    [0.5, 0.4],
    [0.5, 0],
  ]);
  expect(onwards).not.toHaveProperty('widthProfile');
  const back = lengthenedStroke(path, { ...added, reversed: true });
  // Led on from its start, the old stroke runs backwards, and its samples are mirrored before they
  // are squeezed into the first half.
  expect(back.brushPressure!.slice(0, 2)).toEqual([
    [0, 0.4],
    [0.5, 0.2],
  ]);
  expect(back.brush!.velocity!.slice(0, 2)).toEqual([
    [0, 1],
    [0.5, 0],
  ]);
  // Turning the path round also swaps its left and right, so l: 1 at the start becomes r: 1 at the
  // end. The positions are not squeezed.
  expect(back.widthProfile).toEqual([
    { t: 0, l: 0, r: 0 },
    { t: 1, l: 0, r: 1 },
  ]);
  // Samples at the same place are both kept, the older one first.
  expect(joinSamples([[1, 1]], [[0, 0]], 1)).toEqual([
    [1, 1],
    [1, 0],
  ]);
});
