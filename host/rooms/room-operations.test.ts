import { mkdtemp, rm } from 'node:fs/promises';
import type { Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { createImage, createText } from '../../src/core/document/create-node';
import { Document } from '../../src/core/document/document';
import { firstNames, type LetterNames } from '../../src/core/document/letter-names';
import type { Node } from '../../src/core/document/node';
import type { CollabAnswer, CollabOperations, RoomMessage } from '../../src/engines/sharing/api';
import type { ChangeBatch, CommentOp, PresenceEntry } from '../../src/engines/sharing/records';
import { enterHost } from '../../test/fixtures/enter-host';
import { startHost } from '../server';

let folder: string;
let server: Server;
let address: string;
let ann: Caller;
let ben: Caller;
/** By which the host knows the browser of the second one. */
let secret: string;

/** Somebody who asks the host; `refusal` answers status and message. */
interface Caller {
  uuid: string;
  token: string;
  ask<Op extends keyof CollabOperations>(
    op: Op,
    room: string,
    request: CollabOperations[Op]['request'],
  ): Promise<CollabAnswer<Op>>;
  refusal(op: string, room: string, request?: object): Promise<[status: number, message: string]>;
}

function caller(token: string, uuid = ''): Caller {
  const post = (body: unknown) =>
    fetch(`${address}api`, {
      method: 'POST',
      headers: { 'X-Tessary-Token': token },
      body: JSON.stringify(body),
    });
  return {
    uuid,
    token,
    ask: async (op, room, request) => {
      const response = await post({ op, room, ...request });
      if (!response.ok) throw new Error(await response.text());
      return response.json();
    },
    refusal: async (op, room, request) => {
      const response = await post({ op, room, ...request });
      return [response.status, (await response.json()).message];
    },
  };
}

async function start(): Promise<void> {
  const host = await startHost({ page: folder, folder: join(folder, 'files'), username: 'ann', port: 0 });
  server = host.server;
  const entered = await enterHost(host.address);
  address = entered.address;
  ann = caller(entered.token, entered.uuid);
  if (!ben) return;
  // Tokens end with the host; browsers are still known.
  const headers = { 'X-Tessary-Secret': secret };
  const known = await fetch(`${address}host/enter`, { method: 'POST', headers });
  ben = caller((await known.json()).token, ben.uuid);
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tessary-rooms-'));
  await start();
  const headers = { 'X-Tessary-Token': ann.token };
  const invited = await fetch(`${address}host/invite?name=ben`, { method: 'POST', headers });
  const entered = await enterHost(await invited.json());
  ({ secret } = entered);
  ben = caller(entered.token, entered.uuid);
});

afterAll(async () => {
  server.close();
  await rm(folder, { recursive: true });
});

let made = 0;

/** A shared drawing with one layer and nothing on it. */
async function share(): Promise<{ room: string; layerId: string }> {
  const room = `room${++made}`;
  const { nodes } = JSON.parse(JSON.stringify(Document.create().toJSON()));
  await ann.ask('create', room, { name: 'Poster', state: { nodes, assets: {}, comments: null } });
  const layerId = nodes.root.children[0];
  return { room, layerId };
}

const rectangle = (id: string, parent: string, x = 0): Node =>
  ({ id, type: 'group', name: `at ${x}`, parent, children: [] }) as unknown as Node;

const photo = (id: string, parent: string, assetId: string) =>
  createImage(assetId, 10, 10, undefined, { id, parent });

let batches = 0;
const batch = (change: Partial<ChangeBatch>): { session: string; batch: ChangeBatch } => ({
  session: 's1',
  batch: { id: `batch${++batches}`, ...change },
});

describe('a room', () => {
  it('numbers changes, and takes each of them once', async () => {
    const { room, layerId } = await share();
    const first = batch({ nodes: [{ id: 'one', put: rectangle('one', layerId) }] });
    expect(await ann.ask('commit', room, first)).toEqual({ seq: 1 });
    const twice = await Promise.all([1, 2].map(() => ann.ask('commit', room, first)));
    expect(twice).toEqual([
      { seq: 1, duplicate: true },
      { seq: 1, duplicate: true },
    ]);
    const others = [2, 3, 4].map(n =>
      ann.ask('commit', room, batch({ nodes: [{ id: 'one', set: { name: `name ${n}` } }] })),
    );
    expect((await Promise.all(others)).map(({ seq }) => seq).sort()).toEqual([2, 3, 4]);
    const { head, records, more } = await ann.ask('sync', room, { since: 1 });
    expect([head, records.map(({ seq }) => seq), more]).toEqual([4, [2, 3, 4], false]);
    expect(records[0].by).toEqual({ uuid: ann.uuid, username: 'ann' });
  });

  it('is the same after the host was started again, also beyond a checkpoint', async () => {
    const { room, layerId } = await share();
    const picture = { data: 'data:image/png;base64,AA==', mime: 'image/png' };
    const nodes = [
      { id: 'one', put: rectangle('one', layerId) },
      { id: 'photo', put: photo('photo', layerId, 'img') },
      { id: 'words', put: createText('one', 0, 0, { id: 'words', parent: layerId }) },
    ];
    const names: LetterNames = [...firstNames('one'), ['ann', 7, 4]];
    const typed = { was: { text: 'one', names: firstNames('one') }, now: { text: 'one two', names } };
    await ann.ask('commit', room, batch({ nodes, assets: { img: picture } }));
    await ann.ask('commit', room, batch({ nodes: [{ id: 'words', text: typed }] }));
    for (let n = 3; n <= 203; n++)
      await ann.ask('commit', room, batch({ nodes: [{ id: 'one', set: { name: `name ${n}` } }] }));
    const before = await ann.ask('join', room, {});
    server.close();
    await start();
    const after = await ann.ask('join', room, {});
    expect(after).toEqual({ ...before, serverTime: after.serverTime });
    expect(after.seq).toBe(203);
    expect(after.state.nodes.one.name).toBe('name 203');
    expect(after.state.assets).toEqual({ img: picture });
    expect(after.state.names).toEqual({ words: names });
    const { records, more } = await ann.ask('sync', room, { since: 0 });
    expect([records.length, more, records[0].batch.assets]).toEqual([200, true, { img: picture }]);
    expect(await ann.ask('sync', room, { since: 500 })).toMatchObject({ reset: true, records: [] });
  });

  it('refuses what would leave a damaged drawing behind', async () => {
    const { room, layerId } = await share();
    const refused = async (nodes: unknown[]) =>
      (await ann.refusal('commit', room, batch({ nodes: nodes as ChangeBatch['nodes'] })))[0];
    await ann.ask('commit', room, batch({ nodes: [{ id: 'one', put: rectangle('one', layerId) }] }));
    const before = await ann.ask('join', room, {});
    for (const nodes of [
      [{ id: 'root', del: true }],
      [{ id: 'root', set: { type: 'path' } }],
      [{ id: 'root', unset: ['artboards'] }],
      [{ id: 'root', set: { parent: 'one' } }],
      [{ id: 'symbols', put: rectangle('symbols', layerId) }],
      [{ id: 'root', put: { ...rectangle('root', ''), type: 'path' } }],
      [{ id: 'one', set: { type: 'path' } }],
      [{ id: 'one', set: { children: [] } }],
      [{ id: 'one', set: { opacity: 'none' } }],
      [{ id: 'one', text: { was: { text: '' }, now: { text: 'ab', names: [['ann', 0, 1]] } } }],
      [{ id: 'two', put: { type: 'path' } }],
      [{ id: 'a/b', del: true }],
      [{ id: 'one' }],
      [1, 2].map(opacity => ({ id: 'one', set: { opacity } })),
      Array.from({ length: 1100 }, (_, n) => {
        const id = `deep${n}`;
        return { id, put: { ...rectangle(id, n ? `deep${n - 1}` : layerId), children: [`deep${n + 1}`] } };
      }),
    ])
      expect([JSON.stringify(nodes).slice(0, 80), await refused(nodes)]).toEqual([
        expect.anything(),
        expect.toSatisfy(status => status === 400 || status === 422),
      ]);
    const picture = { img: { data: 'javascript:1' } };
    expect((await ann.refusal('commit', room, batch({ assets: picture })))[0]).toBe(400);
    const after = await ann.ask('join', room, {});
    expect(after.state).toEqual(before.state);
  });

  it('takes what is large, and sends pictures in several answers', async () => {
    const { room, layerId } = await share();
    for (const [id, size] of Object.entries({ a: 18_000_000, b: 1 })) {
      const assets = { [id]: { data: `data:,${'x'.repeat(size)}` } };
      await ann.ask('commit', room, batch({ assets }));
    }
    const { records, more } = await ann.ask('sync', room, { since: 0 });
    expect([records.length, more]).toEqual([1, true]);
    expect(await ann.ask('sync', room, { since: 1 })).toMatchObject({ records: [{ seq: 2 }], more: false });
    const ids = Array.from({ length: 25_000 }, (_, n) => `n${n}`);
    const all = ids.map(id => ({ id, put: rectangle(id, layerId) }));
    expect(await ann.ask('commit', room, batch({ nodes: all }))).toEqual({ seq: 3 });
  });

  it('gives nobody what was deleted before they came, until it is brought back', async () => {
    const { room, layerId } = await share();
    const assets = { img: { data: 'data:image/png;base64,AA==' } };
    const nodes = [{ id: 'one', put: photo('one', layerId, 'img') }];
    await ann.ask('commit', room, batch({ assets }));
    await ann.ask('commit', room, batch({ nodes }));
    const { token: invite } = await ann.ask('invite', room, { role: 'viewer' });
    const come = async () => caller('').ask('join', room, { invite, guestName: 'Eve' });
    expect((await come()).state.assets).toEqual(assets);
    await ann.ask('commit', room, batch({ nodes: [{ id: 'one', del: true }] }));
    const { state, secret, seq } = await come();
    expect(state.assets).toEqual({});
    const eve = caller(secret!);
    expect(await eve.ask('sync', room, { since: 0 })).toMatchObject({ reset: true, records: [] });
    server.close();
    await start();
    await ann.ask('commit', room, batch({ nodes }));
    expect((await eve.ask('sync', room, { since: seq })).records).toMatchObject([{ batch: { assets } }]);
    await ann.ask('commit', room, batch({ nodes: [{ id: 'two', put: photo('two', layerId, 'img') }] }));
    const [{ batch: copied }] = (await eve.ask('sync', room, { since: seq + 1 })).records;
    expect(copied.assets).toBeUndefined();
    expect((await come()).state.assets).toEqual(assets);
  });

  it('keeps ids that plain objects would stumble over', async () => {
    const { room, layerId } = await share();
    for (const id of ['__proto__', 'constructor'])
      await ann.ask('commit', room, batch({ nodes: [{ id, put: rectangle(id, layerId) }] }));
    const { state } = await ann.ask('join', room, {});
    expect(Object.keys(state.nodes)).toEqual(expect.arrayContaining(['__proto__', 'constructor']));
    expect(state.nodes[layerId].children).toEqual(['__proto__', 'constructor']);
  });

  it('lets members fetch the last changes after it was closed, and takes no more', async () => {
    const { room, layerId } = await share();
    await ann.ask('invite-user', room, { username: 'ben' });
    await ben.ask('join', room, {});
    await ben.ask('commit', room, batch({ nodes: [{ id: 'one', put: rectangle('one', layerId) }] }));
    await ann.ask('stop', room, {});
    const late = batch({ nodes: [{ id: 'two', put: rectangle('two', layerId) }] });
    const stopped = [410, 'The owner stopped sharing this document.'];
    expect(await ben.refusal('commit', room, late)).toEqual(stopped);
    expect(await ben.refusal('join', room)).toEqual(stopped);
    expect(await ann.ask('sync', room, { since: 0 })).toMatchObject({ stopped: true, records: [{ seq: 1 }] });
    const state = { nodes: {}, assets: {}, comments: null };
    expect((await ann.refusal('create', room, { name: '', state }))[0]).toBe(409);
  });
});

describe('access', () => {
  it('is for members, and as their role says', async () => {
    const { room, layerId } = await share();
    const edit = () => batch({ nodes: [{ id: 'one', put: rectangle('one', layerId) }] });
    expect((await ben.refusal('join', room))[0]).toBe(403);
    expect((await ben.refusal('sync', room, { since: 0 }))[0]).toBe(403);
    expect((await caller('').refusal('sync', room, { since: 0 }))[0]).toBe(401);
    expect((await caller('old').refusal('commit', room, edit()))[0]).toBe(401);
    await ann.ask('invite-user', room, { username: ' @Ben ', role: 'viewer' });
    expect((await ben.ask('join', room, {})).role).toBe('viewer');
    expect((await ben.refusal('commit', room, edit()))[0]).toBe(403);
    expect(await ben.ask('members', room, {})).not.toHaveProperty('invites');
    expect((await ben.refusal('invite', room))[0]).toBe(403);
    await ann.ask('role', room, { uuid: ben.uuid, role: 'commenter' });
    expect((await ben.refusal('commit', room, edit()))[0]).toBe(403);
    await ann.ask('role', room, { uuid: ben.uuid, role: 'editor' });
    expect((await ben.ask('commit', room, edit())).seq).toBe(1);
    await ann.ask('role', room, { uuid: ben.uuid, role: 'removed' });
    expect((await ben.refusal('sync', room, { since: 0 }))[0]).toBe(403);
    const { token } = await ann.ask('invite', room, {});
    expect(await ben.refusal('join', room, { invite: token })).toEqual([
      403,
      'Your access to this document was removed.',
    ]);
    await ann.ask('invite-user', room, { username: 'ben', role: 'commenter' });
    expect((await ben.ask('sync', room, { since: 0 })).role).toBe('commenter');
  });

  it('by a link lets guests in, under any name and with no more rights than it gives', async () => {
    const { room } = await share();
    await ann.ask('invite-user', room, { username: 'ben', role: 'editor' });
    const link = await ann.ask('invite', room, { role: 'commenter', review: true });
    const stranger = caller('');
    expect((await stranger.refusal('join', room, { guestName: 'ben' }))[0]).toBe(403);
    expect((await stranger.refusal('join', room, { invite: link.token }))[0]).toBe(400);
    const joined = await stranger.ask('join', room, { invite: link.token, guestName: ' ben\n' });
    expect(joined).toMatchObject({
      role: 'commenter',
      review: true,
      user: { username: 'ben', guest: true },
    });
    const guest = caller(joined.secret!);
    expect(await guest.ask('join', room, {})).toMatchObject({ user: joined.user, role: 'commenter' });
    const { uuid } = joined.user;
    expect((await ann.refusal('role', room, { uuid, role: 'editor' }))[0]).toBe(400);
    const other = await share();
    expect((await guest.refusal('sync', other.room, { since: 0 }))[0]).toBe(401);
    expect((await guest.refusal('create', 'own', { name: '', state: {} }))[0]).toBe(403);

    expect((await ann.ask('members', room, {})).invites).toMatchObject([{ role: 'commenter', review: true }]);
    await ann.ask('revoke-invites', room, {});
    const second = await ann.ask('invite', room, { role: 'viewer' });
    expect((await guest.refusal('sync', room, { since: 0 }))[0]).toBe(403);
    expect((await guest.refusal('join', room, { invite: link.token }))[0]).toBe(403);
    expect((await guest.ask('join', room, { invite: second.token })).role).toBe('viewer');
  });

  it('by a link ends with the access of who made it', async () => {
    const headers = { 'X-Tessary-Token': ann.token };
    const post = async (path: string) =>
      (await fetch(`${address}host/${path}`, { method: 'POST', headers })).json();
    const { token, uuid } = await enterHost(await post('invite?name=cid'));
    const cid = caller(token);
    const { nodes } = JSON.parse(JSON.stringify(Document.create().toJSON()));
    await cid.ask('create', 'own', { name: '', state: { nodes, assets: {}, comments: null } });
    const { token: invite } = await cid.ask('invite', 'own', {});
    const link = { invite, guestName: 'Somebody' };
    const guest = caller((await caller('').ask('join', 'own', link)).secret!);
    await guest.ask('sync', 'own', { since: 0 });
    await post(`withdraw?uuid=${uuid}`);
    expect((await guest.refusal('sync', 'own', { since: 0 }))[0]).toBe(403);
    for (const who of [guest, caller(''), ben]) expect((await who.refusal('join', 'own', link))[0]).toBe(403);
  });

  it('leaves room for others, however many guests and windows there are', async () => {
    const { room } = await share();
    const { token: invite } = await ann.ask('invite', room, { role: 'commenter', review: true });
    const come = async () =>
      caller((await caller('').ask('join', room, { invite, guestName: 'Eve' })).secret!);
    const [away, present] = [await come(), await come()];
    const open = (window: number) => present.ask('presence', room, { session: `w${window}`, state: {} });
    for (let window = 0; window < 4; window++) await open(window);
    await expect(open(4)).rejects.toThrow('participant limit');
    for (let n = 2; n <= 200; n++) await come();
    expect((await away.refusal('sync', room, { since: 0 }))[0]).toBe(401);
    await present.ask('sync', room, { since: 0 });
    const { members } = await ann.ask('members', room, {});
    expect(members.filter(({ guest }) => guest)).toHaveLength(200);
    expect((await ann.ask('presence', room, { session: 'a', state: {} })).roster).toHaveLength(5);
  });

  it.each(['', '.', '../people', 'a/b', 'x'.repeat(101)])('is no way to other places: %j', async room => {
    const state = { nodes: {}, assets: {}, comments: null };
    for (const [op, request] of Object.entries({ create: { name: '', state }, join: {} }))
      expect(await ann.refusal(op, room, request)).toEqual([400, 'Invalid document id.']);
    const path = `${address.replace('http', 'ws')}api/room?${new URLSearchParams({ room, session: 's' })}`;
    const socket = new WebSocket(path, ['tessary', ann.token], { origin: address.slice(0, -1) });
    await expect(new Promise((_, reject) => socket.on('error', reject))).rejects.toThrow('400');
  });

  it.each([
    ['invite', { review: true }, 'Review links let people comment.'],
    ['invite', { role: 'owner' }, 'Choose a role an invitation can give.'],
    ['invite-user', { username: 'Ann' }, 'You already own this document.'],
    ['invite-user', { username: 'a b' }, 'Enter a username.'],
    ['role', { uuid: 'nobody', role: 'viewer' }, 'That person is not a member.'],
    ['steal', {}, 'Unknown operation.'],
  ])('refuses %s with %j', async (op, request, message) => {
    const { room } = await share();
    expect((await ann.refusal(op, room, request))[1]).toBe(message);
  });
});

describe('comments', () => {
  const anchor = { x: 1, y: 2 };
  const thread = (t: string, id: string, name: string): CommentOp[] => {
    const author = { id, name };
    return [
      { t, create: { created: 1, author, anchor, resolved: false } },
      { t, m: 'm1', create: { created: 1, author, text: 'Larger!' } },
    ];
  };

  it('bear the names by which the host knows their authors', async () => {
    const { room } = await share();
    await ann.ask('invite-user', room, { username: 'ben', role: 'commenter' });
    await ben.ask('join', room, {});
    await ben.ask('commit', room, batch({ comments: thread('t1', ben.uuid, 'ann') }));
    expect((await ben.refusal('commit', room, batch({ comments: thread('t2', ann.uuid, 'ann') })))[0]).toBe(
      403,
    );
    const resolvedBy = { id: ann.uuid, name: 'The client' };
    const resolving = { t: 't1', set: { resolved: true, resolvedBy, resolvedAt: 5 } };
    await ann.ask('commit', room, batch({ comments: [resolving] }));
    const { comments } = (await ben.ask('join', room, {})).state;
    expect(comments!.threads.t1).toMatchObject({
      author: { id: ben.uuid, name: 'ben' },
      messages: { m1: { author: { name: 'ben' }, text: 'Larger!' } },
      resolvedBy: { id: ann.uuid, name: 'ann' },
    });
    const { records } = await ann.ask('sync', room, { since: 0 });
    expect(records[0].batch.comments![0]).toMatchObject({ create: { author: { name: 'ben' } } });
  });

  it('are checked against what their own change makes, too', async () => {
    const { room } = await share();
    const ops = (...more: unknown[]) =>
      batch({ comments: [...thread('t1', ann.uuid, 'ann'), ...more] as CommentOp[] });
    const refusal = async (...more: unknown[]) => (await ann.refusal('commit', room, ops(...more)))[1];
    const long = 'x'.repeat(4001);
    const limit = 'Comments are limited to 4,000 characters.';
    expect(await refusal({ t: 't1', m: 'm1', set: { text: long } })).toBe(limit);
    expect(await refusal({ t: 't1', m: 'm1', set: { text: { html: '' } } })).toBe(limit);
    expect(await refusal({ t: 't1', set: { author: 'me' } })).toBe('Invalid comment change.');
    expect(await refusal({ t: 't1', set: { anchor: { x: '1' } } })).toBe('Invalid comment position.');
    expect(await refusal({ t: 't1' })).toBe('Invalid comment.');
    await ann.ask('commit', room, ops({ t: 'gone', set: { resolved: true } }));
    expect(Object.keys((await ann.ask('join', room, {})).state.comments!.threads)).toEqual(['t1']);
  });

  it('are never more than everybody can fetch; what is deleted makes room', async () => {
    const { room } = await share();
    const author = { id: ann.uuid, name: 'ann' };
    const discussion = (t: string) => {
      const said = Array.from({ length: 200 }, (_, n): CommentOp => {
        return { t, m: `r${n}`, create: { created: 1, author, text: 'x'.repeat(4000) } };
      });
      return batch({ comments: [{ t, create: { created: 1, author, anchor, resolved: false } }, ...said] });
    };
    for (let n = 0; n < 6; n++) await ann.ask('commit', room, discussion(`t${n}`));
    const full = [422, 'This document has too many comments.'];
    expect(await ann.refusal('commit', room, discussion('more'))).toEqual(full);
    await ann.ask('commit', room, batch({ comments: [{ t: 't0', set: { deleted: true } }] }));
    await ann.ask('commit', room, discussion('more'));
    const { threads } = (await ann.ask('join', room, {})).state.comments!;
    expect([threads.t0.messages, Object.keys(threads.more.messages).length]).toEqual([{}, 200]);
  });
});

describe('the line of a room', () => {
  /** What comes in, one after the other. */
  function listen(who: Caller, room: string, session: string) {
    const path = `${address.replace('http', 'ws')}api/room?${new URLSearchParams({ room, session })}`;
    const origin = address.slice(0, -1);
    const socket = new WebSocket(path, ['tessary', who.token], { origin });
    const heard: RoomMessage[] = [];
    let wake = () => {};
    socket.on('message', data => {
      heard.push(JSON.parse(String(data)));
      wake();
    });
    const next = async (): Promise<RoomMessage> => {
      while (!heard.length) await new Promise<void>(resolve => (wake = resolve));
      return heard.shift()!;
    };
    /** What it hears next of somebody else's cursor, or of all else. */
    const seen = async (other: string, isMoved = false): Promise<PresenceEntry> => {
      const message = await next();
      const entries = message.kind === 'presence' ? message.entries : [];
      const entry = entries.find(each => each.session === other && (!isMoved || each.state.cursor));
      return entry ?? seen(other, isMoved);
    };
    const told = async (): Promise<RoomMessage> => {
      const message = await next();
      return message.kind === 'presence' ? told() : message;
    };
    const opened = new Promise<void>((resolve, reject) => {
      socket.on('open', () => resolve());
      socket.on('error', reject);
    });
    const closed = new Promise<number>(resolve => socket.on('close', resolve));
    return { socket, seen, told, opened, closed };
  }

  it('tells the others of changes and of each other, and ends for who is removed', async () => {
    const { room, layerId } = await share();
    await ann.ask('invite-user', room, { username: 'ben' });
    await expect(listen(ben, room, 'early').opened).rejects.toThrow('403');
    await ben.ask('join', room, {});
    const [hers, his] = [listen(ann, room, 'a'), listen(ben, room, 'b')];
    await Promise.all([hers.opened, his.opened]);
    expect((await hers.seen('b')).username).toBe('ben');
    expect((await his.seen('a')).role).toBe('owner');
    await expect(listen(ben, room, 'a').opened).rejects.toThrow('409');
    const state = { cursor: { x: 1, y: 2 }, name: 'ann' };
    his.socket.send(JSON.stringify({ kind: 'presence', state }));
    expect(await hers.seen('b', true)).toMatchObject({ username: 'ben', state: { cursor: { x: 1, y: 2 } } });
    await ben.ask('commit', room, batch({ nodes: [{ id: 'one', put: rectangle('one', layerId) }] }));
    expect(await hers.told()).toMatchObject({
      kind: 'committed',
      seq: 1,
      record: { by: { username: 'ben' } },
    });
    expect((await ben.refusal('presence', room, { session: 'a' }))[0]).toBe(409);

    await ann.ask('role', room, { uuid: ben.uuid, role: 'removed' });
    expect(await hers.told()).toEqual({ kind: 'left', session: 'b' });
    expect(await his.closed).toBe(4403);
    hers.socket.close();
  });
});
