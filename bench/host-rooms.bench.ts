/*
 * Runs a host with rooms and measures it through its HTTP and WebSocket interfaces: joining and
 * editing a large drawing, the delay until another session hears of an edit, and the processor
 * time of ten busy sessions. `share` fills a room and returns the function that commits to it, and
 * `listen` opens a socket that hears the room. The socket used for the delay stays open and is the
 * first of the ten sessions. Clients and host run in the same process, so the processor time
 * covers both.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { it } from 'vitest';
import { WebSocket } from 'ws';
import { startHost } from '../host/server';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import type { ChildEdit } from '../src/core/document/list-edits';
import type { Node } from '../src/core/document/node';
import type { CollabRequest, RoomMessage } from '../src/engines/sharing/api';
import { enterHost } from '../test/fixtures/enter-host';
import { medianTime, onThisMachine, report } from './measure';

const SESSIONS = 10;
const SECONDS = 5;

const corner = (x: number, y: number) => ({ x, y, ix: x, iy: y, ox: x, oy: y });
const square = (id: string): Node =>
  createPath([corner(0, 0), corner(10, 0), corner(10, 10), corner(0, 10)], true, {}, { id });

/** Returns the CPU time of this process and, on Linux, its children. In milliseconds. */
function processorTime(): number {
  const { user, system } = process.cpuUsage();
  // Node.js gives these times in microseconds.
  const own = (user + system) / 1000;
  try {
    // Linux lists children separately for each thread that started them, so the lists of all
    // threads are needed.
    const tasks = readdirSync('/proc/self/task').map(task => `/proc/self/task/${task}/children`);
    const children = tasks.flatMap(path => readFileSync(path, 'utf8').match(/\d+/g) ?? []);
    const ticks = children.flatMap(pid => {
      // The process name in parentheses may itself contain spaces, so everything up to the last ")
      // " is cut off. The first field left is the third of the line, which puts user and system
      // time, the 14th and 15th, at the indexes 11 and 12.
      const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').replace(/.*\) /, '').split(' ');
      return fields.slice(11, 13).map(Number);
    });
    // Counts 10 ms for a tick, which is the usual 100 ticks per second.
    return ticks.reduce((sum, each) => sum + 10 * each, own);
  } catch {
    // Without /proc, or when a child ends between listing and reading, only this process is
    // counted.
    return own;
  }
}

it('host rooms', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessary-rooms-'));
  // Port 0 lets the system choose a free port, so the real one has to be taken from the address of
  // the host.
  const host = await startHost({ page: folder, folder, username: 'ann', port: 0 });
  const { address, token } = await enterHost(host.address);
  const ask = async (request: CollabRequest) => {
    const body = JSON.stringify(request);
    const response = await fetch(`${address}api`, {
      method: 'POST',
      headers: { 'X-Tessary-Token': token },
      body,
    });
    // A refused request must end the benchmark, or its quick answer would be timed as a success.
    if (!response.ok) throw new Error(await response.text());
    return response.json();
  };

  /** Shares a drawing with `count` objects, and returns a function that adds another one. */
  const share = async (room: string, count: number) => {
    const doc = Document.create();
    const layer = doc.layers[0].id;
    doc.transact('Fill', () => {
      for (let i = 0; i < count; i++) doc.insert(square(`${room}${i}`), layer);
    });
    const { nodes } = doc.toJSON();
    await ask({ op: 'create', room, name: room, state: { nodes, assets: {}, comments: null } });
    let drawn = 0;
    return (session = 's') => {
      // The counter belongs to the room and outlives each call, so every commit adds an object
      // with an unused id: new0, new1 and so on.
      const id = `new${drawn++}`;
      const put = { ...square(id), parent: layer } as Node;
      // The layer is changed by an edit of its child list that names only the new id, so the batch
      // stays small even with 20,000 siblings.
      const kids: ChildEdit[] = [['+', id, null, null]];
      const batch = {
        id,
        nodes: [
          { id, put },
          { id: layer, kids },
        ],
      };
      return ask({ op: 'commit', room, session, batch });
    };
  };
  /** Calls `hear` for each message that a room sends to its participants. */
  const listen = async (room: string, session: string, hear: (message: RoomMessage) => void) => {
    // Only the first "http" is replaced, which turns http: into ws: and https: into wss:.
    const path = `${address.replace('http', 'ws')}api/room?room=${room}&session=${session}`;
    const socket = new WebSocket(path, ['tessary', token], { origin: address.slice(0, -1) });
    socket.on('message', text => hear(JSON.parse(String(text))));
    await new Promise(resolve => socket.on('open', resolve));
    return socket;
  };

  const drawInLarge = await share('large', 20_000);
  const joining = await medianTime(() => ask({ op: 'join', room: 'large' }), 5);
  // Each call adds an object, so the ten calls take the drawing from 20,000 to 20,010 objects.
  const drawing = await medianTime(() => drawInLarge());

  const draw = await share('poster', 500);
  let heard = () => {};
  const lines = [
    await listen('poster', 'other', message => {
      if (message.kind === 'committed') heard();
    }),
  ];
  const hearing = await medianTime(async () => {
    // `heard` has to be set before the commit is sent, since the message can arrive earlier than
    // the answer to the request. The time ends when both are there.
    const told = new Promise<void>(resolve => (heard = resolve));
    await Promise.all([draw(), told]);
  }, 25);

  // Starts at 1 because one socket is already open.
  for (let i = 1; i < SESSIONS; i++) lines.push(await listen('poster', `s${i}`, () => {}));
  const before = processorTime();
  for (let half = 0; half < 2 * SECONDS; half++) {
    // The wait starts together with the commits, so a round takes half a second unless the commits
    // take longer.
    const rest = new Promise(resolve => setTimeout(resolve, 500));
    await Promise.all(lines.map((_, i) => draw(`s${i}`)));
    await rest;
  }
  // The report divides this by the seconds, which gives milliseconds of processor time per second:
  // 1,500 ms in 5 s would be 300, against 333 for a third of a core.
  const taken = processorTime() - before;

  report('Review server', [
    {
      name: 'join a drawing of 20,000 objects, against 2 s',
      ms: joining,
      baseline: onThisMachine(2000),
      bound: 1,
    },
    {
      name: 'draw one object more there, against 150 ms',
      ms: drawing,
      baseline: onThisMachine(150),
      bound: 1,
    },
    {
      name: 'from an edit of one session until another one has it, against 150 ms',
      ms: hearing,
      baseline: onThisMachine(150),
      bound: 1,
    },
    {
      name: `${SESSIONS} sessions that draw twice a second, with all that they send and hear, against a third of a core`,
      ms: taken / SECONDS,
      baseline: onThisMachine(1000 / 3),
      bound: 1,
    },
  ]);
  // The sockets go first, since open connections can keep a closing server alive.
  for (const line of lines) line.terminate();
  host.server.close();
  await rm(folder, { recursive: true });
});
