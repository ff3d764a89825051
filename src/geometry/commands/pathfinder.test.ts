/*
 * Exercises the Pathfinder operations on small drawings with known coordinates, using the real
 * geometry engine. A drawing is built, objects are selected, the combination is computed
 * asynchronously, and its result is then placed in the document within a transaction. Some tests
 * stop before placing and inspect the computed items instead. The checks cover anchor counts, the
 * source each look comes from, groups, clipping and live artwork, and the removal of redundant
 * points.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { createGroup, createPath, createText } from '../../core/document/create-node';
import type { Node, PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import type { StyledSubpaths } from '../../core/document/styled-outlines';
import { Editor } from '../../core/editor/editor';
import { makeAnchor, reverseAnchors, signedArea, transformAnchors } from '../../core/geometry/curves';
import { rotateMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { registerLiveKind } from '../../core/live/live-kinds';
import { awaitForArtwork } from '../../core/live/settled-artwork';
import { textOutlineHook } from '../../core/live/styled-subpaths';
import type { PathfinderKind } from '../../engines/geometry/pathfinder-operations';
import { generateInterlace } from '../../live/interlace/interlace-artwork';
import { combineSelection, placeCombined } from './pathfinder';
import { PATHFINDER_DEFAULTS, type PathfinderOptions } from './pathfinder-kinds';
import { removeRedundantPoints } from './redundant-points';

// The engine must be loaded before the first operation runs, so the tests wait for it here.
beforeAll(loadEngineFromDisk);

const solid = (color: string) => ({ type: 'solid', color }) as const;
const [red, blue] = [solid('#ff0000'), solid('#0000ff')];
/**
 * A 40 by 40 square with its corner at x, y. It is red unless the extra attributes say otherwise,
 * so two plain squares have the same color, which matters for merge.
 */
const rect = (id: string, x: number, y: number, extra: Partial<PathNode> = {}) =>
  rectPath(id, x, y, 40, 40, { fill: red, ...extra });
/**
 * Takes a center and a radius and converts them to the corner and size of the enclosing box, so a
 * circle at 20, 0 with radius 20 starts at 0, -20 and is 40 wide.
 */
const circle = (id: string, x: number, y: number, r: number) =>
  createPath(ellipseAnchors(x - r, y - r, 2 * r, 2 * r), true, { fill: blue, stroke: null }, { id });
/**
 * Centered on the origin, so turning it moves the anchors along the same circle without shifting
 * the outline.
 */
const turnedCircle = (id: string, r: number, degrees: number) => {
  const circled = circle(id, 0, 0, r);
  return { ...circled, anchors: transformAnchors(circled.anchors, rotateMatrix(degrees)) };
};

/** Runs an operation over nodes and answers the nodes that take their place, a group followed by its pieces. */
async function run(kind: PathfinderKind, nodes: Node[], options: Partial<PathfinderOptions> = {}) {
  const doc = drawing(...nodes);
  const editor = new Editor(doc, new Preferences(null));
  // Selects the given nodes themselves, so the operation works on just these.
  editor.select(nodes.map(({ id }) => id));
  // The options of a test are laid over the defaults, so it names only what it changes.
  const combined = await combineSelection(editor, kind, { ...PATHFINDER_DEFAULTS, ...options });
  // The asynchronous part is finished before the transaction opens, and the callback only places
  // the result.
  doc.transact(kind, () => placeCombined(doc, combined));
  // Reads the layer in document order with each node before its descendants, which is why a group
  // comes first in the expected lists.
  return doc.children('layer').flatMap(node => [node, ...doc.descendants(node.id)]);
}

/**
 * Paths become their number of anchors and other nodes their type, so a whole result fits in a
 * short list such as group, 6, 4, 6.
 */
const count = (node: Node) => (node.type === 'path' ? node.anchors.length : node.type);

test('results have the anchors that a careful person would set', async () => {
  // The squares overlap from 20 to 40 both ways. Their union keeps three corners of each and gains
  // two crossings, which makes 8. Taking one from the other leaves three corners, two crossings
  // and one corner of the other square, which makes 6.
  const squares = [rect('a', 0, 0), rect('b', 20, 20)];
  // The centers are 20 apart with radius 20. The union has three outer extremes of each circle and
  // two crossings, so 8 anchors; the intersection has the two crossings and the extremes at x 0
  // and x 20, so 4.
  const circles = [circle('a', 0, 0, 20), circle('b', 20, 0, 20)];
  // Each case gives the operation, its shapes and the expected counts. The default precision is
  // 0.028, so a gap or overlap of 0.01 counts as touching: squares at 0 and 40.01 unite without a
  // seam, and an overlap starting at 39.99 leaves no sliver when divided.
  const cases: [PathfinderKind, Node[], unknown[]][] = [
    ['unite', squares, [8]],
    ['minusFront', squares, [6]],
    ['minusBack', squares, [6]],
    ['intersect', squares, [4]],
    ['exclude', squares, ['compound', 6, 6]],
    ['divide', squares, ['group', 6, 4, 6]],
    ['trim', squares, ['group', 6, 4]],
    ['merge', squares, ['group', 8]],
    ['crop', squares, ['group', 4]],
    // Two crossings, and the extremes that are still to be seen.
    ['unite', circles, [8]],
    ['intersect', circles, [4]],
    // What is no farther apart than the precision is one.
    ['unite', [circle('a', 0, 0, 50), turnedCircle('b', 50, 10)], [4]],
    ['unite', [rect('a', 0, 0), rect('b', 40.01, 0)], [4]],
    ['unite', [rect('a', 0, 0), rect('b', 40.01, 10)], [8]],
    ['divide', [rect('a', 0, 0), rect('b', 39.99, 10)], ['group', 4, 4]],
    // Nothing is left of where level sides met, and a hole stays a hole.
    ['unite', [rect('a', 0, 0), rect('b', 40, 0)], [4]],
    ['minusFront', [rect('a', 0, 0), circle('b', 20, 20, 10)], ['compound', 4, 4]],
  ];
  // The kind stands on both sides of the comparison so that a failure shows which operation it
  // came from.
  for (const [kind, nodes, expected] of cases)
    expect([kind, ...(await run(kind, nodes)).map(count)]).toEqual([kind, ...expected]);
});

test('a shape without a fill hides nothing of those beneath it', async () => {
  // The ring spans x 25 to 55, so it lies partly over the square, which ends at 40, and partly
  // outside it.
  const ring = { ...circle('b', 40, 20, 15), fill: null, stroke: blue };
  // Skips the group and keeps the opacity as a mark of origin: 0.4 comes from the square, 1 from
  // the ring.
  const pieces = async (kind: PathfinderKind) =>
    (await run(kind, [rect('a', 0, 0, { opacity: 0.4 }), ring]))
      .slice(1)
      .map(({ fill, stroke, opacity }) => [fill, stroke, opacity]);
  // The overlap takes the look of the square, because the ring on top of it has no fill to show
  // there. Only the part outside the square falls to the ring.
  expect(await pieces('divide')).toEqual([
    [red, null, 0.4],
    [red, null, 0.4],
    [null, blue, 1],
  ]);
  // Pieces of an unfilled path are dropped by these two operations, and the square comes out whole
  // since the ring cuts nothing from it.
  for (const kind of ['trim', 'merge'] as const) expect(await pieces(kind)).toEqual([[red, null, 0.4]]);
});

test('what stands in one selected group is one operand', async () => {
  // Three separate squares, starting at 0, 50 and 100 with gaps of 10 between them.
  const word = ['r', 'o', 'g'].map((id, i) => rect(id, 50 * i, 0));
  // Crosses all three squares between y 10 and 20.
  const bar = rectPath('bar', 0, 10, 140, 10);
  const doc = drawing([createGroup([], { id: 'word' }), ...word], bar);
  const editor = new Editor(doc, new Preferences(null));
  const parts = async (kind: PathfinderKind, ...ids: string[]) => {
    editor.select(ids);
    const [{ descendants }] = (await combineSelection(editor, kind, PATHFINDER_DEFAULTS)).items;
    return descendants.length;
  };
  // The bar splits each of the three squares into a part above and a part below, so 3 times 2
  // pieces remain.
  expect(await parts('minusFront', 'word', 'bar')).toBe(6);
  // The squares do not overlap one another, so an intersection of four separate operands would be
  // empty. Taken as one, the group leaves a piece of the bar in each square.
  expect(await parts('intersect', 'word', 'bar')).toBe(3);
  // Selected alone, the group still gives a result: nothing overlaps, so all three squares remain.
  expect(await parts('exclude', 'word')).toBe(3);
});

test('of what is clipped, only the part that is seen takes part', async () => {
  // Covers x 20 to 60, so of the square from 0 to 40 only the part from 20 to 40 is seen.
  const mask = rectPath('mask', 20, 0, 40, 40, { fill: blue });
  const merged = async (...others: Node[]) => {
    const clip = [createGroup([], { id: 'clip', clip: true }), ...others, rect('a', 0, 0), mask];
    // The clip group sits inside another group and only the outer one is selected, so the clipping
    // has to be found further down.
    const doc = drawing(rect('b', 100, 0), [createGroup([], { id: 'outer' }), clip]);
    const editor = new Editor(doc, new Preferences(null));
    editor.select(['outer', 'b']);
    const combined = await combineSelection(editor, 'merge', PATHFINDER_DEFAULTS);
    // The first id returned is that of the group that holds the merged pieces.
    const [id] = doc.transact('Merge', () => placeCombined(doc, combined));
    const pieces = doc.children(id).map(piece => geometricBounds(doc, piece));
    // Both squares are red but stay two pieces because they do not touch. The clipped one is 20
    // wide instead of 40, and the other comes first as it lies lower in the document.
    expect(pieces).toMatchObject([
      { x: 100, w: 40 },
      { x: 20, w: 20 },
    ]);
    // Collects the children of the clip groups that are still left under the outer group.
    return doc
      .descendants('outer')
      .flatMap(node => (node.type === 'group' && node.clip ? [node.children] : []));
  };
  // With its only clipped square used up, the clip group is gone as well.
  expect(await merged()).toEqual([]);
  // What else is clipped stays so.
  expect(await merged(rect('photo', 0, 0, { locked: true }))).toEqual([['photo', 'mask']]);
});

test('Divide leaves the line of a clipping path above what it clipped', async () => {
  const mask = rectPath('mask', 20, 0, 40, 40, { fill: red, stroke: blue, strokeWidth: 3 });
  const clip = [
    createGroup([], { id: 'clip', clip: true }),
    rect('a', 0, 0),
    rect('b', 30, 0),
    mask,
  ] as const;
  const doc = drawing([...clip]);
  const editor = new Editor(doc, new Preferences(null));
  editor.select(['clip']);
  const combined = await combineSelection(editor, 'divide', PATHFINDER_DEFAULTS);
  // The second id is the path that carries the stroke of the mask; the pieces come before it.
  const [, line] = doc.transact('Divide', () => placeCombined(doc, combined));
  expect(doc.get(line)).toMatchObject({ fill: null, stroke: blue, strokeWidth: 3 });
  // The line keeps the full outline of the mask from 20 to 60, not just the parts where something
  // was clipped.
  expect(geometricBounds(doc, doc.get(line)!)).toMatchObject({ x: 20, w: 40 });
});

test('what is woven keeps its crossings when it is merged alone', async () => {
  registerLiveKind('interlace', { joinsWith: 'children', generate: generateInterlace });
  // The zone reaches from x 15 to 45 and encloses the overlap from 20 to 40. Its order puts the
  // red square above the blue one there, the reverse of the document order.
  const zone = {
    subpaths: [{ anchors: rectPath('', 15, -5, 30, 50).anchors, closed: true }],
    order: ['b', 'a'],
  };
  const group = createGroup([], { id: 'woven', live: { kind: 'interlace', zones: [zone] } });
  const doc = drawing([group, rect('a', 0, 0), rect('b', 20, 0, { fill: blue })]);
  const editor = new Editor(doc, new Preferences(null));
  editor.select(['woven']);
  const { items } = await combineSelection(editor, 'merge', PATHFINDER_DEFAULTS);
  const pieces = items.flatMap(({ node, descendants }) => [node, ...descendants]);
  const widthOf = ({ color }: typeof red) =>
    geometricBounds(
      doc,
      pieces.find(({ fill }) => fill?.type === 'solid' && fill.color === color),
    )?.w;
  // Red keeps its full 40 and blue loses the 20 that red covers. Had the crossing been ignored,
  // blue would lie on top and the widths would be swapped.
  expect([red, blue].map(widthOf)).toEqual([40, 20].map(w => expect.closeTo(w, 1)));
});

test('letters that clip do so also where their outlines have yet to come', async () => {
  const letters = createText('O', 0, 0, { id: 'letters' });
  const { anchors } = rect('o', 10, 0);
  const outline = { style: letters, subpaths: [{ anchors, closed: true }], source: letters.id };
  let items: StyledSubpaths[] | undefined;
  // Mimics outlines that load late: while there are none, a call answers undefined and registers a
  // promise that supplies them. The operation must wait and ask again to see the clipping shape.
  textOutlineHook.text = () => {
    if (!items) awaitForArtwork(Promise.resolve().then(() => (items = [outline])));
    return items;
  };
  const doc = drawing(rect('b', 100, 0), [
    createGroup([], { id: 'clip', clip: true }),
    rect('a', 0, 0),
    letters,
  ]);
  const editor = new Editor(doc, new Preferences(null));
  editor.select(['clip', 'b']);
  const { items: united } = await combineSelection(editor, 'unite', PATHFINDER_DEFAULTS);
  // The hook is shared module state, so it is cleared before later tests can meet it.
  textOutlineHook.text = null;
  // The outline starts at 10 and the square ends at 40, so the clipped part is 30 wide.
  expect(united[0].descendants.map(piece => geometricBounds(doc, piece))).toMatchObject([
    { x: 100, w: 40 },
    { x: 10, w: 30 },
  ]);
});

test('pieces run in one direction, whichever way their shapes were drawn', async () => {
  const other = rect('b', 20, 20);
  // Reverses only this square, so the operands start out with different directions.
  other.anchors = reverseAnchors(other.anchors);
  for (const kind of ['divide', 'trim'] as const) {
    const [, ...pieces] = (await run(kind, [rect('a', 0, 0), other, circle('c', 20, 20, 15)])) as PathNode[];
    // The sign of the area tells the direction of an outline, so a single distinct sign means that
    // all pieces run the same way.
    expect(new Set(pieces.map(({ anchors }) => Math.sign(signedArea(anchors)))).size).toBe(1);
  }
});

describe('looks', () => {
  // Has both a fill and a stroke in different colors, which shows which of the two an operation
  // carries over.
  const named = rect('b', 20, 20, { name: 'Front', fill: blue, stroke: red, opacity: 0.5 });
  const looks = async (kind: PathfinderKind, nodes: Node[], options?: Partial<PathfinderOptions>) =>
    (await run(kind, nodes, options)).map(({ fill, stroke, strokeWidth }) => [fill, stroke, strokeWidth]);

  test('one shape takes after its owner, pieces after theirs', async () => {
    const [united] = await run('unite', [rect('a', 0, 0), named]);
    // The united path takes its name and whole look from the upper square.
    expect(united).toMatchObject({ name: 'Front', fill: blue, stroke: red, opacity: 0.5 });
    const [, ...trimmed] = await looks('trim', [rect('a', 0, 0), named]);
    // Trimmed pieces keep their fill but lose the stroke. The width stays at 1, since only the
    // stroke itself is cleared.
    expect(trimmed).toEqual([
      [red, null, 1],
      [blue, null, 1],
    ]);
    const [, ...lines] = await looks('outline', [rect('a', 0, 0), named]);
    // Outline turns the fill into a stroke of width 0, so the upper square gives blue lines
    // although its own stroke is red. The looks are turned into strings because a set compares
    // objects by identity.
    expect(new Set(lines.map(line => JSON.stringify(line)))).toEqual(
      new Set([red, blue].map(color => JSON.stringify([null, color, 0]))),
    );
  });

  test('a gradient runs on from piece to piece', async () => {
    const fill = { type: 'linear', angle: 0, stops: [] } as unknown as PathNode['fill'];
    const [, ...pieces] = await run('divide', [rect('a', 0, 0), rect('b', 20, 20, { fill })]);
    // Both pieces of the upper square keep the span 20 to 60 of the whole shape. Measured on each
    // piece anew, the gradient would start over at the cut.
    const placed = expect.objectContaining({ x1: 20, x2: 60 });
    expect(pieces.map(piece => piece.fill)).toEqual([red, placed, placed]);
  });

  test('a shape without paint hides nothing', async () => {
    const bare = rect('b', 20, 20, { fill: null });
    const [united] = await run('unite', [rect('a', 0, 0), bare]);
    // The bare square lies on top, but a shape without visible paint is passed over when the owner
    // of the look is chosen.
    expect(united).toMatchObject({ fill: red });
  });

  test('what has no paint goes when the options say so', async () => {
    const bare = rect('b', 20, 20, { fill: null });
    // A group and three pieces. With the option set, only the part of the bare square outside the
    // red one goes, since the overlap belongs to the red square.
    expect(await run('divide', [rect('a', 0, 0), bare])).toHaveLength(4);
    expect(await run('divide', [rect('a', 0, 0), bare], { removeUnpainted: true })).toHaveLength(3);
  });

  test('Merge joins what has one color', async () => {
    const row = [rect('a', 0, 0), rect('b', 20, 0, { fill: blue }), rect('c', 0, 20)];
    // The upper red square covers part of the blue one, and what is still seen of the lower red
    // square joins it into one piece. The undefined fill is that of the group.
    expect((await run('merge', row)).map(({ fill }) => fill)).toEqual([undefined, blue, red]);
  });
});

test('live corners stay round in the result', async () => {
  const round = rect('a', 0, 0);
  // Rounds only the first corner and leaves the other three sharp.
  round.anchors = round.anchors.map((anchor, i) =>
    i ? anchor : { ...anchor, corner: { r: 4, type: 'round' } },
  );
  const [united] = (await run('unite', [round, rect('b', 20, 20)])) as PathNode[];
  // Two overlapping squares unite to 8 anchors, and the round corner needs two where a sharp one
  // has one, which gives 9. The rounding is now part of the outline, so no anchor may still carry
  // a live corner.
  expect(united.anchors).toHaveLength(9);
  expect(united.anchors.some(({ corner }) => corner)).toBe(false);
});

test('an open line cuts and is gone', async () => {
  // Runs past both sides of the square, from -5 to 50, so it cuts all the way through and leaves
  // two halves with four corners each.
  const line = createPath([makeAnchor(-5, 20), makeAnchor(50, 20)], false, { fill: null }, { id: 'line' });
  expect((await run('divide', [rect('a', 0, 0), line])).map(count)).toEqual(['group', 4, 4]);
});

test('points that a straight line needs no more are taken out', () => {
  const points = (...places: [number, number][]) => places.map(([x, y]) => makeAnchor(x, y));
  const bent = points([0, 0], [5, 0], [10, 0]);
  // All three places lie on one line, yet this one changed value is enough for the middle point to
  // be kept.
  bent[1].ox = 6;
  expect(removeRedundantPoints(bent, false)).toHaveLength(3);
  expect(removeRedundantPoints(points([0, 0], [5, 0], [10, 0]), false)).toHaveLength(2);
  // The last point repeats the first. In a closed outline the duplicate is dropped, which leaves
  // the three real corners.
  const triangle = points([0, 0], [10, 0], [0, 10], [0, 0]);
  expect(removeRedundantPoints(triangle, true)).toEqual(triangle.slice(0, 3));
  // The redundant point comes first in the list, so its neighbors are the second and the last
  // point. The check has to wrap around the end of a closed outline to find that 5, 0 lies between
  // 0, 0 and 10, 0.
  expect(removeRedundantPoints(points([5, 0], [10, 0], [10, 10], [0, 10], [0, 0]), true)).toHaveLength(4);
});
