/*
 * Tests the Select commands in a running app: global editing, saved selections, direction handles
 * and the magic wand. A fresh app with three equal squares and a wider rectangle is started before
 * each test, and the tests drive it through commands, simulated drags and clicks, and dialogs.
 * What they check is the geometry and paint in the document, the selection and the notices, so
 * most steps build on the state that the steps before them left.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { type Hand, startHand } from '../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../test/fixtures/open-app';
import type { PathNode } from '../core/document/node';
import type { Paint } from '../core/document/paint-types';
import { scaleMatrix } from '../core/geometry/matrix';
import { ellipseAnchors } from '../core/geometry/shapes';
import { applyStyleToSelection } from '../editing/operations/apply-paint';
import { transformEach } from '../editing/operations/transform-each';
import { applySelectionTransform } from '../editing/operations/transform-selection';
import { menuItems } from '../shell/commands/menu-items';
import { installSelectCommands } from './install';
import { savedSelectionsOf } from './saved-selections';

let hand: Hand;

const blue: Paint = { type: 'solid', color: '#0000ff' };

// The squares are 50 wide and start at x 10, 110 and 210. The rectangle is 60 wide, so it has no
// like. The returned function is run by Vitest as cleanup after the test.
beforeEach(async () => {
  const squares = ['a', 'b', 'c'].map((id, i) => rectPath(id, 10 + i * 100, 10, 50, 50));
  hand = await startHand(drawing(...squares, rectPath('other', 10, 100, 60, 50)), installSelectCommands);
  return () => hand.close();
});
afterEach(() => vi.restoreAllMocks());

const node = (id: string) => hand.editor.doc.get(id) as PathNode;
const run = (id: string) => hand.app.commands.run(id);
const selected = () => [...hand.editor.topSelection()];
/** The lower right corner of each square, from its upper left one. */
const corners = () =>
  ['a', 'b', 'c'].map(id => {
    // Anchors 0 and 2 are opposite corners, so their difference is the width and height wherever
    // the square is.
    const [from, , to] = node(id).anchors;
    return [to.x - from.x, to.y - from.y];
  });

it('edits alike objects together, in the undo step of the edit', async () => {
  const { app, editor, drag, steps } = hand;
  editor.select(['b']);
  await run('select.globalEdit');
  expect([selected(), app.commands.label('select.globalEdit')]).toEqual([
    ['a', 'b', 'c'],
    'Stop Global Edit',
  ]);

  app.setTool('direct-selection');
  // Anchor 2 of "b" lies at 160, 60. Dragging it to 180, 90 adds 20 and 30 to the sides, which
  // makes 70 by 80, and the other squares must take the same shape.
  editor.selectAnchors('b', [2]);
  drag([
    [160, 60],
    [170, 70],
    [180, 90],
  ]);
  expect(corners()).toEqual(Array(3).fill([70, 80]));
  // The changes to the other squares belong to the step of the drag, so a single undo takes back
  // everything.
  expect(steps()).toHaveLength(1);
  app.setTool('selection');
  editor.select(['a']);
  drag([
    [20, 20],
    [30, 120],
    [40, 220],
  ]);
  // Moving "a" by 200 takes its top from 10 to 210. A mere move isn't passed on, so the others
  // stay at 10.
  expect(['a', 'b', 'c'].map(id => node(id).anchors[0].y)).toEqual([210, 10, 10]);
  expect(corners()).toEqual(Array(3).fill([70, 80]));

  editor.select(['a']);
  applyStyleToSelection(editor, { fill: blue });
  // The comparison is by identity: the squares must hold the very paint object that was applied,
  // not an equal one.
  expect(['a', 'b', 'c', 'other'].map(id => node(id).fill === blue)).toEqual([true, true, true, false]);
  // Undoes until there is nothing left to undo, which must bring back the sizes and fills of the
  // start.
  while (editor.doc.undo());
  expect(corners()).toEqual(Array(3).fill([50, 50]));
  expect(node('c').fill).not.toEqual(blue);

  const notify = vi.spyOn(app, 'notify');
  editor.select(['a', 'b']);
  // Deleting two of the three leaves "c" without a like, so the global edit has to end by itself.
  await run('edit.clear');
  expect(notify).toHaveBeenCalledWith('Global edit stopped.', { polite: true });
  expect(app.globalEdit).toBeNull();
});

it('leaves alone what is transformed together, and has the others follow', async () => {
  const { editor } = hand;
  // Returns the left and right edge of each square, rounded to hide fractions from the matrices.
  const boxes = () =>
    ['a', 'b', 'c'].map(id => {
      const [{ x }, , { x: right }] = node(id).anchors;
      return [x, right].map(Math.round);
    });
  editor.select(['a']);
  await run('select.globalEdit');
  // Starting the global edit selected all three squares, so they shrink together around x 10: the
  // edges 110 and 160 of "b" become 60 and 85. If the change were also passed on, they would
  // shrink twice.
  applySelectionTransform(editor, 'Scale', scaleMatrix(0.5, 1, 10, 0));
  expect(boxes()).toEqual([
    [10, 35],
    [60, 85],
    [110, 135],
  ]);
  editor.doc.undo();
  // Here each square doubles its width around its own center: "a" has its center at 35 and goes
  // from -15 to 85.
  editor.doc.transact('Transform Each', () => transformEach(editor, { scaleX: 200 }));
  expect(boxes()).toEqual([
    [-15, 85],
    [85, 185],
    [185, 285],
  ]);
  editor.doc.undo();
  editor.select(['a', 'b']);
  // "a" and "b" are transformed together, and only "c" has to follow. It keeps its left edge at
  // 210, as "a" keeps its own at 10, and becomes 25 wide.
  applySelectionTransform(editor, 'Scale', scaleMatrix(0.5, 1, 10, 0));
  expect(boxes()).toEqual([
    [10, 35],
    [60, 85],
    [210, 235],
  ]);
  editor.doc.undo();
  // The fixed point lies midway between "a" and "b", which both move towards it. "c" becomes 30
  // wide as they do, but stays around its own center at 235 instead of being drawn to x 85.
  applySelectionTransform(editor, 'Scale', scaleMatrix(0.6, 0.6, 85, 25));
  expect(boxes()).toEqual([
    [40, 70],
    [100, 130],
    [220, 250],
  ]);
});

it('finds the like of an object that is isolated, and changes it along without selecting it', async () => {
  const { editor } = hand;
  // With "a" isolated, the selection can't take in the other squares. They must still change with
  // it.
  editor.isolation = 'a';
  editor.select(['a']);
  await run('select.globalEdit');
  expect(selected()).toEqual(['a']);
  applyStyleToSelection(editor, { fill: blue });
  expect(['a', 'b', 'c', 'other'].map(id => node(id).fill === blue)).toEqual([true, true, true, false]);
});

it('keeps gradients at their place in each of the objects', async () => {
  const { editor } = hand;
  // The gradient line is given in document coordinates, so equal looking fills on two squares have
  // different numbers.
  const gradient = (x: number): Paint => ({
    type: 'linear',
    angle: 0,
    stops: [{ color: '#ff0000', offset: 0 }],
    x1: x,
    y1: 10,
    x2: x + 50,
    y2: 10,
  });
  const { doc } = editor;
  doc.transact('Fill', () => {
    doc.update('a', { fill: gradient(10) });
    doc.update('b', { fill: gradient(110) });
  });
  editor.select(['a']);
  await run('select.globalEdit');
  // "c" still has its plain fill, so it isn't alike even though its outline is.
  expect(selected()).toEqual(['a', 'b']);
  editor.select(['a']);
  hand.app.setTool('selection');
  hand.drag([
    [20, 20],
    [20, 60],
    [20, 70],
  ]);
  // The drag moves "a" and its gradient down by 50, from 10 to 60. The gradient of "b" must not go
  // along, as "b" itself stays.
  expect([node('a').fill, node('b').fill]).toMatchObject([{ y1: 60 }, { x1: 110, y1: 10 }]);
  // The line now ends 25 after its start instead of 50. In "b", which starts at 110, that is 135.
  doc.transact('Gradient', () => doc.update('a', { fill: { ...node('a').fill, x2: 35 } as Paint }));
  expect(node('b').fill).toMatchObject({ x1: 110, x2: 135, y1: 10 });
});

it('ends with its document, and begins only with objects that have their like', async () => {
  const { app, editor } = hand;
  const notify = vi.spyOn(app, 'notify');
  editor.select(['other']);
  await run('select.globalEdit');
  expect(notify).toHaveBeenLastCalledWith('No other objects match the selected object.', { error: true });
  editor.select(['a']);
  await run('select.globalEdit');
  app.newDocument();
  expect(app.globalEdit).toBeNull();
});

it('saves selections under names, to choose, change and delete them', async () => {
  const { app, editor } = hand;
  const saved = () => savedSelectionsOf(editor.doc).map(({ name, ids }) => `${name}: ${ids}`);
  // The command stays pending until its dialogs are answered, so it is started without waiting and
  // its promise is returned. An empty name leaves the suggested one in the field.
  const save = async (name: string, ids: string[]) => {
    editor.select(ids);
    const done = run('select.save');
    const field = await vi.waitUntil(() => topDialog()?.querySelector<HTMLInputElement>('input'));
    if (name) field.value = name;
    await pressInDialog('OK');
    return done;
  };
  await save('', ['a']);
  await save('Pair', ['b', 'c']);
  // The first selection was saved under the suggested name "Selection 1". Using that name again
  // opens a second dialog, so waiting for the save before pressing Replace would never end.
  const replacing = save('Selection 1', ['a', 'other']);
  await pressInDialog('Replace');
  await replacing;
  // The replaced selection has moved to the end, after the one that was saved later.
  expect(saved()).toEqual(['Pair: b,c', 'Selection 1: a,other']);

  const [entry] = menuItems(app, app.menuSources.get('savedSelections')!(app)!);
  entry.run!(app);
  expect([selected(), app.commands.label('select.update')]).toEqual([['b', 'c'], 'Update Selection "Pair"']);
  editor.select(['c']);
  await run('select.update');
  expect(saved()[0]).toBe('Pair: c');

  // The removed object stays in the saved ids, but the dialog counts only what still exists:
  // "Selection 1" has just "other" left.
  editor.doc.transact('Delete', () => editor.doc.remove('a'));
  const edited = run('select.edit');
  const dialog = await vi.waitUntil(topDialog);
  const rows = [...dialog.querySelectorAll('.saved-selection')];
  expect(rows.map(row => row.textContent)).toEqual(['1 objectSelect', '1 objectSelect']);
  rows[1].querySelector<HTMLElement>('.btn')!.click();
  expect(selected()).toEqual(['other']);
  // Once this row is gone, the first input of the dialog is the name of "Pair". Its new name is
  // saved without the spaces around it.
  rows[1].querySelector<HTMLElement>('[aria-label="Delete Selection 1"]')!.click();
  const name = dialog.querySelector('input')!;
  name.value = ' One ';
  name.dispatchEvent(new Event('input'));
  await pressInDialog('OK');
  await edited;
  expect(saved()).toEqual(['One: c']);
});

it('leads from selected paths to their direction handles', async () => {
  const { app, editor } = hand;
  const notify = vi.spyOn(app, 'notify');
  editor.select(['a']);
  await run('select.object.handles');
  expect(notify).toHaveBeenLastCalledWith('The selected paths have no direction handles.', { error: true });
  const { doc } = editor;
  doc.transact('Round', () => doc.update('b', { anchors: ellipseAnchors(110, 10, 50, 50) }));
  editor.select(['a', 'b']);
  await run('select.object.handles');
  // The square "a" has no handles and drops out of the selection, while the ellipse contributes
  // its four anchors.
  expect([app.toolId, selected(), editor.selectedAnchors('b').size]).toEqual(['direct-selection', ['b'], 4]);
});

it('selects with the magic wand, also from its panel', async () => {
  const { app, editor, click } = hand;
  const { doc } = editor;
  doc.transact('Fill', () => doc.update('c', { fill: blue }));
  app.setTool('magic-wand');
  click([20, 20]);
  expect(selected()).toEqual(['a', 'b', 'other']);
  // Shift adds the blue square to the three others. With Alt as well, the next click takes those
  // three away again and leaves "c".
  click([220, 20], { shift: true });
  expect(selected()).toHaveLength(4);
  click([20, 20], { alt: true, shift: true });
  expect(selected()).toEqual(['c']);
  // Nothing is drawn at this point. With Shift such a click keeps the selection, without it the
  // selection is cleared.
  click([300, 300], { shift: true });
  expect(selected()).toEqual(['c']);
  click([300, 300]);
  expect(selected()).toEqual([]);

  app.tool!.openOptions!();
  const panel = app.dock.panels.get('magicWand')!;
  const find = <E extends HTMLElement>(selector: string) =>
    vi.waitUntil(() => panel.el.querySelector<E>(selector));
  const slider = await find<HTMLInputElement>('[aria-label="Fill Color tolerance slider"]');
  // A drag of the slider sends input events and a final change event, so both are imitated here.
  slider.valueAsNumber = 255;
  slider.dispatchEvent(new Event('input'));
  slider.dispatchEvent(new Event('change'));
  expect((await find<HTMLInputElement>('[aria-label="Fill Color tolerance"]')).value).toBe('255');
  editor.select(['a']);
  (await find('.primary')).click();
  // A tolerance of 255 spans the whole range of a color channel, so blue now matches too.
  expect(selected()).toHaveLength(4);
});
