import { join } from 'node:path';
import { type CollabRequest, OLD_PAGE } from '../../src/engines/sharing/api';
import { canEditRole } from '../../src/engines/sharing/roles';
import { HostError } from '../host-error';
import { hashOf, type People, type Person } from '../people';
import type { Routes } from '../routes';
import { RequestBodies, type Sender } from './request-bodies';
import { RoomProcess } from './room-process';
import { isActive, knownGuest, RoomRecords } from './room-records';
import { RoomStore } from './room-store';
import { Turns } from './turns';

/** Processes that keep the drawings: who holds one of them up leaves the others to the others. */
const PROCESSES = 3;

const UPDATED = 'Tessary was updated. Reload the page to go on with the others.';

/**
 * Lets pages reach the drawings that people of this host share. What a drawing holds is read, checked and changed in
 * processes of their own, each drawing always in the same one; this one only passes on who asks, and what.
 */
export async function addRoomOperations(
  routes: Routes,
  people: People,
  isCurrent: (build: string) => boolean = () => true,
): Promise<{ disconnect(person: Person): void; close(): Promise<void> }> {
  // They don't know all forms of changes, and would show something else than everybody else.
  const needCurrent = (build: unknown) => {
    if (!isCurrent(String(build ?? ''))) throw new HostError(OLD_PAGE, 'old_page', UPDATED);
  };
  const folder = join(people.folder, 'rooms');
  const store = new RoomStore(folder);
  const processes = Array.from({ length: PROCESSES }, () => new RoomProcess(folder, people));
  const keeperOf = (room: string) => processes[Buffer.from(hashOf(room))[0] % PROCESSES];
  const bodies = new RequestBodies();
  /** Whoever sends much at once leaves time for the others, and guests leave it for the people of the host. */
  const turns = new Turns();

  routes.answerAnyone('GET /health', async () => ({ ok: true, protocol: 1 }));
  routes.answerAnyone('POST /api', async ({ person, token, request }) => {
    needCurrent(request.headers['x-tessary-page']);
    const { sender, uuid } = senderOf(store, person, token);
    return bodies.read(request, sender, body => {
      const room = roomOf(body);
      const keeper = keeperOf(room);
      const own = `${uuid} in ${room}`;
      const guests = `guests in ${room}`;
      const question = { room, person: nameOf(person), token, sender, body };
      const run = () => turns.take(keeper, () => keeper.ask(question, person ? own : guests));
      return turns.take(own, person ? run : () => turns.take(guests, run));
    });
  });
  routes.passOn('/api/room', ({ person, token, query, request: { headers } }, socket, head) => {
    needCurrent(query.get('page'));
    const [room, session] = ['room', 'session'].map(name => query.get(name) ?? '');
    keeperOf(room).connect({ room, session, person: nameOf(person), token, headers, head }, socket);
  });
  // Their pages come back as soon as the host does.
  if (!store.isEmpty) await Promise.all(processes.map(each => each.wake()));
  return {
    disconnect: ({ uuid }) => {
      for (const each of processes) each.disconnect(uuid);
    },
    close: async () => {
      for (const each of processes) each.end();
      await store.close();
    },
  };
}

const nameOf = (person: Person | null) => person && { uuid: person.uuid, name: person.name };

function senderOf(store: RoomStore, person: Person | null, token: string): { sender: Sender; uuid: string } {
  if (person) return { sender: 'person', uuid: person.uuid };
  const guest = knownGuest(store, hashOf(token));
  const member = guest && new RoomRecords(store, guest.room).member(guest.uuid);
  if (!member || !isActive(member)) return { sender: 'stranger', uuid: 'strangers' };
  return { sender: canEditRole(member.role) ? 'editor' : 'commenter', uuid: member.uuid };
}

/** Which drawing a request names. Pages say it first; whoever keeps the drawing looks whether it is true. */
function roomOf(body: Buffer): CollabRequest['room'] {
  return /"room":"([\w-]+)"/.exec(body.toString('latin1', 0, 200))?.[1] ?? '';
}
