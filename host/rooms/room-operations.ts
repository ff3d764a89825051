import { existsSync, readdirSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { OLD_PAGE } from '../../src/engines/sharing/api';
import { ROOM_ID_PATTERN } from '../../src/engines/sharing/records';
import { HostError } from '../host-error';
import { WrittenJson } from '../json-answers';
import { hashOf, type People, type Person } from '../people';
import type { Routes } from '../routes';
import { OpenRooms } from './open-rooms';
import { RequestBodies, type Sender } from './request-bodies';

const UPDATED = 'Tessary was updated. Reload the page to go on with the others.';
const NO_ID = new HostError(400, 'refused', 'Invalid document id.');
const GONE = new HostError(404, 'refused', 'This shared document no longer exists.');
const NOT_THEIRS = new HostError(403, 'refused', 'Only the server owner can share documents here.');

/**
 * Adds the routes to shared drawings. Each drawing has its own process, which alone opens its store and
 * reads, checks and changes its contents. The host only passes on requests and who sent them.
 */
export async function addRoomOperations(
  routes: Routes,
  people: People,
  isCurrent: (build: string) => boolean = () => true,
): Promise<{ disconnect(person: Person): void; close(): void }> {
  // Old pages don't know all kinds of changes and would show another drawing than everybody else.
  const needCurrent = (build: unknown) => {
    if (!isCurrent(String(build ?? ''))) throw new HostError(OLD_PAGE, 'old_page', UPDATED);
  };
  const folder = join(people.folder, 'rooms');
  await mkdir(folder, { recursive: true, mode: 0o700 });
  // Prevents starting processes for made-up ids.
  const needRoom = (id: string, isNew = false) => {
    if (!ROOM_ID_PATTERN.test(id)) throw NO_ID;
    if (!isNew && !existsSync(join(folder, id))) throw GONE;
  };
  const open = new OpenRooms(folder, people);
  const bodies = new RequestBodies();

  routes.answerAnyone('GET /health', async () => ({ ok: true, protocol: 1 }));
  routes.answerAnyone('POST /api', async ({ person, token, request }) => {
    needCurrent(request.headers['x-tessary-page']);
    const browser = hashOf(token);
    const uuid = person?.uuid ?? browser;
    const senderOf = async (beginning: Buffer): Promise<Sender> => {
      if (person) return 'person';
      const { room, isCreate } = subjectOf(beginning);
      if (isCreate) throw NOT_THEIRS;
      needRoom(room);
      const { guests } = await open.keeperOf(room, uuid);
      return guests[browser] ?? 'stranger';
    };
    return bodies.read(request, senderOf, async (pieces, sender) => {
      const { room, isCreate, change } = subjectOf(pieces[0]);
      needRoom(room, isCreate);
      const beginning = pieces.slice(0, -1);
      const question = { room, person: nameOf(person), token, sender, body: pieces.at(-1)! };
      return new WrittenJson(await open.answer(question, { uuid, change, beginning }));
    });
  });
  routes.passOn('/api/room', ({ person, token, query, request: { headers } }, socket, head) => {
    needCurrent(query.get('page'));
    const [room, session] = ['room', 'session'].map(name => query.get(name) ?? '');
    const line = { room, session, person: nameOf(person), token, headers, head };
    needRoom(room);
    void open.connect(line, person?.uuid ?? hashOf(token), socket);
  });
  // Pages with shared drawings reconnect as soon as the host is back.
  if (readdirSync(folder).length) open.prepare();
  return { disconnect: ({ uuid }) => open.disconnect(uuid), close: () => open.close() };
}

const nameOf = (person: Person | null) => person && { uuid: person.uuid, name: person.name };

/**
 * Reads the room, operation and change id from the start of a request, without parsing all of it. The
 * drawing's process checks whether they are true.
 */
function subjectOf(beginning: Buffer): { room: string; isCreate: boolean; change?: string } {
  const text = beginning.toString('latin1', 0, 500);
  return {
    room: /"room":"([\w-]{1,100})"/.exec(text)?.[1] ?? '',
    isCreate: text.includes('"op":"create"'),
    change: /"batch":\{"id":"([\w-]+)"/.exec(text)?.[1],
  };
}
