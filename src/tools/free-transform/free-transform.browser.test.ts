/*
 * Drives the free transform tool in a browser with simulated pointer and key input, then compares
 * the square's anchors and the undo steps. Each test starts with a new document in which a square
 * from (100, 100) to (200, 200) is selected and a text object lies apart from it. The first group
 * covers the free frame and selection, the second the distortion modes and the bar.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createText } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';

let hand: Hand;

beforeEach(async () => {
  const doc = drawing(rectPath('square', 100, 100, 100, 100), createText('Type', 400, 300, { id: 'text' }));
  hand = await startHand(doc);
  hand.app.setTool('free-transform');
  hand.editor.select(['square']);
});
afterEach(() => hand.close());

/**
 * Lists anchors in path order, not by position, so a rotation shows as a shifted list. Rounding
 * hides small errors of calculation.
 */
const corners = () =>
  (hand.editor.doc.get('square') as PathNode).anchors.map(({ x, y }) => [Math.round(x), Math.round(y)]);
const bar = () => document.querySelector<HTMLElement>('.free-transform-bar')!;
const button = (name: string) => bar().querySelector<HTMLButtonElement>(`[aria-label="${name}"]`)!;

describe('the free frame', () => {
  // With Alt, the pointer at (210, 220) is 60 and 70 from the middle at (150, 150), so the square
  // spans 90 to 210 and 80 to 220. The shear begins with (40, 2) and still counts as one at (20,
  // -40), where the sideways 20 alone matters. The turn leads from the lower right to the lower
  // left of the middle, a quarter turn.
  test.each([
    [
      'a corner scales',
      [
        [200, 200],
        [250, 220],
      ],
      {},
      [
        [100, 100],
        [250, 100],
        [250, 220],
        [100, 220],
      ],
    ],
    [
      'a corner with Alt scales about the middle',
      [
        [200, 200],
        [210, 220],
      ],
      { alt: true },
      [
        [90, 80],
        [210, 80],
        [210, 220],
        [90, 220],
      ],
    ],
    [
      'a side shears along its edge, and goes on when it turns back',
      [
        [150, 100],
        [190, 102],
        [170, 60],
      ],
      {},
      [
        [120, 100],
        [220, 100],
        [200, 200],
        [100, 200],
      ],
    ],
    [
      'the inside moves, with Shift along one axis',
      [
        [150, 150],
        [180, 160],
      ],
      { shift: true },
      [
        [130, 100],
        [230, 100],
        [230, 200],
        [130, 200],
      ],
    ],
    [
      'outside a corner it turns',
      [
        [210, 210],
        [90, 210],
      ],
      {},
      [
        [200, 100],
        [200, 200],
        [100, 200],
        [100, 100],
      ],
    ],
  ] as const)('%s', (_name, places, keys, result) => {
    hand.drag(places, keys);
    expect(corners()).toEqual(result);
    // However many places the pointer passes, a drag leaves one undo step.
    expect(hand.steps()).toHaveLength(1);
  });

  test('the switch does what Shift does, and Mod on the way tears a corner off', () => {
    button('Constrain').click();
    hand.drag([
      [200, 200],
      [250, 210],
    ]);
    // The width grows by half and the height by a tenth. Proportional scaling takes the larger
    // factor for both.
    expect(corners()[2]).toEqual([250, 250]);
    hand.editor.doc.undo();
    hand.press([200, 200]);
    hand.move([220, 220]);
    hand.move([230, 240], { mod: true });
    hand.release([230, 240], { mod: true });
    // The other three corners are back at their original places, so nothing of the scaling to
    // (220, 220) remains.
    expect(corners()).toEqual([
      [100, 100],
      [200, 100],
      [230, 240],
      [100, 200],
    ]);
    expect(hand.steps()).toEqual(['Free Distort']);
  });

  test('a press beside it chooses other objects', () => {
    hand.click([300, 20]);
    expect(hand.editor.hasSelection()).toBe(false);
    hand.click([150, 150]);
    expect(hand.editor.topSelection()).toEqual(['square']);
    // This press lies inside the frame, so it begins a move that never gets going instead of
    // toggling the square.
    hand.click([150, 150], { shift: true });
    expect(hand.editor.topSelection()).toEqual(['square']);
  });
});

describe('distortions', () => {
  test('in perspective two corners move against each other, never as far as the horizon', () => {
    button('Perspective Distort').click();
    expect(button('Constrain').disabled).toBe(true);
    hand.press([100, 100]);
    // The horizontal part is larger, so the 5 downward is dropped. One top corner moves by 20 and
    // the other by -20.
    hand.move([120, 105]);
    const leaning = [
      [120, 100],
      [180, 100],
      [200, 200],
      [100, 200],
    ];
    expect(corners()).toEqual(leaning);
    // Here and beyond, the far side would have no length left.
    for (const x of [150, 170, 300]) hand.move([x, 100]);
    // At 150 both top corners meet. The depth at the bottom edge becomes 0, `perspectiveMap`
    // returns null and the last valid shape stays.
    expect(corners()).toEqual(leaning);
    // Releasing at a refused place still commits that last shape.
    hand.release([300, 100]);
    expect(hand.steps()).toEqual(['Perspective Distort']);
    hand.editor.doc.undo();
    // Here the vertical part is larger, so the left corners move against each other: 100 + 20 and
    // 200 - 20.
    hand.drag([
      [100, 100],
      [102, 120],
    ]);
    expect(corners()).toEqual([
      [100, 120],
      [200, 100],
      [200, 200],
      [100, 180],
    ]);
  });

  test('Escape takes all of it back', () => {
    button('Free Distort').click();
    hand.press([100, 100]);
    hand.move([40, 60]);
    expect(corners()[0]).toEqual([40, 60]);
    hand.key('Escape');
    expect([corners()[0], hand.steps()]).toEqual([[100, 100], []]);
  });

  test('type can only be transformed', () => {
    // One text object in the selection is enough to refuse the mode, so free mode stays pressed.
    hand.editor.select(['square', 'text']);
    button('Free Distort').click();
    expect(hand.app.toastHost.textContent).toContain('Distort works on paths.');
    expect(button('Free Transform').getAttribute('aria-pressed')).toBe('true');
  });

  test('the bar is there with the tool only, and arrow keys lead through it', () => {
    button('Free Transform').focus();
    // Sent to whatever has the focus at that moment, so each press continues from where the last
    // one led.
    const press = (key: string) =>
      document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    press('ArrowDown');
    press('ArrowDown');
    expect(document.activeElement).toBe(button('Free Distort'));
    press('ArrowDown');
    expect(document.activeElement).toBe(button('Constrain'));
    hand.app.setTool('selection');
    expect(bar().hidden).toBe(true);
  });
});
