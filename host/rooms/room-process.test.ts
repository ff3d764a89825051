import { mkdtemp, rm } from 'node:fs/promises';
import { request as httpRequest, type Server } from 'node:http';
import { type AddressInfo, connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { Document } from '../../src/core/document/document';
import { enterHost } from '../../test/fixtures/enter-host';
import { People } from '../people';
import { startHost } from '../server';
import { INTERRUPTED, RoomProcess, TOO_MUCH } from './room-process';
import { RoomRecords } from './room-records';
import { RoomStore } from './room-store';

let folder: string;
let server: Server;
let address: string;
let token: string;
/** The processes that were asked, the last one at the end. */
const asked: RoomProcess[] = [];
const { ask } = RoomProcess.prototype;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tessary-process-'));
  const host = await startHost({ page: folder, folder: join(folder, 'files'), username: 'ann', port: 0 });
  server = host.server;
  ({ address, token } = await enterHost(host.address));
  RoomProcess.prototype.ask = function (...question) {
    asked.push(this);
    return ask.apply(this, question);
  };
});

afterAll(async () => {
  RoomProcess.prototype.ask = ask;
  server.close();
  await rm(folder, { recursive: true });
});

const post = async (request: object): Promise<[status: number, answer: { seq?: number }]> => {
  const headers = { 'X-Tessary-Token': token };
  const response = await fetch(`${address}api`, { method: 'POST', headers, body: JSON.stringify(request) });
  return [response.status, await response.json()];
};

const share = async (room: string) => {
  const { nodes } = JSON.parse(JSON.stringify(Document.create().toJSON()));
  const shared = await post({ op: 'create', room, name: room, state: { nodes, assets: {}, comments: null } });
  return { shared, layer: nodes.root.children[0] as string };
};

it('a process that can’t be started refuses, and holds up nobody who comes later', async () => {
  const { execPath } = process;
  process.execPath = join(folder, 'none');
  const { shared } = await share('late');
  process.execPath = execPath;
  expect(shared[0]).toBe(503);
  expect((await share('late')).shared[0]).toBe(200);
});

it('a process that ends in the middle of a change takes nothing along, and nothing is refused that is kept', async () => {
  const { layer } = await share('poster');
  const store = new RoomStore(join(folder, 'files/.host/rooms/poster'));
  const room = new RoomRecords(store);
  const pause = () => new Promise(resolve => setTimeout(resolve));
  for (let seq = 1; seq <= 7; seq++) {
    const nodes = Array.from({ length: 5000 }, (_, n) => {
      const id = `${seq}-${n}`;
      return { id, put: { id, type: 'group', name: id, parent: layer, children: [] } };
    });
    const change = { op: 'commit', room: 'poster', session: 's', batch: { id: `b${seq}`, nodes } };
    const before = asked.length;
    const answer = post(change);
    while (asked.length === before) await pause();
    // Half of them end as soon as the change is kept, before anybody was told.
    if (seq % 2) while (room.head < seq) await pause();
    asked.at(-1)!.kill(seq < 7 ? INTERRUPTED : TOO_MUCH);
    const [status, { seq: given }] = await answer;
    if (seq === 7 || status === 200) expect([status, given]).toEqual([200, seq]);
    else expect([status, (await post(change))[1].seq]).toEqual([503, seq]);
  }
  const records = Array.from(room.changes(1, 9), ({ seq, batch }) => [seq, batch.id, batch.nodes!.length]);
  expect(records).toEqual([1, 2, 3, 4, 5, 6, 7].map(seq => [seq, `b${seq}`, 5000]));
  await store.close();
});

it('a line that a process can’t take any more ends with it', async () => {
  const people = await People.open(join(folder, 'others'), 'ben');
  const keeper = new RoomProcess(join(folder, 'rooms'), people, 100);
  const visit = { room: 'r', session: 's', person: null, token: '', headers: {}, head: Buffer.alloc(0) };
  const lines = createServer({ pauseOnConnect: true }, line => {
    void keeper.connect(visit, line);
    keeper.kill(INTERRUPTED);
  });
  await new Promise<void>(resolve => lines.listen(0, '127.0.0.1', resolve));
  const line = connect((lines.address() as AddressInfo).port, '127.0.0.1').resume();
  await new Promise(resolve => line.on('close', resolve));
  lines.close();
});

it('whoever asks for more time or memory than there is has the process ended', async () => {
  const people = await People.open(join(folder, 'others'), 'ben');
  const body = Buffer.from(JSON.stringify({ op: 'sync', room: 'r', list: Array(3_000_000).fill({}) }));
  const question = { room: 'r', person: null, token: '', sender: 'person', body } as const;
  const start = () => new RoomProcess(join(folder, 'rooms'), people, 2000);
  await expect(start().ask({ ask: question }, 20)).rejects.toBe(TOO_MUCH);
  const keeper = start();
  const answer = keeper.ask({ ask: question }, 60_000);
  // That is what node does without memory, after it has told of it at length.
  // biome-ignore lint/complexity/useLiteralKeys: that is how a private member is reached
  keeper['child'].kill('SIGABRT');
  await expect(answer).rejects.toBe(TOO_MUCH);
});

it('whoever is refused at once is heard out, as browsers need it', async () => {
  const { port, host } = new URL(address);
  const body = JSON.stringify({ op: 'sync', room: 'none', more: 'x'.repeat(30_000_000) });
  const headers = { host, 'Content-Length': body.length };
  const status = await new Promise(resolve => {
    const request = httpRequest({ port, method: 'POST', path: '/api', headers }, answer => {
      request.on('finish', () => resolve(answer.statusCode));
      answer.resume();
    });
    request.write(body.slice(0, 2_000_000));
    request.end(body.slice(2_000_000));
  });
  expect(status).toBe(404);
});

it('leaves others as many drawings to open as somebody has opened', async () => {
  const { constrainedMemory } = process;
  process.constrainedMemory = () => 480_000_000;
  vi.resetModules();
  // Real processes would be ended while this waits for the next ones: for their memory, or since nobody uses them.
  class Keeper {
    readonly memory = 0;
    async ask() {}
    end() {}
  }
  vi.doMock('./room-process', () => ({ RoomProcess: Keeper, INTERRUPTED, TOO_MUCH }));
  const { OpenRooms } = await import('./open-rooms');
  process.constrainedMemory = constrainedMemory;
  const rooms = new OpenRooms(join(folder, 'many'), await People.open(join(folder, 'ann'), 'ann'));
  const opened = async (uuid: string) => {
    for (let count = 0; ; count++)
      try {
        await rooms.keeperOf(`${uuid}${count}`, uuid);
      } catch {
        return count;
      }
  };
  expect([await opened('ann'), await opened('ben')]).toEqual([4, 2]);
  rooms.close();
});
