/*
 * Checks how a path lands on the pixel grid, by aligning a one-path document inside a transaction
 * and reading the path back. The first test covers edges and stroke width, the second anchors with
 * handles and corners.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { makeAnchor, subpathBounds } from '../../core/geometry/curves';
import { makePixelPerfect } from './pixel-perfect';

function aligned(path: PathNode): PathNode {
  const doc = drawing(path);
  doc.transact('Align', () => makePixelPerfect(doc, [path.id]));
  return doc.get(path.id) as PathNode;
}
const black = { type: 'solid', color: '#000000' } as const;
const boundsOf = ({ anchors, closed }: PathNode) => subpathBounds(anchors, closed);

// A width of 1 puts the left edge 10.3 on the half point 10.5; a width of 2 or no stroke rounds it
// to 10.
test.each([
  [1, 10.5],
  [2, 10],
  [0, 10],
])('the edge of a rectangle with a stroke of %f comes to lie at %f', (strokeWidth, left) => {
  const stroke = strokeWidth ? black : null;
  expect(boundsOf(aligned(rectPath('a', 10.3, 5, 20, 20, { stroke, strokeWidth })))!.x).toBe(left);
  // The same rectangle now carries a live shape, so it is aligned through its center and size
  // instead of its anchors: 10.5 + 20 / 2 gives 20.5.
  const shape = { kind: 'rect', cx: 20.3, cy: 15, w: 20, h: 20 } as const;
  expect(aligned(rectPath('a', 10.3, 5, 20, 20, { stroke, strokeWidth, shape })).shape).toMatchObject({
    cx: left + 10,
    w: 20,
  });
});

test('anchors go to whole points, with their handles and rounded corners', () => {
  const corner = { r: 4, type: 'round' } as const;
  const anchors = [
    makeAnchor(0.25, 5.25),
    { ...makeAnchor(3.25, 8.25), corner },
    makeAnchor(9.25, 0.25, 7.25, 0.25, 11.25, 0.25),
  ];
  const path = createPath(anchors, false, { stroke: null }, { id: 'a' });
  const expected = [makeAnchor(0, 5), { ...makeAnchor(3, 8), corner }, makeAnchor(9, 0, 7, 0, 11, 0)];
  expect(aligned(path).anchors).toEqual(expected);
});
