import { deepEqual } from '../../src/base/equal';
import { seededRandom } from '../../src/base/random';
import { CollabSession } from '../../src/collab/session/collab-session';
import type { CollabTransport } from '../../src/collab/session/transport';
import { Document } from '../../src/core/document/document';
import { CollabError } from '../../src/engines/sharing/collab-error';
import { serializeRoomState } from '../../src/engines/sharing/room-state';
import { drawAtRandom, firstDrawing } from '../fixtures/draw-at-random';

const PEOPLE = 10;
const EDITS = 100;
const PATIENCE = 60_000;

const pause = (ms = 0) => new Promise(resolve => setTimeout(resolve, ms));

/** Asks the host, which may be gone just then. */
export type Ask = (request: object) => Promise<Response>;

/** Has ten sessions draw in one room, and answers what is wrong once all is said. */
export async function drawTogether(seed: number, ask: Ask): Promise<string | null> {
  const random = seededRandom(seed);
  const call = async (request: object) => {
    const response = await ask(request).catch(() => null);
    const answer = await response?.json().catch(() => null);
    if (!response || !answer) throw new CollabError('Nobody answers.');
    if (!response.ok) throw new CollabError(answer.message, response.status);
    return answer;
  };
  const insist = async <T>(attempt: () => Promise<T>): Promise<T> => {
    for (;;)
      try {
        return await attempt();
      } catch (error) {
        if (!(error as CollabError).offline) throw error;
        await pause(20);
      }
  };
  const user = { uuid: 'ann', username: 'ann' };
  const room = `seed${seed}`;
  const newSession = () =>
    new CollabSession({ transport: { call } as unknown as CollabTransport, room, user, timers: false });
  const problems: string[] = [];
  const first = firstDrawing();
  const state = { nodes: Object.fromEntries(first.nodes), assets: {}, comments: null };
  await insist(() => call({ op: 'create', room, name: room, state })).catch(() => {});
  const people = await Promise.all(
    Array.from({ length: PEOPLE }, async () => {
      const session = newSession();
      const doc = Document.fromJSON(serializeRoomState(await insist(() => session.join())));
      session.bind(doc);
      session.on('rejected', ({ error }) => problems.push(`refused: ${error.message}`));
      return { session, doc };
    }),
  );
  for (let edit = 0; edit < EDITS; edit++) {
    const { session, doc } = people[Math.floor(random() * PEOPLE)];
    drawAtRandom(doc, `p${people.findIndex(each => each.doc === doc)}-${edit}`, random);
    if (random() < 0.3) void session.sync();
    if (random() < 0.2) void session.flush();
    await pause(random() * 4);
  }
  const deadline = Date.now() + PATIENCE;
  for (;;) {
    await pause(10);
    for (const { session } of people) {
      await session.sync();
      await session.flush();
    }
    const { seq, state: last } = await insist(() => call({ op: 'join', room }));
    const isDone = people.every(({ session }) => !session.pending.length && session.copy!.seq === seq);
    if (!isDone && Date.now() < deadline) continue;
    if (!isDone) problems.push('somebody has not got through');
    if (!people.every(({ doc }) => deepEqual(Object.fromEntries(doc.nodes), last.nodes)))
      problems.push('the drawings differ');
    return problems.length ? problems.join(', ') : null;
  }
}
