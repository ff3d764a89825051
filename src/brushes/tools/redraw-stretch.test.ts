/*
 * Checks which drawn lines redraw a selected path and which anchors come out. The shared path is
 * straight, with anchors at x 0, 100 and 200. Each row of the table gives the drawn places and the
 * expected anchors, or null if the line redraws nothing. The places serve directly as anchors,
 * without the curve fitting that the tool does in between.
 */
import { describe, expect, it } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeAnchor } from '../../core/geometry/curves';
import { redrawnPath, spliceAnchors } from './redraw-stretch';

const line = createPath(
  [makeAnchor(0, 0), makeAnchor(100, 0), makeAnchor(200, 0)],
  false,
  {},
  { id: 'line' },
);
const editor = new Editor(drawing(line), new Preferences(null));

type Place = [x: number, y: number];
/**
 * Looks for a contact with a reach of 12 and splices the places in. A start at [50, 5] is close
 * enough, one at [50, 30] is not, and [205, 0] is close but at the end of the path.
 */
const drawn = (...places: Place[]) => {
  editor.select(['line']);
  const redrawing = redrawnPath(
    editor,
    places.map(([x, y]) => ({ x, y })),
    12,
  );
  if (!redrawing) return null;
  const anchors = places.map(([x, y]) => makeAnchor(x, y));
  return spliceAnchors(redrawing, anchors).map(({ x, y }) => [Math.round(x), y]);
};

describe('a line drawn along a selected path', () => {
  it.each<[string, Place[], Place[] | null]>([
    [
      'takes the place of what lies between',
      [
        [50, 5],
        [120, 40],
        [150, 0],
      ],
      [
        [0, 0],
        [50, 5],
        [120, 40],
        [150, 0],
        [200, 0],
      ],
    ],
    [
      'backwards as well',
      [
        [150, 0],
        [120, 40],
        [50, 5],
      ],
      [
        [0, 0],
        [50, 5],
        [120, 40],
        [150, 0],
        [200, 0],
      ],
    ],
    [
      'within one segment',
      [
        [20, 0],
        [50, 30],
        [80, 0],
      ],
      [
        [0, 0],
        [20, 0],
        [50, 30],
        [80, 0],
        [100, 0],
        [200, 0],
      ],
    ],
    [
      'from an anchor to another',
      [
        [100, 0],
        [150, 30],
        [200, 0],
      ],
      [
        [0, 0],
        [100, 0],
        [150, 30],
        [200, 0],
      ],
    ],
    [
      'or of the rest of the path',
      [
        [50, 0],
        [60, 90],
      ],
      [
        [0, 0],
        [50, 0],
        [60, 90],
      ],
    ],
    [
      'but leads it on from its end',
      [
        [205, 0],
        [250, 90],
      ],
      null,
    ],
    [
      'and is a stroke of its own elsewhere',
      [
        [50, 30],
        [60, 90],
      ],
      null,
    ],
  ])('%s', (_, places, expected) => {
    expect(drawn(...places)).toEqual(expected);
  });

  it('leaves curves beside it as they are', () => {
    const anchors = [makeAnchor(0, 0, 0, 0, 30, 60), makeAnchor(100, 0, 70, 60, 100, 0), makeAnchor(200, 0)];
    const path = { ...line, anchors } as PathNode;
    // At half of the first curve, x is 50 and y is 0.375 * 60 + 0.375 * 60 = 45.
    const from = { index: 0, t: 0.5, x: 50, y: 45, d: 0 };
    const [start, joint] = spliceAnchors({ path, from, to: null }, [makeAnchor(50, 45), makeAnchor(80, 90)]);
    // Cutting at 0.5 halves the first handle from (30, 60) to (15, 30). The handle into the joint
    // lies midway between (15, 30) and (50, 60), at (32.5, 45). The joint must take it from the
    // cut curve and not from the drawn line, or the remaining half would change its shape.
    expect([start.ox, start.oy, joint.ix, joint.iy]).toEqual([15, 30, 32.5, 45]);
  });
});
