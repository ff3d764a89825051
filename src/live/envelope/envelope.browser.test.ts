import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog } from '../../../test/fixtures/open-app';
import { createPath, createText } from '../../core/document/create-node';
import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { artworkSettled } from '../../core/live/settled-artwork';
import { installType } from '../../type/install';
import { installMesh } from '../mesh-tools/install';
import { envelopes } from './envelope-grids';
import { makeEnvelope } from './envelope-operations';
import { type EnvelopeNode, isEnvelope } from './envelope-records';
import { installEnvelopes } from './install';

let hand: Hand;
afterEach(() => hand.close());

const red = { type: 'solid' as const, color: '#ff0000' };
const envelope = () => [...hand.editor.doc.nodes.values()].find(isEnvelope) as EnvelopeNode;
const live = () => envelope().live;
const points = () => [...envelopes.selectedOf(hand.editor, envelope().id)].sort((a, b) => a - b);

/** A red rectangle of 200 by 100 at 100, 100, in an envelope if `mode` says in which. */
async function start(tool: string, mode?: 'warp' | 'mesh') {
  const doc = drawing(rectPath('a', 100, 100, 200, 100, { fill: red }));
  hand = await startHand(doc, app => {
    installEnvelopes(app);
    installMesh(app);
  });
  hand.app.setTool(tool);
  hand.editor.select(['a']);
  if (mode) {
    const warp = { style: 'arch' as const, bend: 1 };
    const id = doc.transact('Make', () => makeEnvelope(hand.editor, ['a'], { mode, rows: 1, cols: 2, warp }));
    hand.editor.select([id!]);
    doc.undoStack.length = 0;
  }
  return hand;
}

test('a point of a warp is selected by a click, and makes a grid of it once it is dragged', async () => {
  const { editor, click, press, move, release, drag, steps } = await start('direct-selection', 'warp');
  click([200, 25]);
  expect([live().mode, points()]).toEqual(['warp', [2]]);
  const before = editor.nodeBounds(envelope().id)!;
  press([200, 25]);
  move([203, 5], { shift: true });
  release([203, 5]);
  expect(steps()).toEqual(['Move Envelope Point']);
  expect(live()).toMatchObject({ mode: 'mesh', mesh: { rows: 2, cols: 4 } });
  expect(live().warp).toBeUndefined();
  expect(live().mesh!.points[2].x).toBeCloseTo(200);
  expect(editor.nodeBounds(envelope().id)!.y).toBeCloseTo(before.y - 20, 0);

  // Inside a patch all of it moves; a marquee takes in some of the points.
  drag([
    [125, 140],
    [115, 130],
  ]);
  expect(points()).toEqual([5, 6, 10, 11]);
  drag([
    [50, 50],
    [110, 260],
  ]);
  expect(points()).toEqual([0, 5, 10]);
  editor.doc.undo();
  editor.doc.undo();
  expect(live()).toMatchObject({ mode: 'warp', warp: { style: 'arch', bend: 1 } });
});

test('the Mesh tool adds lines that bend nothing by themselves, and removes them', async () => {
  const { app, editor, click, drag, steps } = await start('mesh', 'mesh');
  click([150, 130]);
  expect(steps()).toEqual(['Add Envelope Mesh Point']);
  expect(live().mesh).toMatchObject({ rows: 2, cols: 3 });
  expect(live().mesh!.colStops![1]).toBeCloseTo(0.25);
  expect(points()).toEqual([5]);
  expect(editor.nodeBounds(envelope().id)).toEqual({ x: 100, y: 100, w: 200, h: 100 });
  // On a line only another one across it.
  drag([
    [250, 100],
    [250, 80],
  ]);
  expect(live().mesh).toMatchObject({ rows: 2, cols: 4 });
  expect(editor.nodeBounds(envelope().id)!.y).toBeCloseTo(80, 0);
  click([200, 150], { alt: true });
  expect(live().mesh).toMatchObject({ rows: 2, cols: 3 });
  click([150, 130], { alt: true });
  expect(live().mesh).toMatchObject({ rows: 1, cols: 2 });
  // So does the Delete key with points that are selected, and never the envelope with them.
  click([250, 80]);
  await app.commands.run('edit.clear');
  expect(live().mesh).toMatchObject({ rows: 1, cols: 1 });
  expect(steps().slice(1)).toEqual([
    'Add Envelope Mesh Point',
    'Delete Envelope Mesh Line',
    'Delete Envelope Mesh Point',
    'Delete Envelope Mesh Point',
  ]);
});

test('a double click leads to the contents, which are clicked where they are drawn', async () => {
  const { app, editor, click, doubleClick, drag, steps } = await start('selection', 'warp');
  editor.clearSelection();
  // Above the rectangle, where only its bent outline is.
  click([200, 60]);
  expect([...editor.selection]).toEqual([envelope().id]);
  doubleClick([200, 60]);
  await vi.waitFor(() => expect(live().editing).toBe('contents'));
  expect(steps()).toEqual(['Edit Contents']);
  doubleClick([200, 60]);
  await vi.waitFor(() => expect(editor.isolation).toBe(envelope().id));
  drag([
    [200, 60],
    [230, 60],
  ]);
  expect([...editor.selection]).toEqual(['a']);
  expect(editor.nodeBounds('a')!.x).toBeCloseTo(130, 0);
  await app.commands.run('object.exitIsolation');
  expect([editor.isolation, [...editor.selection]]).toEqual([null, [envelope().id]]);
  await app.commands.run('envelope.editContents');
  expect(live().editing).toBeUndefined();
});

test('dialogs show what they do, and leave one step or none', async () => {
  const { app, editor, steps } = await start('selection');
  let done = app.commands.run('envelope.makeWarp');
  await vi.waitFor(() => expect(live()).toMatchObject({ warp: { style: 'arc' } }));
  await userEvent.click(page.getByRole('radio', { name: 'Flag' }));
  expect(live()).toMatchObject({ warp: { style: 'flag' } });
  await pressInDialog('Cancel');
  expect(await done).toBe(false);
  expect([envelope(), steps(), [...editor.selection]]).toEqual([undefined, [], ['a']]);

  done = app.commands.run('envelope.makeMesh');
  await vi.waitFor(() => expect(live().mesh).toMatchObject({ rows: 4, cols: 4 }));
  await pressInDialog('OK');
  expect(await done).toBe(true);
  expect([steps(), [...editor.selection]]).toEqual([['Make with Mesh'], [envelope().id]]);
  expect(app.commands.label('envelope.makeWarp')).toBe('Reset with Warp...');

  done = app.commands.run('envelope.options');
  await userEvent.click(page.getByRole('radio', { name: 'Transparency' }));
  expect(live().options.preserve).toBe('transparency');
  await pressInDialog('OK');
  await done;
  expect(steps().at(-1)).toBe('Envelope Options');

  // Without an envelope the options are for new ones.
  editor.clearSelection();
  done = app.commands.run('envelope.options');
  await userEvent.click(page.getByRole('checkbox', { name: 'Distort pattern fills' }));
  await pressInDialog('OK');
  await done;
  expect([steps().length, app.prefs.get('envelopeOptions').distortPatterns]).toEqual([2, true]);
});

test('the topmost path gives its shape, and expanding leaves plain paths', async () => {
  const { app, editor, steps } = await start('selection');
  const top = createPath(ellipseAnchors(300, 200, 80, 80), true, {}, { id: 'top' });
  editor.doc.transact('Ellipse', () => editor.doc.insert(top, 'layer'));
  editor.select(['a', 'top']);
  await app.commands.run('envelope.makeTop');
  expect(editor.nodeBounds(envelope().id)).toMatchObject({ x: 300, y: 200 });
  await app.commands.run('envelope.expand');
  expect(steps().slice(1)).toEqual(['Make with Top Object', 'Expand Envelope']);
  expect(envelope()).toBeUndefined();
  const [group] = editor.selectedNodes();
  expect(editor.doc.get(group.children![0])).toMatchObject({ type: 'path', fill: red });
});

test('the Type tool writes in the text that an envelope bends', async () => {
  const doc = drawing(
    createText('bent words', 100, 150, { id: 'words', char: { ...CHAR_DEFAULTS, fontSize: 60 } }),
  );
  hand = await startHand(doc, app => {
    installEnvelopes(app);
    installType(app);
  });
  const { editor, app, click } = hand;
  const warp = { style: 'arc' as const, bend: 0.2 };
  const id = doc.transact('Make', () => makeEnvelope(editor, ['words'], { mode: 'warp', warp }))!;
  await artworkSettled(doc);
  editor.clearSelection();
  app.setTool('type');
  const { x, y, w, h } = editor.nodeBounds(id)!;
  click([x + w / 2, y + h / 2]);
  expect([editor.textEdit?.id, editor.isolation]).toEqual(['words', id]);
  expect([...doc.nodes.values()].filter(node => node.type === 'text')).toHaveLength(1);
});
