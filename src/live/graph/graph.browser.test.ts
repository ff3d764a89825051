import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { SolidPaint } from '../../core/document/paint-types';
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

function press(key: string): void {
  cell().dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true, bubbles: true }));
}

test('a table that is pasted into a new graph takes the place of the sample', async () => {
  hand.app.setTool('graph-line');
  hand.drag([
    [100, 100],
    [200, 150],
    [300, 220],
  ]);
  await vi.waitFor(() => expect(cell().ariaLabel).toBe('Row 1, column A'));
  expect(paste('1,234')).toBe(false);
  expect(paste('\tA, B\nQ1\t1,5\nQ2\t2\n')).toBe(true);
  expect(topDialog()?.textContent).toContain('Pasted 3 rows.');
  press('ArrowDown');
  press('Tab');
  cell().value = '7';
  cell().dispatchEvent(new Event('input'));
  press('Escape');
  expect(cell().value).toBe('1,5');
  await pressInDialog('Apply');
  await vi.waitFor(() => expect(hand.steps()).toEqual(['Line Graph', 'Graph Data']));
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

  editor.select([second]);
  await app.commands.run('edit.clear');
  expect(colors()).toEqual(['#2f5fb3', '#123456', '#3c9a5f']);
  doc.transact('Data', () => updateGraph(doc, graph().id, { data: data.map(row => row.slice(0, 2)) }));
  expect(colors()).toEqual(['#2f5fb3']);

  const { items } = generateLive(doc, graph());
  expect(items.filter(({ source }) => source)).toHaveLength(2);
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
