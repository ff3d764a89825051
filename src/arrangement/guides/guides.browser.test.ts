/*
 * Tests guides and the key object for alignment in a browser, with simulated clicks, drags and
 * keys. Each test gets a fresh drawing of three squares, one vertical guide and one horizontal
 * guide, and reads the result through two small helpers that turn the guides and the selection
 * into comparable values.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { installArrangeFeatures } from '../install';

let hand: Hand;

beforeEach(async () => {
  const doc = drawing(
    rectPath('a', 90, 90, 40, 40),
    rectPath('b', 200, 90, 40, 40),
    rectPath('c', 300, 90, 40, 40),
  );
  // The artboard starts at 28, so ruler values differ from document coordinates: a guide dragged
  // to 130 is reported as 130 − 28 = 102.
  doc.nodes.set('root', {
    ...doc.root,
    units: 'pt',
    artboards: [{ ...doc.artboards[0], x: 28 }],
    guides: [
      { axis: 'x', pos: 100 },
      { axis: 'y', pos: 300 },
    ],
  });
  hand = await startHand(doc, installArrangeFeatures);
  hand.editor.setViewOption('alignmentGuides', false);
  hand.editor.setViewOption('snapToPoint', false);
});
afterEach(() => hand.close());

const guides = () => hand.editor.doc.root.guides.map(({ axis, pos }) => `${axis}${pos}`).join(' ');
/**
 * Gives the index of the selected guide or null, then the ids of the selected objects joined by
 * commas, which is an empty string for none.
 */
const selected = () => [hand.editor.selectedGuide ?? null, [...hand.editor.selection].join()];

describe('guides', () => {
  it('are moved by hand and by keys where nothing else is', () => {
    // This point lies on the guide and inside square a, and the object wins.
    hand.click([100, 100]);
    expect(selected()).toEqual([null, 'a']);
    // One unit beside the guide is still within reach. Selecting it this way records no undo step.
    hand.click([101, 50]);
    expect([selected(), hand.steps()]).toEqual([[0, ''], []]);
    hand.press([100, 50]);
    hand.move([130, 70]);
    expect(hand.editor.feedback?.text).toBe('X: 102 pt');
    hand.release([130, 70]);
    // ArrowUp has no effect on a vertical guide. The other three presses move it from 130 to 133
    // and merge into one step, which makes two together with the drag.
    for (const key of ['ArrowRight', 'ArrowRight', 'ArrowUp', 'ArrowRight']) hand.key(key);
    expect([guides(), hand.steps()]).toEqual(['x133 y300', ['Move Guide', 'Move Guide']]);
    hand.key('Escape');
    expect(selected()).toEqual([null, '']);
  });

  it('are deleted by key, or by dropping them on their ruler', async () => {
    hand.click([50, 300]);
    await hand.app.commands.run('edit.clear');
    expect([guides(), selected()]).toEqual(['x100', [null, '']]);
    const out = [
      [100, 50],
      [-5, 50],
    ] as const;
    // Without rulers there is nothing to drop the guide on, so it stays at −5.
    hand.editor.setViewOption('rulers', false);
    hand.drag(out);
    expect(guides()).toBe('x-5');
    hand.editor.doc.undo();
    hand.editor.setViewOption('rulers', true);
    hand.drag(out);
    expect([guides(), hand.steps()]).toEqual(['', ['Delete Guide', 'Move Guide']]);
  });

  it('are out of reach while locked, and never selected together with objects', () => {
    hand.editor.setViewOption('lockGuides', true);
    // With guides locked, the same press starts a selection rectangle, which touches a and b but
    // ends before c at 300.
    hand.drag([
      [100, 50],
      [250, 140],
    ]);
    expect([guides(), selected()]).toEqual(['x100 y300', [null, 'a,b']]);
    hand.editor.setViewOption('lockGuides', false);
    hand.click([50, 300]);
    expect(selected()).toEqual([1, '']);
    hand.editor.select(['c']);
    expect(selected()).toEqual([null, 'c']);
  });
});

describe('the key object', () => {
  it('is chosen by a click on one of several selected objects, until they are no longer several', () => {
    const { app, editor } = hand;
    editor.select(['a', 'b', 'c']);
    hand.click([210, 100]);
    expect([app.alignKey, editor.selection.size]).toEqual(['b', 3]);
    // A second click on the key object releases it but keeps all three selected.
    hand.click([210, 100]);
    expect(app.alignKey).toBeNull();
    hand.click([310, 100]);
    // The Shift-click takes c, the key object, out of the selection, which also clears the key.
    hand.click([310, 100], { shift: true });
    expect([app.alignKey, editor.selection.size]).toEqual([null, 2]);
    hand.click([100, 100]);
    expect(app.alignKey).toBe('a');
    editor.select(['a']);
    expect(app.alignKey).toBeNull();
  });
});
