import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { transformNodes } from '../../core/bounds/transform-nodes';
import type { SolidPaint } from '../../core/document/paint-types';
import { scaleMatrix } from '../../core/geometry/matrix';
import { generateLive } from '../../core/live/generate-live';
import { type GraphNode, isGraph } from './graph-record';
import { installGraphs } from './install';
import { createGraph, legendKeys, updateGraph } from './legend-keys';
import { newGraphOptions, rememberLook } from './new-graphs';

let hand: Hand;
afterEach(() => hand.close());
beforeEach(async () => {
  hand = await startHand(drawing(), installGraphs);
});

const graph = () => hand.editor.doc.children('layer').find(isGraph) as GraphNode;
const keys = () => legendKeys(hand.editor.doc, graph());
const colors = () => [...keys()].sort(([a], [b]) => a - b).map(([, key]) => (key.fill as SolidPaint).color);
const cell = () => document.activeElement as HTMLInputElement;

function paste(text: string): boolean {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  return !cell().dispatchEvent(
    new ClipboardEvent('paste', { clipboardData, cancelable: true, bubbles: true }),
  );
}

function press(key: string, modifiers: KeyboardEventInit = {}): void {
  cell().dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true, bubbles: true, ...modifiers }));
}

/** Waits for the window with the table of the selected graph. */
async function dataWindow(): Promise<HTMLElement> {
  await vi.waitFor(() => expect(cell().ariaLabel).toBe('Row 1, column A'));
  return document.querySelector<HTMLElement>('.graph-data')!;
}

const label = (text: string) =>
  [...document.querySelectorAll('button')].find(each => each.textContent === text)!;

test('a table that is pasted into a new graph takes the place of the sample', async () => {
  hand.app.setTool('graph-line');
  hand.drag([
    [100, 100],
    [200, 150],
    [300, 220],
  ]);
  const el = await dataWindow();
  expect(paste('1,234')).toBe(false);
  expect(paste('\tA, B\nQ1\t1,5\nQ2\t2\n')).toBe(true);
  expect(el.textContent).toContain('Pasted 3 rows.');
  press('ArrowDown');
  press('Tab');
  expect(cell().value).toBe('1,5');
  label('Apply').click();
  expect(hand.steps()).toEqual(['Line Graph', 'Graph Data']);
  expect(graph().live).toMatchObject({
    type: 'line',
    frame: { w: 200, h: 120 },
    data: [
      ['', 'A, B'],
      ['Q1', '1,5'],
      ['Q2', '2'],
    ],
  });
  expect([...keys().values()].map(({ name }) => name)).toEqual(['A, B']);
});

test('whole numbers with points are thousands where semicolons part them, and stay so', async () => {
  const { app, editor } = hand;
  const { doc } = editor;
  editor.select([doc.transact('Graph', () => createGraph(doc, 'layer', { x: 0, y: 0, w: 100, h: 100 }))]);
  await app.commands.run('graph.data');
  await dataWindow();
  const data = app.graphData!;
  data.importText('Ort,Einwohner\nStadt,56.324\nDorf,987\n');
  data.apply();
  expect(graph().live.decimal).toBe('.');
  data.importText('\uFEFFOrt;Einwohner;\r\nStadt;56.324;\r\nDorf;987;\r\n;;\r\n', 'Orte.csv');
  data.apply();
  data.pasteAt('1.374', 2, 1);
  data.apply();
  expect([graph().live.decimal, graph().live.data![2]]).toEqual([',', ['Dorf', '1.374']]);
  doc.undo();
  doc.undo();
  expect(graph().live.decimal).toBe('.');
});

test('the data window follows its graph, and loses nothing that was typed', async () => {
  const { app, editor } = hand;
  const { doc } = editor;
  const make = (x: number) =>
    doc.transact('Graph', () => createGraph(doc, 'layer', { x, y: 100, w: 100, h: 100 }));
  const [first, second] = [make(0), make(200)];
  editor.select([first]);
  await app.commands.run('graph.data');
  const el = await dataWindow();
  const data = app.graphData!;
  const table = [
    ['', 'A'],
    ['Q1', '1'],
  ];
  doc.transact('Data', () => updateGraph(doc, first, { data: table }));
  expect(data.data).toEqual(table);
  doc.undo();
  expect(data.data[4]).toEqual(['Q4', '6', '5']);

  data.pasteAt('7', 4, 2);
  editor.select([second]);
  data.apply();
  expect(data.data[4]).toEqual(['Q4', '6', '5']);
  editor.select([first]);
  expect(data.data[4]).toEqual(['Q4', '6', '7']);
  doc.undo();
  editor.select([first]);

  data.pasteAt('8\n9', 1, 1);
  editor.select([second]);
  expect(data.data[1]).toEqual(['Q1', '8', '2']);
  doc.transact('Data', () => updateGraph(doc, first, { data: table }));
  expect(el.textContent).toContain('The graph has changed');

  const other = app.addDocument(drawing());
  expect([data.apply(), el.textContent.includes('The graph is gone.')]).toEqual([false, true]);
  await app.closeDocument(other);

  const closing = app.closeDocument(editor);
  await pressInDialog('Apply');
  await pressInDialog("Don't Save");
  expect((doc.get(first) as GraphNode).live.data![2]).toEqual(['Q2', '9', '4']);
  expect([await closing, document.querySelector('.graph-data')]).toEqual([true, null]);
});

test('of several graphs only what is changed becomes the same', async () => {
  const { app, editor } = hand;
  const { doc } = editor;
  const make = (type: 'pie' | 'column', fontSize: number) =>
    doc.transact('Graph', () =>
      createGraph(doc, 'layer', { x: 0, y: 0, w: 100, h: 100 }, { type, options: { fontSize } }),
    );
  const ids = [make('pie', 9), make('column', 12)];
  editor.select(ids);
  const asked = app.commands.run('graph.type');
  const dialog = await vi.waitUntil(topDialog);
  expect(dialog.querySelector('[aria-checked="true"]')).toBeNull();
  expect(dialog.querySelector<HTMLInputElement>('[aria-label="Label size"]')!.value).toBe('');
  [...dialog.querySelectorAll('label')].find(each => each.textContent === 'Legend across top')!.click();
  await pressInDialog('OK');
  await asked;
  const found = ids.map(id => (doc.get(id) as GraphNode).live);
  expect(found.map(({ type, options }) => [type, options])).toEqual([
    ['pie', { fontSize: 9, legendTop: true }],
    ['column', { fontSize: 12, legendTop: true }],
  ]);

  // The arrow keys go on from the first of different sizes.
  const again = app.commands.run('graph.type');
  (await vi.waitUntil(topDialog)).querySelector<HTMLInputElement>('[aria-label="Label size"]')!.focus();
  press('ArrowUp');
  await pressInDialog('OK');
  await again;
  expect(ids.map(id => (doc.get(id) as GraphNode).live.options?.fontSize)).toEqual([10, 10]);
});

test('axes are enlarged with their graph where lines are', () => {
  const { doc } = hand.editor;
  const id = doc.transact('Graph', () => createGraph(doc, 'layer', { x: 0, y: 0, w: 100, h: 100 }));
  const widths = () => generateLive(doc, graph()).items.map(({ strokeWidth }) => strokeWidth);
  const before = widths();
  doc.transact('Scale', () => transformNodes(doc, [id], scaleMatrix(3)));
  expect(widths()).toEqual(before);
  doc.transact('Scale', () => transformNodes(doc, [id], scaleMatrix(2), { scaleStrokes: true }));
  expect(widths()).toEqual(before.map(width => 2 * Number(width)));
});

test('series keep their styles when numbers, order and single keys change', async () => {
  const { editor, app } = hand;
  const { doc } = editor;
  doc.transact('Graph', () => createGraph(doc, 'layer', { x: 100, y: 100, w: 200, h: 100 }));
  const [first, second] = graph().children;
  doc.transact('Style', () => doc.update(second, { fill: { type: 'solid', color: '#123456' } }));
  doc.transact('Order', () => doc.move(first, graph().id));
  const data = [
    ['', 'A', 'B', 'C'],
    ['Q1', '1', '2', '3'],
  ];
  doc.transact('Data', () => updateGraph(doc, graph().id, { data }));
  expect(colors()).toEqual(['#2f5fb3', '#123456', '#3c9a5f']);

  const steps = hand.steps();
  editor.select([second]);
  await app.commands.run('edit.clear');
  expect([colors(), hand.steps()]).toEqual([['#2f5fb3', '#123456', '#3c9a5f'], steps]);
  doc.transact('Data', () => updateGraph(doc, graph().id, { data: data.map(row => row.slice(0, 2)) }));
  expect(colors()).toEqual(['#2f5fb3']);
  doc.transact('Data', () => updateGraph(doc, graph().id, { data }));
  expect(colors()).toEqual(['#2f5fb3', '#e07a2e', '#3c9a5f']);

  const { items } = generateLive(doc, graph());
  expect(items.filter(({ source }) => source)).toHaveLength(6);
  editor.select([graph().id]);
  await app.commands.run('object.ungroup');
  expect(doc.children('layer')).toHaveLength(items.length);
});

test('new graphs take over the look of the last one, and nothing that belongs to its numbers', () => {
  rememberLook(hand.app, {
    legendTop: true,
    value: { manual: true, max: 100, prefix: '$', tickLength: 'full' },
  });
  expect(newGraphOptions(hand.app)).toEqual({
    legendTop: true,
    value: { tickLength: 'full', tickCount: 1 },
    series: {},
  });
});
