import { expect, test } from 'vitest';
import { applyLiveCorners } from './corners';
import { insertAnchorAt, makeAnchor, reverseAnchors } from './curves';
import { liveCornersOf } from './live-corners-again';

const corner = (x: number, y: number) => ({ ...makeAnchor(x, y), corner: { r: 20, type: 'round' } as const });
const source = {
  anchors: [corner(0, 0), corner(100, 0), corner(100, 100), corner(0, 100)],
  closed: true,
};
const drawn = applyLiveCorners(source.anchors, true);
const live = liveCornersOf([source]);
const radii = (anchors: typeof drawn, closed: boolean) =>
  live({ anchors, closed }).anchors.map(each => each.corner?.r ?? 0);

test('what is left of an outline has those of its live corners that are whole and have room', () => {
  expect(live({ anchors: drawn, closed: true })).toEqual(source);
  // Cut in the middle of the first edge, whichever way the engine goes around.
  const cut = insertAnchorAt(drawn, true, 1, 0.5);
  const line = [...cut.slice(2), ...cut.slice(0, 3)];
  expect(radii(line, false)).toEqual([0, 20, 20, 20, 20, 0]);
  expect(radii(reverseAnchors(line), false)).toEqual([0, 20, 20, 20, 20, 0]);
  // Cut through a rounding, and right behind one.
  expect(radii(insertAnchorAt(drawn, true, 0, 0.5), true)).toEqual([0, 0, 0, 20, 20, 20]);
  const near = insertAnchorAt(drawn, true, 1, 0.1);
  expect(radii([...near.slice(2), ...near.slice(0, 3)], false)).toEqual([0, 20, 20, 20, 0, 0, 0]);
});
