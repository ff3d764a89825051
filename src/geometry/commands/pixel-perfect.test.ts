import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { makeAnchor, signedArea, subpathBounds } from '../../core/geometry/curves';
import { makePixelPerfect } from './pixel-perfect';

function aligned(path: PathNode): PathNode {
  const doc = drawing(path);
  doc.transact('Align', () => makePixelPerfect(doc, [path.id]));
  return doc.get(path.id) as PathNode;
}
const black = { type: 'solid', color: '#000000' } as const;
const boundsOf = ({ anchors, closed }: PathNode) => subpathBounds(anchors, closed);

test.each([
  [1, 10.5],
  [2, 10],
  [0, 10],
])('the edge of a rectangle with a stroke of %f comes to lie at %f', (strokeWidth, left) => {
  const stroke = strokeWidth ? black : null;
  expect(boundsOf(aligned(rectPath('a', 10.3, 5, 20, 20, { stroke, strokeWidth })))!.x).toBe(left);
  const shape = { kind: 'rect', cx: 20.3, cy: 15, w: 20, h: 20 } as const;
  expect(aligned(rectPath('a', 10.3, 5, 20, 20, { stroke, strokeWidth, shape })).shape).toMatchObject({
    ...{ cx: left + 10, w: 20 },
  });
});

test('small letters keep their form: curves go along with the straight edges, and thin bars stay', () => {
  // The arch and stems of an "n" of 5 by 5 points, whose left stem is thinner than a pixel.
  const letter = createPath(
    [
      ...[makeAnchor(0.3, 5.2), makeAnchor(0.3, 0.4), makeAnchor(0.9, 0.4), makeAnchor(0.9, 1.1)],
      ...[makeAnchor(3, 0.2, 1.4, 0.5, 4.4, 0.2), makeAnchor(4.9, 2, 4.9, 0.9, 4.9, 2)],
      ...[makeAnchor(4.9, 5.2), makeAnchor(3.7, 5.2), makeAnchor(3.7, 2.3, 3.7, 2.3, 3.7, 1.5)],
      ...[
        makeAnchor(2.7, 1.2, 3.4, 1.2, 1.9, 1.2),
        makeAnchor(0.9, 2, 1.2, 1.5, 0.9, 2),
        makeAnchor(0.9, 5.2),
      ],
    ],
    true,
    { stroke: null },
    { id: 'n' },
  );
  const { anchors } = aligned(letter);
  expect(anchors).toHaveLength(letter.anchors.length);
  expect([0, 2, 6, 7].map(i => anchors[i].x)).toEqual([0, 1, 5, 4]);
  expect(anchors[11].x - anchors[0].x).toBe(1);
  const change = Math.abs(signedArea(anchors)) / Math.abs(signedArea(letter.anchors));
  expect(Math.abs(change - 1)).toBeLessThan(0.15);
});

test('what is finer than pixels, and what has no straight edges, stays as it is', () => {
  const comb = Array.from({ length: 40 }, (_, i) => makeAnchor(0.2 * ((i + 1) >> 1), i % 4 < 2 ? 0 : 10));
  const slanted = [makeAnchor(0.3, 0.3), makeAnchor(9.7, 3.1), makeAnchor(4.4, 8.8)];
  for (const anchors of [comb, slanted]) {
    const path = createPath(anchors, false, { stroke: null }, { id: 'a' });
    expect(aligned(path).anchors.map(({ x }) => x)).toEqual(anchors.map(({ x }) => x));
  }
});

test.each([
  [1, [4.5, 5.5]],
  [2, [4, 5]],
])('a dot with a stroke of %f covers whole pixels', (strokeWidth, place) => {
  const anchors = [makeAnchor(4.1, 5.33), makeAnchor(4.107, 5.33)];
  const dot = createPath(anchors, false, { stroke: black, strokeWidth, strokeCap: 'round' }, { id: 'a' });
  const { x, y } = aligned(dot).anchors[0];
  expect([x, y].map(at => Number(at.toFixed(6)))).toEqual(place);
});
