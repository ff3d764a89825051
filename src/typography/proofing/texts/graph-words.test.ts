import { expect, test } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { createGroup } from '../../../core/document/create-node';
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
