import { expect, test } from 'vitest';
import { createImage } from '../../src/core/document/create-node';
import { Document } from '../../src/core/document/document';
import { checkOutcome } from './room-states';

test('a drawing takes the pictures that a file may show, however many it showed before', () => {
  const { nodes, layers } = Document.create();
  const half = (letter: string) => ({ data: `data:,${letter.repeat(70_000_000)}` });
  const photo = (id: string) => ({ id, put: createImage(id, 9, 9, undefined, { id, parent: layers[0].id }) });
  const assets = new Map([
    ['a', half('a')],
    ['b', half('b')],
  ]);
  const state = { nodes: new Map(nodes), assets, comments: null };
  const check = (...ids: string[]) => checkOutcome(state, { id: 'x', nodes: ids.map(photo) });
  check('b');
  expect(() => check('a', 'b')).toThrow('too large');
  checkOutcome(state, { id: 'x', assets: { c: half('c') } });
  state.nodes.set('a', photo('a').put);
  expect(() => checkOutcome(state, { id: 'x', assets: { c: half('c') } })).toThrow('too large');
  checkOutcome(state, { id: 'x', nodes: [{ id: 'a', set: { opacity: 0.5 } }] });
});
