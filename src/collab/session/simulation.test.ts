import { describe, expect, it } from 'vitest';
import { drawAtRandom, firstDrawing, pickFrom } from '../../../test/fixtures/draw-at-random';
import { asSent, SharedRoom } from '../../../test/fixtures/shared-room';
import { deepEqual } from '../../base/equal';
import { seededRandom } from '../../base/random';
import { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { CollabError } from '../../engines/sharing/collab-error';
import { CollabSession } from './collab-session';
import type { CollabTransport } from './transport';

/** After changes to collaboration, run more of these: `SEEDS=1000`. */
const SEEDS = Number(process.env.SEEDS ?? 12);
const PEOPLE = 10;
const STEPS = 150;

/** Simulates people who draw in one room over a network that delays and loses messages at random. */
class Studio {
  readonly random: () => number;
  readonly room = new SharedRoom();
  readonly people: { session: CollabSession; doc: Document; isOnline: boolean; made: number }[] = [];
  /** Deliver the messages that haven't arrived yet. */
  private readonly underWay: (() => void)[] = [];
  private isCalm = false;

  constructor(seed: number) {
    this.random = seededRandom(seed);
    const doc = firstDrawing();
    this.room.answer('owner', { op: 'create', state: { nodes: Object.fromEntries(doc.nodes) } });
  }

  chance = (part: number) => this.random() < part;

  async enter(name: string): Promise<void> {
    const person = { isOnline: true } as (typeof this.people)[number];
    const call = (request: Parameters<SharedRoom['answer']>[1]) =>
      new Promise((resolve, reject) => {
        const fail = () => reject(new CollabError('Could not reach the shared document.'));
        const sent = asSent(request);
        const isLost = () => !this.isCalm && (!person.isOnline || this.chance(0.05));
        const deliver = () => {
          if (isLost()) return this.underWay.push(fail);
          try {
            if (sent.op === 'commit' && !this.isCalm && this.chance(0.03))
              throw new CollabError('Invalid edit.', 400);
            const answer = asSent(this.room.answer(name, sent));
            return this.underWay.push(isLost() ? fail : () => resolve(answer));
          } catch (error) {
            return this.underWay.push(() => reject(error));
          }
        };
        this.underWay.push(deliver);
      });
    const session = new CollabSession({
      transport: { call } as unknown as CollabTransport,
      room: 'room',
      user: { uuid: name, username: name },
      timers: false,
    });
    const joined = session.join();
    await this.untilCalm();
    const { nodes } = await joined;
    const doc = Document.fromJSON({ nodes: Object.fromEntries(nodes) });
    this.people.push(Object.assign(person, { session, doc, made: 0 }));
    session.bind(doc);
  }

  /** Delivers some of the pending messages, in random order. */
  async deliver(part: number): Promise<void> {
    for (const arrive of this.underWay.splice(0)) {
      if (this.chance(part)) arrive();
      else this.underWay.push(arrive);
    }
    await new Promise(resolve => setImmediate(resolve));
  }

  async untilCalm(): Promise<void> {
    this.isCalm = true;
    do await this.deliver(1);
    while (this.underWay.length);
    this.isCalm = false;
  }

  async step(): Promise<void> {
    const person = pickFrom(this.people, this.random);
    const { session, doc } = person;
    if (this.chance(0.05)) person.isOnline = !person.isOnline;
    if (this.chance(0.02))
      this.room.roles.set(session.user.uuid, pickFrom(['viewer', 'editor', 'editor'], this.random));
    if (this.chance(0.3)) void session.sync();
    if (this.chance(0.1)) void session.flush();
    if (session.canEdit && !doc.tx) drawAtRandom(doc, `${session.user.uuid}${person.made++}`, this.random);
    await this.deliver(0.4);
  }

  /** Reconnects everybody and delivers everything. */
  async end(): Promise<void> {
    for (const person of this.people) person.isOnline = true;
    this.room.roles.clear();
    for (let round = 0; round < 6; round++) {
      this.isCalm = true;
      for (const { session } of this.people) void session.sync().then(() => session.flush());
      await this.untilCalm();
    }
  }
}

const plain = (nodes: Iterable<[string, Node]>) => Object.fromEntries(nodes);

describe('ten people who draw on one document', () => {
  it.each(Array.from({ length: SEEDS }, (_, seed) => seed))('end with the same one (%i)', async seed => {
    const studio = new Studio(seed);
    for (let i = 0; i < PEOPLE; i++) await studio.enter(`p${i}-`);
    for (let i = 0; i < STEPS; i++) await studio.step();
    await studio.end();
    const { nodes } = studio.room.shown;
    for (const { doc, session } of studio.people) {
      expect(session.pending).toHaveLength(0);
      if (!deepEqual(plain(doc.nodes), nodes)) expect(asSent(plain(doc.nodes))).toEqual(nodes);
    }
    // Confirmed objects remain unless their author has undone them.
    const puts = studio.room.log
      .flatMap(({ batch }) => batch.nodes ?? [])
      .filter(({ id }) => id.startsWith('kept'));
    const last = new Map(puts.filter(op => 'put' in op || 'del' in op).map(op => [op.id, op]));
    for (const [id, op] of last) expect([id, id in nodes]).toEqual([id, 'put' in op]);
    const whole = Document.fromJSON(asSent(studio.room.shown));
    expect(whole.repairParents()).toBe(0);
    expect(deepEqual(plain(whole.nodes), nodes)).toBe(true);
  });
});
