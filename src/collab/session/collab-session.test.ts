import { expect, it, vi } from 'vitest';
import { SharedRoom } from '../../../test/fixtures/shared-room';
import { createPath } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import { noteWritten } from '../../core/document/letter-places';
import type { Node, NodePatch } from '../../core/document/node';
import { CollabError } from '../../engines/sharing/collab-error';
import {
  applyCommentOps,
  editMessageOps,
  newThreadOps,
  resolveThreadOps,
} from '../../engines/sharing/comment-operations';
import type { CommentOp, DocumentComments } from '../../engines/sharing/records';
import { type LiveRoomState, serializeRoomState } from '../../engines/sharing/room-state';
import { CollabSession } from './collab-session';

const settled = () => new Promise(resolve => setTimeout(resolve));

function sessionOf(room: SharedRoom, name: string): CollabSession {
  const user = { uuid: name, username: name };
  return new CollabSession({ transport: room.transportOf(name), room: 'r', user, timers: false });
}

/** Anna shares a drawing with a text, and Ben joins. */
async function sharedDrawing() {
  const room = new SharedRoom();
  const doc = Document.create();
  const layer = doc.layers[0].id;
  doc.transact('Type', () =>
    doc.insert({ id: 't', type: 'text', name: '', text: 'one' } as unknown as Node, layer),
  );
  const anna = sessionOf(room, 'anna');
  await anna.create(doc, 'Poster');
  anna.bind(doc);
  const ben = await joined(room, 'ben');
  return { room, layer, anna, doc, ben: ben.session, copy: ben.doc };
}

async function joined(room: SharedRoom, name: string) {
  const session = sessionOf(room, name);
  const doc = documentOf(await session.join());
  session.bind(doc);
  await settled();
  return { session, doc };
}

const documentOf = (state: LiveRoomState) => Document.fromJSON(serializeRoomState(state));

const draw = (doc: Document, id: string) =>
  doc.transact('Draw', () => doc.insert(createPath([], true, {}, { id }), doc.layers[0].id));

const write = (doc: Document, text: string) => doc.transact('Type', () => doc.update('t', { text }));

const textIn = (doc: Document) => (doc.get('t') as { text?: string }).text;

it('sends what was drawn while the room was made, with the pictures in it', async () => {
  const room = new SharedRoom();
  const doc = Document.create();
  const author = { id: 'anna', name: 'anna' };
  const thread = (id: string, text: string) =>
    newThreadOps(`ct${id}`, `cm${id}`, author, text, { x: 0, y: 0 });
  const comment = (...ops: CommentOp[]) =>
    doc.setComments(applyCommentOps(doc.comments as DocumentComments | null, ops));
  comment(...thread('0', 'Smaller?'));
  const session = sessionOf(room, 'anna');
  const created = session.create(doc, 'Poster');
  draw(doc, 'early');
  doc.assets.set('photo', { data: 'data:,x' });
  const art = { root: 'i', nodes: [{ id: 'i', type: 'image', asset: 'photo' }] };
  doc.transact('Mask', () => doc.update('early', { opacityMask: { art } } as unknown as NodePatch));
  comment(...thread('1', 'Larger!'), ...editMessageOps('ct0', 'cm0', 'Smaller!'));
  comment(...resolveThreadOps('ct0', true, author), ...resolveThreadOps('ct1', true, author));
  await created;
  session.bind(doc);
  await settled();
  expect(room.shown.nodes.early).toBeDefined();
  expect(room.shown.comments).toEqual(doc.comments);
  expect(room.shown.assets).toHaveProperty('photo');
  expect(doc.dirty).toBe(false);
});

it('shows the words of one data set where two go to different ones at once, also those that are the same in two', async () => {
  const { doc, copy, anna, ben } = await sharedDrawing();
  const show = (drawing: Document, dataSet: string, text: string) =>
    drawing.transact('Apply Data Set', () => {
      drawing.update('t', { text, dataSet });
      drawing.updateRoot({ dataSet });
    });
  const words: Record<string, string> = { first: 'one', second: 'one', third: 'Zug' };
  show(doc, 'first', 'one');
  await settled();
  await ben.sync();
  show(copy, 'third', 'Zug');
  show(doc, 'second', 'one');
  await settled();
  await Promise.all([anna.sync(), ben.sync()]);
  for (const each of [doc, copy]) expect(textIn(each)).toBe(words[each.root.dataSet!]);
  expect(textIn(doc)).toBe(textIn(copy));
});

it('keeps what somebody types with its data set, also when others leave that while it is on its way', async () => {
  const { doc, copy, anna, ben } = await sharedDrawing();
  const dataSets = ['one', 'two'].map(words => ({ id: words, name: words, values: { v: words } }));
  const show = (words: string) =>
    doc.transact('Apply Data Set', () => {
      doc.update('t', { text: words, bindings: { text: 'v' }, dataSet: words });
      doc.updateRoot({ dataSets, dataSet: words });
    });
  show('two');
  await settled();
  await ben.sync();
  // One change is being sent, and another one waits.
  const { call } = ben.transport;
  const arrivals: (() => void)[] = [];
  ben.transport.call = async request => {
    if (request.op === 'commit') await new Promise<void>(resolve => arrivals.push(resolve));
    return call(request);
  };
  write(copy, 'two x');
  await settled();
  write(copy, 'two x y');
  show('one');
  await settled();
  await ben.sync();
  for (; arrivals.length; await settled()) arrivals.shift()!();
  await anna.sync();
  for (const each of [doc, copy]) {
    expect(textIn(each)).toBe('one');
    expect(each.root.dataSets?.map(({ values }) => values.v)).toEqual(['one', 'two x y']);
  }
});

it('keeps every word of two who type in one text, and each undoes only their own', async () => {
  const { doc, copy, anna, ben } = await sharedDrawing();
  write(doc, 'one two');
  write(copy, 'zero one');
  write(copy, 'zero one!');
  await settled();
  await anna.sync();
  write(doc, `${textIn(doc)}?`);
  await settled();
  await ben.sync();
  await anna.sync();
  expect([textIn(doc), textIn(copy)]).toEqual(['zero one two!?', 'zero one two!?']);
  copy.undo();
  copy.undo();
  await settled();
  await anna.sync();
  expect(textIn(doc)).toBe('one two?');
});

it('undoes one’s own look of a text without spaces in which somebody else has written', async () => {
  const { layer, doc, copy, ben } = await sharedDrawing();
  const minutes = { id: 'm', type: 'text', name: '', text: '会議の記録' } as unknown as Node;
  doc.transact('Type', () => doc.insert(minutes, layer));
  await settled();
  await ben.sync();
  for (const [start, text] of [
    [0, '春会議の記録'],
    [6, '春会議の記録会'],
  ] as const) {
    const old = doc.get('m')!;
    doc.transact('Type', () => noteWritten(old, doc.update('m', { text })!, { start, end: start }));
  }
  await settled();
  copy.transact('Bold', () => copy.update('m', { runs: [{ len: 5, fontWeight: 700 }] }));
  await settled();
  await ben.sync();
  expect(copy.get('m')).toMatchObject({ text: '春会議の記録会', runs: [{ len: 1 }, { len: 5 }, { len: 1 }] });
  copy.undo();
  expect(copy.get('m')).toMatchObject({ text: '春会議の記録会' });
  expect(copy.get('m')).not.toHaveProperty('runs');
});

it('loses no edit when an answer is lost', async () => {
  const { room, doc, anna } = await sharedDrawing();
  const { call } = anna.transport;
  anna.transport.call = async request => {
    await call(request);
    anna.transport.call = call;
    throw new CollabError('The line broke.');
  };
  draw(doc, 'a');
  await settled();
  expect(anna.status).toBe('offline');
  draw(doc, 'b');
  await anna.flush();
  expect([Object.keys(room.shown.nodes), anna.pending]).toEqual([expect.arrayContaining(['a', 'b']), []]);
  expect(doc.has('a') && doc.has('b')).toBe(true);
});

it('offers what the room refuses, and shows no picture that others can’t see', async () => {
  const { room, layer, doc, copy, anna, ben } = await sharedDrawing();
  const { call } = anna.transport;
  anna.transport.call = async request => {
    if (request.op === 'commit' && 'assets' in (request as { batch: object }).batch)
      throw new CollabError('This change is too large to share.', 413);
    return call(request);
  };
  const kept: Document[] = [];
  anna.on('rejected', ({ state }) => void kept.push(documentOf(state!)));
  doc.assets.set('photo', { data: `data:,${'x'.repeat(1_000_001)}` });
  doc.transact('Paste', () =>
    doc.insert({ id: 'p', type: 'image', asset: 'photo' } as unknown as Node, layer),
  );
  await settled();
  await ben.sync();
  expect([doc.has('p'), copy.has('p')]).toEqual([false, false]);
  expect(kept.map(each => [each.has('p'), each.assets.has('photo')])).toEqual([[true, true]]);
  expect(room.shown.assets).toEqual({});
});

it('keeps what is drawn in a page that has to be reloaded for an update', async () => {
  const { room, anna, doc } = await sharedDrawing();
  const { answer } = room;
  room.answer = () => {
    throw new CollabError('Reload the page.', 426);
  };
  const told = vi.fn();
  anna.on('outdated', told);
  draw(doc, 'late');
  await settled();
  await anna.sync();
  expect(told).toHaveBeenCalledExactlyOnceWith('Reload the page.');
  expect([anna.status, anna.pending.length, doc.has('late')]).toEqual(['offline', 1, true]);
  room.answer = answer;
  const user = { uuid: 'anna', username: 'anna' };
  const unsent = anna.pending;
  const again = new CollabSession({
    transport: room.transportOf('anna'),
    room: 'r',
    user,
    timers: false,
    unsent,
  });
  again.bind(documentOf(await again.join()));
  await settled();
  expect(room.shown.nodes).toHaveProperty('late');
});

it('hands out the work of who may no longer draw before it leaves the drawing', async () => {
  const { room, copy, ben } = await sharedDrawing();
  room.isAway = true;
  draw(copy, 'afternoon');
  await settled();
  room.isAway = false;
  const kept: Document[] = [];
  ben.on('locked', state => void kept.push(documentOf(state)));
  room.roles.set('ben', 'viewer');
  await ben.flush();
  expect(kept.map(doc => doc.has('afternoon'))).toEqual([true]);
  expect([copy.has('afternoon'), ben.role, ben.status]).toEqual([false, 'viewer', 'live']);
  // A late result of the program itself is no edit.
  copy.amendWithoutHistory('t', { name: 'Traced' });
  await settled();
  expect(kept).toHaveLength(1);
});

it('keeps what was written while drawing by who may from now on only comment', async () => {
  const { room, doc, copy, anna, ben } = await sharedDrawing();
  room.isAway = true;
  draw(copy, 'first');
  ben.comment(newThreadOps('ct1', 'cm1', { id: 'ben', name: 'ben' }, 'Larger!', { x: 0, y: 0 }));
  draw(copy, 'second');
  await settled();
  room.isAway = false;
  room.roles.set('ben', 'commenter');
  await ben.flush();
  await anna.sync();
  expect([copy, doc].map(each => each.has('first') || each.has('second'))).toEqual([false, false]);
  for (const { comments } of [copy, doc]) expect(JSON.stringify(comments)).toContain('Larger!');
});

it('ends with all that others had drawn when the owner stops sharing', async () => {
  const { room, doc, copy, anna, ben } = await sharedDrawing();
  draw(copy, 'last');
  await settled();
  room.isStopped = true;
  const endings: string[] = [];
  for (const session of [anna, ben]) session.on('ended', ({ kind }) => void endings.push(kind));
  draw(copy, 'late');
  await settled();
  await anna.sync();
  expect(endings).toEqual(['closed', 'closed']);
  expect([doc.has('last'), copy.has('late')]).toEqual([true, true]);
});

it('shares comments, which others hear of', async () => {
  const { copy, doc, anna, ben } = await sharedDrawing();
  const heard: string[] = [];
  anna.on('remote-comments', ({ by }) => void heard.push(by.username));
  ben.comment(newThreadOps('ct1', 'cm1', { id: 'ben', name: 'ben' }, 'Larger!', { x: 0, y: 0 }));
  await settled();
  await anna.sync();
  expect(heard).toEqual(['ben']);
  expect([doc.comments, copy.dirty]).toEqual([copy.comments, false]);
});
