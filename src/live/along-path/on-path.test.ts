import { beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { createPath, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node, TextNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { arcLengthSampler, drawnPathSampler } from '../../core/geometry/arc-length';
import { makeAnchor } from '../../core/geometry/curves';
import { applyMatrix, rotateMatrix, scaleMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors } from '../../core/geometry/shapes';
import type { Matrix } from '../../core/geometry/types';
import { generateLive } from '../../core/live/generate-live';
import { registerLiveKind } from '../../core/live/live-kinds';
import { shownText } from '../../core/live/shown-copies';
import { highlightLeaves } from '../../core/render/selection-outlines';
import { dissolve } from '../../editing/operations/grouping';
import { generateOnPath, onPathPositions, transformOnPath } from './on-path-artwork';
import { attachToPath, keepPlaces } from './on-path-operations';
import type { OnPathNode, OnPathOptions } from './on-path-options';
import { pickAttachPath } from './pick-attach-path';

// Generating, transforming and dissolving a group depend on this registration. `bringToPlaces` is
// not connected here, so the stored rectangles keep their first coordinates while the drawn ones
// sit on the line.
registerLiveKind('onPath', {
  highlight: 'artwork',
  generate: generateOnPath,
  transform: transformOnPath,
  release: keepPlaces,
});

const line = (id: string, ...points: [number, number][]) =>
  createPath(
    points.map(([x, y]) => makeAnchor(x, y)),
    false,
    {},
    { id },
  );

let doc: Document;
let id: string;
/**
 * `attachToPath` and the other editing functions require a transaction, and each call here makes a
 * separate one.
 */
const change = <T>(edit: () => T) => doc.transact('Edit', edit);
/**
 * The ids are deliberately out of paint order, since the result has to follow the document and not
 * the argument.
 */
const attach = (options: Partial<OnPathOptions> = {}) => {
  const editor = new Editor(doc, new Preferences(null));
  id = change(() => attachToPath(editor, ['b', 'line', 'a', 'c'], 'line', options))!;
};
const group = () => doc.get(id) as OnPathNode;
/** What is drawn, without the path. */
const shown = () => {
  // The path comes first among the generated items, so it is cut off. Bounds are measured in
  // `vdoc`, which holds the generated items.
  const { items, vdoc } = generateLive(doc, group());
  return items.slice(1).map(item => ({ item, box: geometricBounds(vdoc, item)! }));
};
const boxes = () => shown().map(({ box: { x, y, w, h } }) => [x, y, w, h].map(Math.round));

// `a` is lowest in paint order but farthest right, so a placement sorted by x would fail. The line
// lies between the rectangles in paint order and still has to become the first child.
beforeEach(() => {
  const size = [20, 10] as const;
  doc = drawing(
    rectPath('a', 300, 300, ...size),
    line('line', [0, 100], [100, 100]),
    rectPath('b', 0, 0, ...size),
    rectPath('c', 50, 0, ...size),
  );
});

// Every case uses a path of length 100. Three objects on an open path leave two gaps of 50, while
// four on a closed one leave four gaps of 25, because the end meets the start. With a fixed
// distance of 36, a fourth position would be 108, past the end, so only three come back for five
// objects.
test.each<[string, Partial<OnPathOptions>, boolean, number, number[]]>([
  ['spread to both ends', {}, false, 3, [0, 50, 100]],
  ['one alone in the middle of the rest', { offset: 0.5 }, false, 1, [75]],
  ['all round', { offset: 0.1 }, true, 4, [10, 35, 60, 85]],
  ['as far as there is room', { spacing: 'distance', distance: 36 }, false, 5, [0, 36, 72]],
  ['once round at most', { spacing: 'distance', distance: 30 }, true, 5, [0, 30, 60, 90]],
  ['at least a little apart', { spacing: 'distance', distance: 0 }, false, 2, [0, 0.01]],
])('positions: %s', (_, options, closed, count, positions) => {
  expect(onPathPositions(options, 100, closed, count)).toEqual(positions);
});

test('distances run along curves, round closed ones', () => {
  // A circle of diameter 200 around (100, 100), so its circumference is 200π.
  const circle = arcLengthSampler(ellipseAnchors(0, 0, 200, 200), true);
  expect(circle.length / (200 * Math.PI)).toBeCloseTo(1, 3);
  // Live corners are followed as they are drawn.
  const round = { ...makeAnchor(100, 0), corner: { r: 20, type: 'round' as const } };
  // The corner radius of 20 shortens both sides from 100 to 80, and the quarter circle between
  // them adds 20 · π / 2 = 10π.
  const bent = drawnPathSampler({ anchors: [makeAnchor(0, 0), round, makeAnchor(100, 100)], closed: false });
  expect(bent.length).toBeCloseTo(160 + 10 * Math.PI, 1);
  // 1.3 and -0.2 lie outside one turn and must wrap round the closed path.
  for (const part of [0, 0.1, 0.6, 1.3, -0.2]) {
    const { x, y, angle } = circle.at(part * circle.length);
    expect(Math.hypot(x - 100, y - 100)).toBeCloseTo(100, 0);
    // The direction of travel is at right angles to the radius, so their dot product is zero.
    expect(Math.cos(angle) * (x - 100) + Math.sin(angle) * (y - 100)).toBeCloseTo(0, 0);
    // `nearest` may differ from `part` by whole turns: 0.3 for 1.3 gives -1, which rounding
    // removes.
    const turns = circle.nearest(x, y).s / circle.length - part;
    expect(turns - Math.round(turns)).toBeCloseTo(0, 3);
  }
});

test('objects stand on either side of the path, in its direction or upright', () => {
  attach({ align: 'above' });
  expect(group().children).toEqual(['line', 'a', 'b', 'c']);
  expect(boxes()).toEqual([
    [-10, 90, 20, 10],
    [40, 90, 20, 10],
    [90, 90, 20, 10],
  ]);
  // The path now runs down the page. A rectangle turned by 90 degrees is 10 wide and 20 high, and
  // the side that was above the line is now to its right, from x = 0 to 10.
  change(() => doc.update('line', { anchors: [makeAnchor(0, 100), makeAnchor(0, 200)] }));
  expect(boxes()[0]).toEqual([0, 90, 10, 20]);
  // Upright objects stand with their bottom edge at the path point, so 200 gives y = 190.
  // Reversing gives the lowest object, `a`, the last position while the boxes stay in paint order.
  change(() => doc.update(id, { live: { ...group().live, rotate: false, reverse: true } }));
  expect(boxes()).toEqual([
    [-10, 190, 20, 10],
    [-10, 140, 20, 10],
    [-10, 90, 20, 10],
  ]);
});

// The last matrix maps (x, y) to (2y + 5, 2x + 5); its determinant of -4 means that it mirrors as
// well as doubles.
test.each<[string, Matrix]>([
  ['turned', rotateMatrix(30, 20, 50)],
  ['mirrored', scaleMatrix(-1, 1, 70)],
  ['mirrored, turned and doubled', [0, 2, 2, 0, 5, 5]],
])('what is drawn goes through the same matrix as the group: %s', (_, matrix) => {
  // These options depend on side, rotation and scale, so each has to survive the matrix: doubling,
  // for example, must put the objects 60 apart.
  attach({ align: 'above', angle: 20, spacing: 'distance', distance: 30 });
  // Compares single corners, because bounding boxes would not show a flipped or wrongly turned
  // rectangle.
  const corners = () =>
    shown().map(({ item }) =>
      (item as Node & { anchors: { x: number; y: number }[] }).anchors.map(({ x, y }) => ({ x, y })),
    );
  const before = corners();
  change(() => transformNodes(doc, [id], matrix));
  for (const [i, points] of corners().entries())
    for (const [k, { x, y }] of points.entries()) {
      const wanted = applyMatrix(matrix, before[i][k].x, before[i][k].y);
      expect(Math.hypot(x - wanted.x, y - wanted.y)).toBeLessThan(1e-6);
    }
});

test('released objects stay where they are shown; without a path they never left', () => {
  // At a distance of 80 only positions 0 and 80 fit, so `c` is not drawn and `before` has two
  // boxes. On release `c` stays at its stored place, (50, 0).
  attach({ spacing: 'distance', distance: 80 });
  const before = boxes();
  expect(change(() => dissolve(doc, [id]))).toEqual(['line', 'a', 'b', 'c']);
  const released = doc
    .children('layer')
    .slice(1)
    .map(node => geometricBounds(doc, node)!);
  expect(released.slice(0, 2).map(({ x, y }) => [x, y])).toEqual(before.map(([x, y]) => [x, y]));
  expect(released[2]).toMatchObject({ x: 50, y: 0 });
  // Brings the group back under the same `id`, so that its path can be removed.
  doc.undo();
  change(() => doc.remove('line'));
  expect(generateLive(doc, group()).items.map(item => item.id)).toEqual(['a', 'b', 'c']);
});

test('a text is pointed at and written where it shows', () => {
  doc = drawing(createText('Ada', 0, 0, { id: 'name' }), line('down', [0, 0], [0, 100]));
  const editor = new Editor(doc, new Preferences(null));
  change(() => attachToPath(editor, ['name', 'down'], 'down'));
  const { transform } = shownText(doc, doc.get('name') as TextNode);
  // `toEqual` distinguishes -0 from 0, and adding 0 turns the first into the second.
  expect(transform.slice(0, 4).map(part => Math.round(part) + 0)).toEqual([0, 1, -1, 0]);
});

test('a chair at a table is outlined where it shows, and its points where they are moved', () => {
  attach();
  const lefts = (editable?: boolean) =>
    ['a', 'b', 'c'].map(each => {
      const [leaf] = highlightLeaves(doc, doc.get(each)!, editable);
      return Math.round(geometricBounds(doc, leaf)!.x);
    });
  expect(lefts()).toEqual(boxes().map(([x]) => x));
  // Editable outlines follow the stored objects, hence the x values from `beforeEach`.
  expect(lefts(true)).toEqual([300, 0, 50]);
});

test('the key object leads, else the longest open path', () => {
  const nodes = [
    line('short', [0, 0], [5, 0]),
    line('long', [0, 0], [50, 0]),
    rectPath('box', 0, 0, 900, 900),
  ];
  const ids = nodes.map(node => node.id);
  // `box` has a perimeter of 3600 but loses to `long`, of length 50, because open paths come
  // first; it wins only alone or as the key object.
  const pick = (key: string | null, among = ids) => pickAttachPath(drawing(...nodes), among, key);
  expect([pick('short'), pick(null), pick(null, ['box']), pick('box'), pick(null, [])]).toEqual([
    'short',
    'long',
    'box',
    'box',
    null,
  ]);
});
