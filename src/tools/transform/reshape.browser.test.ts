/*
 * Drives the reshape tool with simulated pointer and key input and checks anchor positions,
 * selected anchors and undo steps. Each test starts from a fresh document with a straight line, a
 * live rectangle, an empty group and a locked rectangle, and selects what it needs itself.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createGroup, createPath, createText } from '../../core/document/create-node';
import type { PathNode, TextNode } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import { liveShapeOutline } from '../../core/geometry/shapes';
import type { RectShape } from '../../core/geometry/types';

let hand: Hand;

/** Its diagonal is 200 long, so that a drag is felt as far as 60, and with Alt 120. */
const line = createPath(
  [0, 30, 60, 100, 200].map(x => makeAnchor(100 + x, 100)),
  false,
  {},
  { id: 'line' },
);
/**
 * Spans x from 60 to 140 and y from 220 to 280, so [100, 220] is the middle of the top edge, away
 * from the corners.
 */
const shape: RectShape = { kind: 'rect', cx: 100, cy: 250, w: 80, h: 60 };

beforeEach(async () => {
  const doc = drawing(line, createPath(liveShapeOutline(shape)!, true, {}, { id: 'rect', shape }), [
    createGroup([], { id: 'group' }),
    rectPath('locked', 300, 200, 50, 50, { locked: true }),
  ]);
  hand = await startHand(doc);
  hand.app.setTool('reshape');
});
afterEach(() => hand.close());

const node = (id: string) => hand.editor.doc.get(id) as PathNode;
/**
 * How far each anchor of the line lies below its original y of 100, rounded because the weights
 * give fractions.
 */
const heights = () => node('line').anchors.map(({ y }) => Math.round(y) - 100);

test('what is dragged moves all the way, half the reach away half as far, and beyond it nothing', () => {
  hand.editor.select(['line']);
  hand.drag([
    [100, 100],
    [100, 140],
  ]);
  // The radius is 60: the anchor 30 away gets weight 0.5 and moves 20, and the one exactly 60 away
  // already stays.
  expect(heights()).toEqual([40, 20, 0, 0, 0]);
  hand.editor.doc.undo();
  hand.drag(
    [
      [100, 100],
      [100, 140],
    ],
    { alt: true },
  );
  // With radius 120, the distances 30, 60 and 100 give weights of about 0.85, 0.5 and 0.07, so 40
  // becomes 34, 20 and 3.
  expect(heights()).toEqual([40, 34, 20, 3, 0]);
  hand.editor.doc.undo();
  // Selects the first anchor, which the press with Shift then drags along with the last one.
  hand.click([100, 100]);
  hand.drag(
    [
      [300, 100],
      [300, 140],
    ],
    { shift: true },
  );
  expect(heights()).toEqual([40, 20, 0, 0, 40]);
  // Two drags were undone and the click on an existing anchor changed nothing, so one step
  // remains.
  expect(hand.steps()).toEqual(['Reshape']);
});

test('a place without an anchor gets one, which Escape takes away again', () => {
  hand.editor.select(['rect']);
  const before = node('rect');
  hand.press([100, 220]);
  hand.move([100, 200]);
  expect(node('rect').anchors).toHaveLength(5);
  expect(node('rect').shape).toBeUndefined();
  hand.key('Escape');
  hand.release([100, 200]);
  // Compares identity: cancelling has to bring back the very same node, and the later release must
  // not change it.
  expect(node('rect')).toBe(before);
  hand.click([100, 220]);
  // A click without a drag still commits, so the new anchor stays, selected at index 1 between the
  // first two corners.
  expect([node('rect').anchors.length, [...hand.editor.anchors.get('rect')!], hand.steps()]).toEqual([
    5,
    [1],
    ['Reshape'],
  ]);
});

test('what is locked or not selected stays', () => {
  hand.editor.select(['group']);
  hand.drag([
    [300, 200],
    [250, 150],
  ]);
  hand.drag([
    [100, 100],
    [100, 140],
  ]);
  expect(hand.steps()).toEqual([]);
});

test('the line that a text follows bends like any other', () => {
  const { doc } = hand.editor;
  const pathAnchors = [100, 200, 300].map(x => makeAnchor(x, 350));
  const along = createText('Along', 0, 0, { id: 'along', kind: 'path', pathAnchors });
  doc.transact('Type', () => doc.insert(along, doc.layers[0].id));
  hand.editor.select(['along']);
  hand.drag([
    [200, 350],
    [200, 380],
  ]);
  // The outer anchors are 100 away from the dragged one, beyond the radius, and keep their y.
  expect((doc.get('along') as TextNode).pathAnchors!.map(({ y }) => Math.round(y))).toEqual([350, 380, 350]);
  expect(hand.steps()).toEqual(['Type', 'Reshape']);
});
