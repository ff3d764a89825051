import { expect, test } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { createGroup } from '../../../core/document/create-node';
import { layoutGraph } from '../../../live/graph/graph-layout';
import type { GraphRecord } from '../../../live/graph/graph-record';
import { GRAPH_WORDS } from './graph-words';

test('a word that is replaced everywhere changes in headings and labels of graphs, not among their numbers', () => {
  const data = [
    ['', '"12"'],
    ['Part 12', '12'],
  ];
  const doc = drawing({
    ...createGroup(),
    id: 'g',
    live: { kind: 'graph', type: 'column', data, options: {}, frame: { w: 400, h: 200 } },
  });
  doc.transact('Replace All', () => GRAPH_WORDS.rewrite(doc, words => words.replace('12', '112')));
  expect(doc.get('g')?.live?.data).toEqual([
    ['', '"112"'],
    ['Part 112', '12'],
  ]);
});

test('hyphens that become minus signs everywhere do so on the axes of graphs, too', () => {
  const data = [
    ['', 'Result'],
    ['2025', '(5)'],
  ];
  const live: GraphRecord = { kind: 'graph', type: 'column', data, options: {}, frame: { w: 400, h: 200 } };
  const doc = drawing({ ...createGroup(), id: 'g', live });
  const lowest = () => layoutGraph(doc.get('g')?.live as GraphRecord).texts[0].text;
  const replaceAll = (words: string) =>
    doc.transact('Replace All', () => GRAPH_WORDS.rewrite(doc, each => each.replace('-', words)));
  replaceAll('');
  expect(lowest()).toBe('-5');
  replaceAll('\u2212');
  expect(lowest()).toBe('\u22125');
});
