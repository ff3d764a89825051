import { describe, expect, it } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeAnchor } from '../../core/geometry/curves';
import { redrawnPath, spliceAnchors, splicedStroke } from './redraw-stretch';

const line = createPath(
  [makeAnchor(0, 0), makeAnchor(100, 0), makeAnchor(200, 0)],
  false,
  {},
  { id: 'line' },
);
const editor = new Editor(drawing(line), new Preferences(null));

type Place = [x: number, y: number];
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
      'or of the rest of the path, if it runs along it at first',
      [
        [50, 0],
        [90, 5],
        [120, 90],
      ],
      [
        [0, 0],
        [50, 0],
        [90, 5],
        [120, 90],
      ],
    ],
    [
      'but is the leg of a letter where it merely begins at its stem',
      [
        [50, 0],
        [60, 90],
      ],
      null,
    ],
    [
      'its arch, which goes back along the stem first',
      [
        [150, 0],
        [110, 5],
        [90, 60],
        [150, 90],
      ],
      null,
    ],
    [
      'and its bowl, which comes back to the stem',
      [
        [50, 0],
        [55, 40],
        [100, 70],
        [145, 40],
        [150, 0],
      ],
      null,
    ],
    [
      'and small writing above it, which would have to touch it',
      [
        [50, 8],
        [60, 30],
        [70, 8],
      ],
      null,
    ],
    [
      'leads it on from its end',
      [
        [200, 0],
        [250, 90],
      ],
      null,
    ],
    [
      'is the next of a hatching where it never comes to the path',
      [
        [20, 5],
        [100, 4],
        [180, 6],
      ],
      null,
    ],
    [
      'or begins beside one of its ends',
      [
        [4, 2],
        [100, -1],
        [198, 2],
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
    const from = { index: 0, t: 0.5, x: 50, y: 45, d: 0 };
    const [start, joint] = spliceAnchors({ path, from, to: null }, [makeAnchor(50, 45), makeAnchor(80, 90)]);
    expect([start.ox, start.oy, joint.ix, joint.iy]).toEqual([15, 30, 32.5, 45]);
  });

  it('has its own pressure there, and the rest of the path keeps the one it was drawn with', () => {
    const brushPressure = [
      [0, 0.2],
      [1, 0.6],
    ] as const;
    const path = { ...line, brushPressure } as PathNode;
    const place = (t: number) => ({ index: 0, t, x: 0, y: 0, d: 0 });
    const redrawing = { path, from: { ...place(0), index: 1 }, to: { ...place(1), index: 1 } };
    const drawn = [makeAnchor(100, 0), makeAnchor(200, 0)];
    const patch = splicedStroke(redrawing, drawn, {
      brushPressure: [
        [0, 1],
        [1, 0.9],
      ],
    });
    expect(patch.brushPressure).toEqual([
      [0, 0.2],
      [0.5, 0.4],
      [0.5, 1],
      [1, 0.9],
    ]);
  });
});
