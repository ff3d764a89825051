import { afterEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { deepEqual } from '../../base/equal';
import { createCompound, createGroup, createImage, createPath } from '../../core/document/create-node';
import type { Node, PathNode } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import { makeEffect } from '../../core/live/effect-types';
import { geometryBusy } from '../geometry-busy';
import { installGeometryFeatures } from '../install';

let hand: Hand;
afterEach(() => hand.close());

const red = { type: 'solid', color: '#ff0000' } as const;
const blue = { type: 'solid', color: '#0000ff' } as const;

const line = (id: string, ...points: [number, number][]) =>
  createPath(
    points.map(([x, y]) => makeAnchor(x, y)),
    false,
    { fill: null },
    { id },
  );

async function begin(tool: string, ...nodes: Parameters<typeof drawing>): Promise<void> {
  hand = await startHand(drawing(...nodes), installGeometryFeatures);
  hand.app.setTool(tool);
}

/** Waits until a stroke has become so many undo steps. */
const stepsAre = (...labels: string[]) => expect.poll(() => hand.steps()).toEqual(labels);
const layer = () => hand.editor.doc.children('layer');
const boxes = (nodes: readonly Node[]) =>
  nodes.map(({ id }) => {
    const { x, y, w, h } = hand.editor.nodeBounds(id)!;
    return [x, y, w, h].map(Math.round).join(' ');
  });

describe('Shape Builder', () => {
  const a = rectPath('a', 0, 0, 100, 100, { fill: red });
  const other = rectPath('other', 20, 40, 60, 20, { fill: null });
  const b = rectPath('b', 50, 0, 100, 100, { fill: blue });
  const c = rectPath('c', 300, 0, 50, 50);

  async function select(...ids: string[]): Promise<void> {
    await begin('shape-builder', a, other, b, c);
    hand.editor.select(ids);
    await regionsAreKnown();
  }

  const regionsAreKnown = () =>
    expect.poll(() => (hand.app.tool as unknown as { known: unknown }).known).toBeTruthy();

  test('merges what a drag passes, in the look of the first; all else stays where it is', async () => {
    await select('a', 'b', 'c');
    hand.drag([
      [10, 10],
      [75, 10],
    ]);
    await stepsAre('Shape Builder Merge');
    expect(boxes(layer())).toEqual(['20 40 60 20', '100 0 50 100', '0 0 100 100', '300 0 50 50']);
    expect(layer().map(({ fill }) => fill)).toEqual([null, blue, red, c.fill]);
    expect(hand.editor.topSelection()).toHaveLength(3);
    expect(hand.editor.doc.get('c')).toBeTruthy();
  });

  test('leaves the color that is seen through unfilled shapes, and gives it to what is merged there', async () => {
    const outline = { fill: null, stroke: blue };
    await begin(
      'shape-builder',
      { ...a, opacity: 0.4 },
      rectPath('l', 0, 0, 60, 100, outline),
      rectPath('r', 40, 0, 60, 100, outline),
    );
    hand.editor.select(['a', 'l', 'r']);
    await regionsAreKnown();
    hand.click([20, 50]);
    await stepsAre('Shape Builder Merge');
    expect(boxes(layer())).toEqual(['40 0 60 100', '40 0 20 100', '0 0 40 100', '40 0 60 100']);
    expect(layer().map(({ fill, opacity }) => [fill, opacity])).toEqual([
      [red, 0.4],
      [null, 1],
      [red, 0.4],
      [null, 1],
    ]);
  });

  test('takes regions away with Alt', async () => {
    await select('a', 'b');
    hand.click([75, 10], { alt: true });
    await stepsAre('Shape Builder Delete');
    expect(boxes(layer())).toEqual(['0 0 50 100', '20 40 60 20', '100 0 50 100', '300 0 50 50']);
  });

  test('leaves shapes alone that somebody else has changed meanwhile', async () => {
    await select('a', 'b');
    hand.click([75, 10], { alt: true });
    for (let i = 0; i < 100 && !geometryBusy(); i++) await null;
    expect(geometryBusy()).toBe(true);
    const { doc } = hand.editor;
    doc.transact('Fade', () => doc.update('a', { opacity: 0.5 }));
    await expect.poll(() => geometryBusy()).toBe(false);
    await stepsAre('Fade');
  });

  test('leaves all else of a mirrored face whose eye is clicked', async () => {
    const face = createGroup([], { id: 'face', effects: [makeEffect('hardMix')!] });
    await begin('shape-builder', [face, a, rectPath('eye', 300, 0, 20, 20)], b);
    hand.editor.select(['face']);
    await regionsAreKnown();
    hand.click([310, 10]);
    await stepsAre('Shape Builder Merge');
    expect(boxes(layer())).toEqual(['0 0 100 100', '300 0 20 20', '50 0 100 100']);
  });

  test('leaves no trace of a drag that Escape ends', async () => {
    await select('a', 'b');
    hand.press([10, 10]);
    hand.move([75, 10]);
    expect(hand.key('Escape')).toBe(true);
    hand.release([120, 10]);
    hand.click([500, 300]);
    hand.drag([
      [10, 10],
      [75, 10],
    ]);
    await stepsAre('Shape Builder Merge');
  });
});

test('Knife cuts what has an area, in its place, and a mask without letting go of what it clips', async () => {
  const group = createGroup([], { id: 'group', clip: true });
  const clipped = [group, rectPath('inner', 0, 100, 100, 40), rectPath('mask', 10, 110, 80, 20)];
  await begin('knife', rectPath('a', 0, 0, 100, 100, { fill: red }), line('l', [0, 50], [100, 50]), clipped);
  hand.drag([
    [50, -10],
    [50, 200],
  ]);
  await stepsAre('Knife');
  expect(boxes(layer())).toEqual(['0 0 50 100', '50 0 50 100', '0 50 100 0', '10 110 80 20']);
  expect(boxes(hand.editor.doc.children('group'))).toEqual(['0 100 50 40', '50 100 50 40', '10 110 80 20']);
  hand.editor.clearSelection();
  hand.drag([
    [200, 0],
    [200, 200],
  ]);
  await new Promise(resolve => setTimeout(resolve));
  expect(hand.steps()).toEqual(['Knife']);
});

test('a live compound shape is cut as it is seen', async () => {
  await begin('knife', rectPath('a', 0, 0, 100, 100), rectPath('b', 50, 0, 100, 100));
  hand.editor.select(['a', 'b']);
  await hand.app.commands.run('pathfinder.makeCompoundShape', { kind: 'unite' });
  hand.editor.clearSelection();
  hand.drag([
    [75, -10],
    [75, 110],
  ]);
  await stepsAre('Make Compound Shape', 'Knife');
  expect(boxes(layer())).toEqual(['0 0 75 100', '75 0 75 100']);
});

test('what a live group shows besides the shapes that are cut stays', async () => {
  const mix = (id: string) => createGroup([], { id, effects: [makeEffect('hardMix')!] });
  await begin(
    'knife',
    [
      mix('drawn'),
      rectPath('a', 0, 0, 100, 100),
      rectPath('b', 50, 0, 90, 100),
      line('l', [0, 90], [150, 90]),
    ],
    [mix('photos'), rectPath('c', 0, 0, 100, 100), createImage('', 50, 50, undefined, { id: 'photo' })],
  );
  hand.drag([
    [75, -10],
    [75, 110],
  ]);
  await stepsAre('Knife');
  expect(boxes(layer())).toContain('0 90 150 0');
  expect(hand.editor.doc.get('drawn')?.type).not.toBe('group');
  expect(hand.editor.doc.get('photos')).toMatchObject({ children: ['c', 'photo'] });
});

describe('Eraser', () => {
  test('takes away a rectangle, whole shapes and parts of lines', async () => {
    await begin(
      'eraser',
      rectPath('a', 0, 0, 100, 100),
      rectPath('b', 20, 20, 20, 20),
      line('l', [0, 30], [300, 30]),
    );
    hand.drag(
      [
        [10, 10],
        [60, 60],
      ],
      { alt: true },
    );
    await stepsAre('Erase');
    expect(boxes(layer())).toEqual(['0 0 100 100', '0 30 10 0', '60 30 240 0']);
    expect(layer()[0].type).toBe('compound');
    expect(hand.editor.hasSelection()).toBe(false);
  });

  test('takes a piece out of an unfilled frame, and draws no lines within it', async () => {
    const frame = { fill: null, stroke: red, strokeWidth: 2 };
    await begin('eraser', rectPath('a', 0, 0, 100, 100, frame), rectPath('b', 0, 0, 300, 300, frame));
    hand.drag([
      [50, 50],
      [50, 150],
    ]);
    await stepsAre('Erase');
    const [cut, whole] = layer() as PathNode[];
    expect(layer()).toHaveLength(2);
    expect([cut.closed, cut.anchors.length, whole.closed]).toEqual([false, 6, true]);
    const [first, last] = [cut.anchors[0], cut.anchors[5]].map(({ x, y }) => [Math.round(x), Math.round(y)]);
    expect([first, last]).toEqual([
      [45, 100],
      [55, 100],
    ]);
  });

  test('takes pieces out of the lines of an unfilled compound path, which stays one object', async () => {
    const rings = [
      rectPath('a', 0, 0, 100, 100),
      rectPath('b', 20, 20, 60, 60),
      line('c', [0, 200], [100, 200]),
    ];
    const frame = { fill: null, stroke: red, strokeWidth: 2 };
    await begin('eraser', [createCompound([], frame, { id: 'rings' }), ...rings]);
    hand.drag([
      [50, 70],
      [50, 90],
    ]);
    await stepsAre('Erase');
    const [{ id }] = layer();
    const lines = hand.editor.doc.children(id) as PathNode[];
    expect(lines.map(({ closed, anchors }) => [closed, anchors.length])).toEqual([
      [true, 4],
      [false, 6],
      [false, 2],
    ]);
  });

  test('leaves the widths of lines in live groups as they were drawn', async () => {
    const widthProfile = [
      { t: 0, l: 1, r: 1 },
      { t: 1, l: 0, r: 0 },
    ];
    const face = createGroup([], { id: 'face', effects: [makeEffect('hardMix')!] });
    const brow = { ...line('brow', [0, 0], [100, 0]), stroke: red, strokeWidth: 4, widthProfile };
    await begin('eraser', [face, brow, rectPath('eye', 300, 0, 20, 20)]);
    hand.drag([
      [50, -20],
      [50, 20],
    ]);
    await stepsAre('Erase');
    const [left, right] = layer().filter(({ stroke }) => deepEqual(stroke, red));
    expect([left.widthProfile?.at(-1)?.l, right.widthProfile?.[0].l]).toEqual([
      expect.closeTo(0.55, 1),
      expect.closeTo(0.45, 1),
    ]);
  });

  test('keeps to the selection, and what it misses stays selected', async () => {
    await begin(
      'eraser',
      rectPath('a', 0, 0, 100, 100),
      rectPath('b', 0, 200, 100, 100),
      rectPath('c', 0, 0, 100, 100),
    );
    hand.editor.select(['a', 'b']);
    hand.drag([
      [50, -20],
      [50, 50],
      [50, 120],
    ]);
    await stepsAre('Erase');
    expect(boxes(layer())).toEqual(['0 0 45 100', '55 0 45 100', '0 200 100 100', '0 0 100 100']);
    expect(hand.editor.selectedNodes()).toEqual(layer().slice(0, 3));
  });

  test('loses no stroke that is drawn while the engine works', async () => {
    await begin('eraser', rectPath('a', 0, 0, 300, 100));
    for (const x of [50, 150, 250])
      hand.drag([
        [x, -20],
        [x, 120],
      ]);
    await stepsAre('Erase', 'Erase', 'Erase');
    expect(layer()).toHaveLength(4);
  });

  test('waits for another gesture to end, and joins no other undo step', async () => {
    await begin('eraser', rectPath('a', 0, 0, 100, 100), rectPath('b', 0, 200, 100, 100));
    hand.drag([
      [50, -20],
      [50, 120],
    ]);
    const tx = hand.editor.doc.begin('Move');
    hand.editor.doc.update('b', { name: 'moved' });
    await expect.poll(() => document.body.classList.contains('geom-busy')).toBe(false);
    tx.cancel();
    await stepsAre('Erase');
    expect(layer()).toHaveLength(3);
  });
});

test('Merge Brush melts into unstroked shapes of its color, and into no others', async () => {
  const stroked = rectPath('stroked', 0, 0, 100, 100, { fill: red, stroke: blue, strokeWidth: 2 });
  await begin('merge-brush', stroked, rectPath('red', 0, 0, 100, 100, { fill: red, name: 'Red' }));
  hand.editor.setStyle({ stroke: red });
  hand.drag([
    [50, 50],
    [200, 50],
  ]);
  await stepsAre('Merge Brush');
  expect(boxes(layer())).toEqual(['0 0 100 100', '0 0 205 100']);
  expect(layer()[1]).toMatchObject({ name: 'Red', fill: red, stroke: null });
  hand.editor.setStyle({ stroke: blue });
  hand.click([50, 50]);
  await stepsAre('Merge Brush', 'Merge Brush');
  expect(boxes(layer())[2]).toBe('45 45 10 10');
  hand.editor.doc.transact('Lock', () => hand.editor.doc.update('layer', { locked: true }));
  hand.click([50, 50]);
  await expect.poll(() => document.body.textContent).toContain('The target layer is locked or hidden.');
});

test('the brackets change the size of a brush in steps that grow with it', async () => {
  await begin('eraser');
  const tool = hand.app.tool as unknown as { size: number };
  const sizeAfter = (size: number, key: string) => {
    tool.size = size;
    return hand.key(key) && tool.size;
  };
  const sizes = [sizeAfter(9, '['), sizeAfter(9, ']'), sizeAfter(10, ']'), sizeAfter(50, ']')];
  expect([...sizes, sizeAfter(1000, ']'), sizeAfter(1, '[')]).toEqual([8, 10, 15, 60, 1000, 0.5]);
  hand.app.tool!.settings!().set('size', 24);
  expect(hand.app.tool!.settings!().fields).toMatchObject([{ label: 'Size', value: 24 }]);
});

test('Scissors open a closed path and part an open one, also in a compound path', async () => {
  const compound = createCompound([], {}, { id: 'compound' });
  await begin('scissors', line('l', [0, 200], [50, 200], [100, 200]), [
    compound,
    rectPath('hole', 0, 0, 100, 100),
  ]);
  hand.click([50, 0]);
  const [opened] = hand.editor.doc.children('compound') as PathNode[];
  expect([opened.closed, opened.anchors.length]).toEqual([false, 6]);
  expect(hand.editor.selectedAnchors(opened.id)).toEqual(new Set([0, 5]));
  // A click beside an anchor means the anchor.
  hand.click([51, 201]);
  expect(boxes(layer()).slice(0, 2)).toEqual(['0 200 50 0', '50 200 50 0']);
  hand.click([1, 200]);
  await expect.poll(() => document.body.textContent).toContain('Cannot split an open path at its endpoint.');
  expect(hand.steps()).toEqual(['Split Path', 'Split Path']);
});

test('Scissors leave the corners live that they have no part in', async () => {
  const bent = line('l', [0, 0], [100, 0], [100, 100], [200, 100]);
  bent.anchors = bent.anchors.map((anchor, i) =>
    i % 3 ? { ...anchor, corner: { r: 20, type: 'round' } } : anchor,
  );
  await begin('scissors', bent);
  hand.click([40, 0]);
  hand.click([100, 30]); // too near to the first corner for its radius
  const radii = (layer() as PathNode[]).map(({ anchors }) => anchors.map(({ corner }) => corner?.r ?? 0));
  expect(radii).toEqual([
    [0, 0],
    [0, 0, 0, 0],
    [0, 20, 0],
  ]);
});

test('Join makes one line of the ends that are scrubbed, whichever way they run, and closes it', async () => {
  await begin('join', line('a', [100, 0], [0, 0]), line('b', [120, 0], [120, 100]));
  hand.drag([
    [95, 5],
    [125, 5],
  ]);
  const joined = () => hand.editor.doc.get('a') as PathNode;
  expect(joined().anchors.map(({ x, y }) => [x, y])).toEqual([
    [0, 0],
    [100, 0],
    [120, 0],
    [120, 100],
  ]);
  expect(layer()).toHaveLength(1);
  hand.drag([
    [0, 5],
    [115, 100],
  ]);
  expect(joined().closed).toBe(true);
  expect(hand.steps()).toEqual(['Join', 'Join']);
});
