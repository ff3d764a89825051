import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createImage } from '../../src/core/document/create-node';
import { Document } from '../../src/core/document/document';
import { validateBatch } from '../../src/engines/sharing/validate-batch';
import { namedAssets } from './named-assets';
import { checkOutcome, RoomDrawing } from './room-drawing';
import { RoomRecords } from './room-records';
import { RoomStore } from './room-store';

test('a drawing takes the pictures that a file may show, however many it showed before', () => {
  const { nodes, layers } = Document.create();
  const half = (letter: string) => ({ data: `data:,${letter.repeat(70_000_000)}` });
  const photo = (id: string) => ({ id, put: createImage(id, 9, 9, undefined, { id, parent: layers[0].id }) });
  const assets = new Map([
    ['a', half('a')],
    ['b', half('b')],
  ]);
  const state = { nodes: new Map(nodes), assets, comments: null, names: new Map() };
  const check = (...ids: string[]) => checkOutcome(state, { id: 'x', nodes: ids.map(photo) });
  check('b');
  expect(() => check('a', 'b')).toThrow('too large');
  checkOutcome(state, { id: 'x', assets: { c: half('c') } });
  state.nodes.set('a', photo('a').put);
  expect(() => checkOutcome(state, { id: 'x', assets: { c: half('c') } })).toThrow('too large');
  checkOutcome(state, { id: 'x', nodes: [{ id: 'a', set: { opacity: 0.5 } }] });
});

test('whoever comes gets no pictures that were deleted, until a change brings them back', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessary-room-'));
  const store = new RoomStore(folder);
  const room = new RoomRecords(store);
  const { nodes, layers } = Document.create();
  const photo = { data: 'data:,x' };
  room.transaction(() => {
    room.addAssets([['photo', photo]]);
    room.checkpoint = { seq: 0, nodes: [...nodes], comments: null, names: [] };
  });
  const drawing = new RoomDrawing(room);
  expect(drawing.loadForNewcomer().state.assets.size).toBe(0);
  const put = createImage('photo', 9, 9, undefined, { id: 'i', parent: layers[0].id });
  const batch = { id: 'b', nodes: [{ id: 'i', put }] };
  const assets = drawing.broughtBack(batch);
  expect(assets).toEqual({ photo });
  const by = { uuid: 'u', username: 'u' };
  room.transaction(() =>
    room.append({ seq: 1, by, session: null, time: Date.now(), batch: { ...batch, assets } }),
  );
  for (const known of [drawing, new RoomDrawing(room)])
    expect([...known.loadForNewcomer().state.assets]).toEqual([['photo', photo]]);
  await store.close();
  await rm(folder, { recursive: true });
});

test('keeps the outcome of changes that take long to read, so that nobody waits for them who opens the drawing', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessary-room-'));
  const store = new RoomStore(folder);
  const room = new RoomRecords(store);
  const by = { uuid: 'u', username: 'u' };
  const batch = { id: 'b', nodes: [{ id: 'root', set: { name: 'Poster' } }] };
  room.transaction(() => {
    room.checkpoint = { seq: 0, nodes: [...Document.create().nodes], comments: null, names: [] };
    room.append({ seq: 1, by, session: null, time: Date.now(), batch });
  });
  let time = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => time);
  const { changes } = room;
  room.changes = function* (...range) {
    time += 2000;
    yield* changes.apply(room, range);
  };
  new RoomDrawing(room).keepCheckpoint();
  clock.mockRestore();
  expect(room.checkpoint!.seq).toBe(1);
  await store.close();
  await rm(folder, { recursive: true });
});

test('changes that weigh much go, the oldest first, and only what is left counts', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessary-room-'));
  const store = new RoomStore(folder);
  const room = new RoomRecords(store);
  const by = { uuid: 'u', username: 'u' };
  const change = (seq: number) => {
    const batch = { id: `b${seq}`, nodes: [{ id: 'a', set: { name: 'x'.repeat(1000) } }] };
    room.transaction(() => room.append({ seq, by, session: null, time: Date.now(), batch }));
  };
  const left = () => Array.from(room.changes(1, room.head), ({ seq }) => seq);
  for (let seq = 1; seq <= 10; seq++) change(seq);
  const all = room.logWeight;
  room.transaction(() => room.forgetBefore(6, all));
  expect([left(), room.logWeight / all]).toEqual([[6, 7, 8, 9, 10], expect.closeTo(0.5, 1)]);
  room.transaction(() => room.forgetBefore(0, all / 4));
  expect(left()).toEqual([9, 10]);
  expect(() =>
    room.transaction(() => {
      room.addAssets([['a', { data: 'data:,x' }]]);
      throw new Error('No.');
    }),
  ).toThrow('No.');
  expect(room.assetIds()).toEqual([]);
  await store.close();
  await rm(folder, { recursive: true });
});

test('what a guest makes up holds up nobody else', () => {
  const many = Array.from({ length: 20_000 }, (_, index) => String(index));
  const begun = performance.now();
  const profiles = many.map(number => `icc-${number}`);
  expect(namedAssets([many.map(number => `icc:${number}`)], profiles).size).toBe(many.length);
  expect(performance.now() - begun).toBeLessThan(2000);
  const set = Object.fromEntries(many.map(name => [`k${name}`, 1]));
  expect(() => validateBatch({ id: 'x', nodes: [{ id: 'a', set }] })).toThrow('Invalid change.');
});
