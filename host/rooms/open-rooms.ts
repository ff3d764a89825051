import { availableParallelism, totalmem } from 'node:os';
import type { Duplex } from 'node:stream';
import { HostError } from '../host-error';
import type { People } from '../people';
import type { RoomLine, RoomQuestion } from './process-messages';
import { INTERRUPTED, RoomProcess, TOO_MUCH } from './room-process';
import { Turns } from './turns';

/** Milliseconds that a request may take; the largest drawings open in a fraction of them. */
const LONGEST = 40_000;
/** Guests get less, so that what they leave behind can still be opened. */
const LONGEST_OF_GUESTS = 10_000;

/** After so many is heard again who asked for more than a process can do. */
const PAUSE = 60_000;

/** Bytes that the processes may take together: half of what there is. */
const MOST_MEMORY = Math.min(totalmem(), process.constrainedMemory() || Number.POSITIVE_INFINITY) / 2;
/** How often somebody looks after that, in milliseconds. */
const WATCH = 500;

/** Megabytes of objects in one of them. */
const MOST_OBJECTS = Math.round(Math.min(2000, MOST_MEMORY / 2_000_000));

/** Drawings that are open at once. The smallest takes 30 MB. */
const MOST_OPEN = Math.min(200, MOST_MEMORY / 30_000_000);

/** Drawings that one person has opened at the same time; all others wait. A machine that starts a hundred does nothing else. */
const MOST_STARTS = Math.max(1, availableParallelism() / 2);

/** A drawing that is being opened has the machine for itself so long. */
const REST = 1000;

const RESTS = new HostError(
  503,
  'busy',
  'The host could not do this a moment ago. Please retry in a minute.',
);
const FULL = new HostError(503, 'busy', 'Too many shared documents are open right now. Please retry.');

/**
 * The drawings that somebody has open, each in a process of its own: who holds one up, or fills its memory, leaves the
 * others alone.
 */
export class OpenRooms {
  private readonly folder: string;
  private readonly people: People;
  private readonly open = new Map<string, RoomProcess>();
  /** Is ready for the next drawing, so that nobody waits for its start. */
  private spare: RoomProcess | null = null;
  private readonly resting = new Map<string, number>();
  /** Whoever sends much at once leaves time for the others, and guests leave it for the people of the host. */
  private readonly turns = new Turns();
  private openings = 0;
  private isClosed = false;
  private readonly watching = setInterval(() => this.watch(), WATCH).unref();

  constructor(folder: string, people: People) {
    this.folder = folder;
    this.people = people;
  }

  /** The process of a drawing, which starts when somebody comes. */
  async keeperOf(room: string, uuid: string): Promise<RoomProcess> {
    const known = this.open.get(room);
    if (known) return known;
    const start = async () => this.open.get(room) ?? this.start(room, uuid);
    const row = Math.floor(++this.openings % MOST_STARTS);
    return this.turns.take(`${uuid} opens ${row}`, () => this.turns.take(`${room} opens`, start));
  }

  /**
   * Has a request answered, only one at a time, so that it is known over which of them a process ends. `beginning` is what
   * stands before the last piece of a long one, `change` what it would have kept.
   */
  answer(
    question: RoomQuestion,
    { uuid, change, beginning }: { uuid: string; change?: string; beginning: readonly Buffer[] },
  ): Promise<Buffer[]> {
    const { room, person } = question;
    const own = `${uuid} in ${room}`;
    const guests = `guests in ${room}`;
    const run = () =>
      this.turns.take(room, async () => {
        const keeper = await this.keeperOf(room, uuid);
        const from = person ? own : guests;
        this.needRest(from);
        for (const piece of beginning) await keeper.tell({ piece });
        try {
          return await keeper.ask({ ask: question }, person ? LONGEST : LONGEST_OF_GUESTS);
        } catch (error) {
          if (error === TOO_MUCH || error === RESTS) this.resting.set(from, Date.now() + PAUSE);
          if (error !== TOO_MUCH || !change) throw error;
          // What is refused is never there: it may have been kept before its process had to end.
          const next = await this.keeperOf(room, uuid);
          const found = await next.ask({ find: change }, LONGEST);
          if (String(found) === 'null') throw error;
          return found;
        }
      });
    return this.turns.take(own, person ? run : () => this.turns.take(guests, run));
  }

  /** Hands a web socket over for good. */
  async connect(line: RoomLine, uuid: string, socket: Duplex): Promise<void> {
    const keeper = await this.keeperOf(line.room, uuid).catch(() => null);
    if (keeper) await keeper.connect(line, socket);
    else socket.destroy();
  }

  /** Ends the web sockets of somebody who has no access any more. */
  disconnect(uuid: string): void {
    for (const keeper of this.open.values()) void keeper.tell({ disconnect: uuid });
  }

  /** Starts a process before anybody has to wait for that. */
  prepare(): void {
    if (this.spare || this.isClosed) return;
    const spare = new RoomProcess(this.folder, this.people, MOST_OBJECTS);
    spare.onended = () => {
      if (this.spare === spare) this.spare = null;
    };
    this.spare = spare;
  }

  close(): void {
    this.isClosed = true;
    clearInterval(this.watching);
    for (const keeper of this.open.values()) keeper.end();
    this.spare?.end();
  }

  private async start(room: string, uuid: string): Promise<RoomProcess> {
    // Nobody opens more than they leave for all others.
    const own = Array.from(this.open.values()).filter(({ opener }) => opener === uuid).length;
    if (own >= MOST_OPEN - this.open.size) throw FULL;
    this.prepare();
    const keeper = this.spare!;
    keeper.opener = uuid;
    this.spare = null;
    setTimeout(() => this.prepare(), REST).unref();
    const forget = () => {
      if (this.open.get(room) === keeper) this.open.delete(room);
    };
    keeper.onended = forget;
    keeper.onleft = () => {
      forget();
      keeper.end();
    };
    try {
      await keeper.ask({ open: room }, LONGEST);
    } catch (error) {
      keeper.kill(INTERRUPTED);
      throw error === TOO_MUCH ? INTERRUPTED : error;
    }
    this.open.set(room, keeper);
    return keeper;
  }

  /** Whoever had a process ended waits, and all guests of a drawing together: more of them come by the same link. */
  private needRest(from: string): void {
    if ((this.resting.get(from) ?? 0) > Date.now()) throw RESTS;
    this.resting.delete(from);
  }

  private watch(): void {
    const taken = Array.from(this.open.values(), keeper => ({ keeper, memory: keeper.memory }));
    if (taken.reduce((sum, { memory }) => sum + memory, 0) < MOST_MEMORY) return;
    const [largest] = taken.sort((a, b) => b.memory - a.memory);
    largest.keeper.kill(RESTS);
  }
}
