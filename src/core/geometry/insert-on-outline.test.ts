import { expect, test } from 'vitest';
import { applyLiveCorners } from './corners';
import { makeAnchor, nearestOnSubpath } from './curves';
import { anchorOnOutline } from './insert-on-outline';
import type { Anchor } from './types';

const corner = (x: number, y: number, r: number): Anchor => ({
  ...makeAnchor(x, y),
  corner: { r, type: 'round' },
});
const path = [
  makeAnchor(0, 0),
  corner(100, 0, 30),
  corner(100, 100, 30),
  corner(180, 100, 40),
  makeAnchor(180, 300),
];

test.each([
  { place: 'far from all corners', x: 180, y: 200, radii: [0, 30, 30, 40, 0, 0] },
  { place: 'beside a corner', x: 60, y: 0, radii: [0, 0, 0, 0, 30, 40, 0] },
  {
    place: 'on a rounding',
    x: 180 - 40 + 40 * Math.SQRT1_2,
    y: 140 - 40 * Math.SQRT1_2,
    radii: [0, 30, 0, 0, 0, 0, 0, 0],
  },
])('a new anchor $place leaves the form of the path', ({ x, y, radii }) => {
  const { anchors, index, indexOf } = anchorOnOutline(path, false, { x, y });
  expect(anchors.map(({ corner }) => corner?.r ?? 0)).toEqual(radii);
  expect(Math.hypot(anchors[index].x - x, anchors[index].y - y)).toBeLessThan(0.01);
  expect(anchors[indexOf(4)]).toMatchObject({ x: 180, y: 300 });
  const drawn = applyLiveCorners(anchors, false);
  for (const was of applyLiveCorners(path, false))
    expect(nearestOnSubpath(drawn, false, was.x, was.y)!.d).toBeLessThan(0.01);
});
