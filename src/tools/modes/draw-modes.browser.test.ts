/*
 * Checks the drawing modes through a running app: commands choose a mode, simulated drags draw
 * rectangles, and the order of children shows where they went. Each test gets a fresh hand whose
 * layer holds `a` below `b`. The button's label serves as the visible sign of the effective mode.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import type { GroupNode, PathNode } from '../../core/document/node';
import { installDrawModes } from './install';

let hand: Hand;

beforeEach(async () => {
  hand = await startHand(
    drawing(rectPath('a', 0, 0, 100, 100), rectPath('b', 200, 0, 100, 100)),
    installDrawModes,
  );
  hand.app.setTool('rectangle');
});
afterEach(() => hand.close());

const run = (mode: string) => hand.app.commands.run(`view.drawMode.${mode}`);
const ids = (parent = 'layer') => hand.editor.doc.get(parent)!.children!;
const button = () => hand.app.root.querySelector('.draw-mode-btn')!;

/** Draws a rectangle and answers its id. */
function draw(x: number): string {
  hand.drag([
    [x, 20],
    [x + 30, 60],
  ]);
  return hand.editor.topSelection()[0];
}

test('behind is below the selected objects, or below all of them', async () => {
  hand.editor.select(['b']);
  await run('behind');
  expect(button().getAttribute('aria-label')).toBe('Drawing Modes: Draw Behind');
  const first = draw(10);
  // With nothing selected `findIndex` gives -1, which is raised to 0, so the second rectangle
  // lands below `a`. The first one took index 1, the place of `b`.
  hand.editor.clearSelection();
  const second = draw(20);
  expect(ids()).toEqual([second, 'a', first, 'b']);
});

test('inside a path all is clipped by it, and one undo takes the clipping away with the drawing', async () => {
  hand.editor.select(['a']);
  await run('inside');
  const first = draw(10);
  const group = hand.editor.doc.parentOf('a') as GroupNode;
  const second = draw(20);
  const [ground, ...others] = ids(group.id);
  // The path stays last because it clips the group. Drawings go in at length - 1: the first at 1
  // in [ground, a], the second at 2.
  expect([group.clip, ids(), others]).toEqual([true, [group.id, 'b'], [first, second, 'a']]);
  const { fill } = rectPath('a', 0, 0, 1, 1);
  expect([ground, 'a'].map(id => (hand.editor.doc.get(id) as PathNode).fill)).toEqual([fill, null]);

  // The group is created in the first drawing's transaction, so the second undo removes both.
  hand.editor.doc.undo();
  hand.editor.doc.undo();
  expect(ids()).toEqual(['a', 'b']);

  // Whoever chooses the clip group goes on inside it.
  hand.editor.doc.redo();
  hand.editor.select([group.id]);
  await run('inside');
  draw(40);
  // The group resolves to its clipping path, whose existing group is reused instead of nesting
  // another.
  expect(ids()).toEqual([group.id, 'b']);
});

test('without a path to draw into, the modes cycle past Draw Inside, and a lost path means the normal one', async () => {
  const shown: string[] = [];
  const cycle = async () => {
    await run('cycle');
    shown.push(button().getAttribute('aria-label')!.split(': ')[1]);
  };
  await cycle();
  await cycle();
  hand.editor.select(['a']);
  await cycle();
  await cycle();
  expect(shown).toEqual(['Draw Behind', 'Draw Normal', 'Draw Behind', 'Draw Inside']);
  const { doc } = hand.editor;
  // The stored mode is still inside, but a locked target makes the effective one normal.
  doc.transact('Lock', () => doc.update('a', { locked: true }));
  const drawn = draw(150);
  expect(ids()).toEqual(['a', 'b', drawn]);
  await expect.poll(() => button().getAttribute('aria-label')).toBe('Drawing Modes: Draw Normal');
});
