import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createImage } from '../../src/core/document/create-node';
import { Document } from '../../src/core/document/document';
import { checkBatch } from '../../src/engines/sharing/check-batch';
import type { ChangeBatch } from '../../src/engines/sharing/records';
import { namedAssets } from './named-assets';
import { checkOutcome, RoomDrawing } from './room-drawing';
import { RoomRecords } from './room-records';

import { RoomStore } from './room-store';
import { splitStore } from './split-store';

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

test('pictures that are placed and deleted again and again don’t fill the disk; who brings one back carries it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessary-room-'));
  const store = new RoomStore(folder);
  const room = new RoomRecords(store, 'r');
  const { nodes, layers } = Document.create();
  room.transaction(() => {
    room.checkpoint = { seq: 0, nodes: [...nodes], comments: null };
  });
  const drawing = new RoomDrawing(room, 9000);
  const keep = (batch: Omit<ChangeBatch, 'id'>) => {
    const seq = room.head + 1;
    const assets = { ...batch.assets, ...drawing.broughtBack({ id: '', ...batch }) };
    const kept = { id: `b${seq}`, ...batch, assets };
    const by = { uuid: 'u', username: 'u' };
    room.transaction(() => room.append({ seq, by, session: null, time: Date.now(), batch: kept }));
    drawing.dropOldPictures();
  };
  const picture = (n: number) => ({ [`a${n}`]: { data: `data:,${'x'.repeat(790)}` } });
  const place = (n: number) => ({
    id: `i${n}`,
    put: createImage(`a${n}`, 9, 9, undefined, { id: `i${n}`, parent: layers[0].id }),
  });
  keep({ assets: picture(0), nodes: [place(0)] });
  for (let n = 1; n < 40; n++) {
    keep({ assets: picture(n), nodes: [place(n)] });
    keep({ nodes: [{ id: `i${n}`, del: true }] });
  }
  expect(room.assetsWeight).toBeLessThan(10_000);
  expect([room.asset('a0'), room.asset('a39')]).not.toContain(undefined);
  expect(room.asset('a1')).toBeUndefined();
  expect([...room.changes(1, room.head)]).toHaveLength(79);

  const anew = new RoomDrawing(room);
  for (const known of [drawing, anew])
    expect(() => known.broughtBack({ id: '', nodes: [place(1)] })).toThrow('deleted long ago');
  expect(anew.broughtBack({ id: '', nodes: [place(39)] })).toEqual(picture(39));
  keep({ nodes: [place(1)], assets: picture(1) });
  expect([...new RoomDrawing(room).loadForNewcomer().state.assets.keys()].sort()).toEqual(['a0', 'a1']);
  await store.close();
  await rm(folder, { recursive: true });
});

test('changes that weigh much go, the oldest first, and only what is left counts', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessary-room-'));
  const store = new RoomStore(folder);
  const room = new RoomRecords(store, 'r');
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
      room.dropAsset('a');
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
  expect(() => checkBatch({ id: 'x', nodes: [{ id: 'a', set }] })).toThrow('Invalid change.');
});

test('rooms that earlier versions kept in one store get stores of their own', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessary-room-'));
  const all = new RoomStore(folder);
  const guest = { room: 'b', uuid: 'u' };
  all.transaction(() => {
    for (const room of ['a', 'b'])
      for (const kind of ['meta', 'seq']) all.put([room, kind], `${kind} of ${room}`);
    all.put(['', 'guest', 'x'], guest);
  });
  await all.close();
  // Somebody ended the host while it did this before.
  const half = new RoomStore(join(folder, 'a'));
  half.transaction(() => half.put(['a', 'half'], 1));
  await half.close();
  await splitStore(folder);
  await splitStore(folder);
  const [a, b] = ['a', 'b'].map(room => new RoomStore(join(folder, room)));
  expect([a, b].map(store => store.keys([''], ['z']))).toEqual([
    [
      ['a', 'meta'],
      ['a', 'seq'],
    ],
    [
      ['', 'guest', 'x'],
      ['b', 'meta'],
      ['b', 'seq'],
    ],
  ]);
  expect([a.get(['a', 'seq']), b.get(['', 'guest', 'x'])]).toEqual(['seq of a', guest]);
  expect((await readdir(folder)).sort()).toEqual(['a', 'b']);
  for (const store of [a, b]) await store.close();
  await rm(folder, { recursive: true });
});
