import { it } from 'vitest';
import { CollabSession } from '../src/collab/session/collab-session';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import { serializeRoomState } from '../src/engines/sharing/room-state';
import { SharedRoom } from '../test/fixtures/shared-room';
import { medianTime, onThisMachine, report } from './measure';

const OBJECTS = 20_000;
const OFFLINE_EDITS = 2000;

const corner = (x: number, y: number) => ({ x, y, ix: x, iy: y, ox: x, oy: y });
const square = () => createPath([corner(0, 0), corner(10, 0), corner(10, 10), corner(0, 10)], true);

it('shared drawings', async () => {
  const first = Document.create();
  const layer = first.layers[0].id;
  const items = Array.from({ length: OBJECTS }, () => ({ node: square(), descendants: [] }));
  first.transact('Fill', () => first.insertAll(items, layer));
  const room = new SharedRoom();
  room.answer('ann', { op: 'create', state: first.toJSON() });

  const enter = async (name: string) => {
    const user = { uuid: name, username: name };
    const session = new CollabSession({ transport: room.transportOf(name), room: 'r', user, timers: false });
    const doc = Document.fromJSON(serializeRoomState(await session.join()));
    session.bind(doc);
    return { session, doc };
  };
  const draw = (doc: Document) => doc.transact('Draw', () => doc.insert(square(), layer));
  const entering = await medianTime(() => enter('ben'), 3);
  const ann = await enter('ann');
  const ben = await enter('ben');
  const drawing = await medianTime(async () => {
    draw(ann.doc);
    await ann.session.flush();
  });
  const following = await medianTime(async () => {
    draw(ann.doc);
    await ann.session.flush();
    await ben.session.sync();
  });

  room.isAway = true;
  for (let i = 0; i < OFFLINE_EDITS; i++) {
    draw(ben.doc);
    // Prevents merging, as after a pause.
    for (const change of ben.session.pending) change.isOpen = false;
  }
  await ben.session.flush();
  room.isAway = false;
  const start = performance.now();
  await ben.session.flush();
  const returning = performance.now() - start;

  report('Shared drawings', [
    {
      name: 'enter one of 20,000 objects, against 2 s',
      ms: entering,
      baseline: onThisMachine(2000),
      bound: 1,
    },
    {
      name: 'draw one object more there, against a frame',
      ms: drawing,
      baseline: onThisMachine(16),
      bound: 1,
    },
    {
      name: 'the same until somebody else has it, against two frames',
      ms: following,
      baseline: onThisMachine(33),
      bound: 1,
    },
    {
      name: `send what was drawn offline, each of ${OFFLINE_EDITS} changes against a frame`,
      ms: returning / OFFLINE_EDITS,
      baseline: onThisMachine(16),
      bound: 1,
    },
  ]);
});
