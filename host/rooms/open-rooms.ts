import { availableParallelism, totalmem } from 'node:os';
import type { Duplex } from 'node:stream';
import { HostError } from '../host-error';
import type { People } from '../people';
import type { RoomLine, RoomQuestion } from './process-messages';
import { INTERRUPTED, RoomProcess, TOO_MUCH } from './room-process';
import { Turns } from './turns';

/** How long a request may take, in milliseconds. The largest drawings open in a fraction of this. */
const LONGEST = 40_000;
/** Lower for guests, so that a drawing they edited can still be opened. */
const LONGEST_OF_GUESTS = 10_000;

/** How long requests of a sender are refused after one that overloaded a process, in milliseconds. */
const PAUSE = 60_000;

/** Bytes of memory for all processes together: half of what is available. */
const MOST_MEMORY = Math.min(totalmem(), process.constrainedMemory() || Number.POSITIVE_INFINITY) / 2;
/** Interval between memory checks, in milliseconds. */
const WATCH = 500;

/** Heap limit of one process, in megabytes. */
const MOST_OBJECTS = Math.round(Math.min(2000, MOST_MEMORY / 2_000_000));

/** Maximum number of open drawings. The smallest takes 30 MB. */
const MOST_OPEN = Math.min(200, MOST_MEMORY / 30_000_000);

/**
 * How many drawings can be starting for one person; the rest wait. Starting a hundred at once would block the
 * machine.
 */
const MOST_STARTS = Math.max(1, availableParallelism() / 2);

/**
 * Delay before the next spare process starts, in milliseconds, so that it doesn't slow down the drawing being
 * opened.
 */
const REST = 1000;

const RESTS = new HostError(
  503,
  'busy',
  'The host could not do this a moment ago. Please retry in a minute.',
);
const FULL = new HostError(503, 'busy', 'Too many shared documents are open right now. Please retry.');

/**
 * The open shared drawings, each in its own process. One that hangs or runs out of memory doesn't affect the
 * others.
 */
export class OpenRooms {
  private readonly folder: string;
  private readonly people: People;
  private readonly open = new Map<string, RoomProcess>();
  /** A started process for the next drawing, so that nobody waits for one. */
  private spare: RoomProcess | null = null;
  private readonly resting = new Map<string, number>();
  /** Queues requests, so that one sender can't take all the time, nor guests that of the host's people. */
  private readonly turns = new Turns();
  private openings = 0;
  private isClosed = false;
  private readonly watching = setInterval(() => this.watch(), WATCH).unref();

  constructor(folder: string, people: People) {
    this.folder = folder;
    this.people = people;
  }

  /** Returns the process of a drawing, and starts it if necessary. */
  async keeperOf(room: string, uuid: string): Promise<RoomProcess> {
    const known = this.open.get(room);
    if (known) return known;
    const start = async () => this.open.get(room) ?? this.start(room, uuid);
    const row = Math.floor(++this.openings % MOST_STARTS);
    return this.turns.take(`${uuid} opens ${row}`, () => this.turns.take(`${room} opens`, start));
  }

  /**
   * Has a drawing's process answer a request. A drawing gets one request at a time, so that it is clear which
   * one made its process fail. `beginning` holds the pieces before the last one, `change` is the id of the
   * change in the request.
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
          // The process may have stored the change before it failed. Then the request has succeeded.
          const next = await this.keeperOf(room, uuid);
          const found = await next.ask({ find: change }, LONGEST);
          if (String(found) === 'null') throw error;
          return found;
        }
      });
    return this.turns.take(own, person ? run : () => this.turns.take(guests, run));
  }

  /** Hands a web socket over to the drawing's process. */
  async connect(line: RoomLine, uuid: string, socket: Duplex): Promise<void> {
    const keeper = await this.keeperOf(line.room, uuid).catch(() => null);
    if (keeper) await keeper.connect(line, socket);
    else socket.destroy();
  }

  /** Closes the web sockets of a person whose access was withdrawn. */
  disconnect(uuid: string): void {
    for (const keeper of this.open.values()) void keeper.tell({ disconnect: uuid });
  }

  /** Starts the spare process. */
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
    // One person can open only as many drawings as stay free for everybody else.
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

  /**
   * Throws while a sender is blocked because a request of theirs made a process fail. All guests of a drawing
   * are blocked together, since more can come by the same link.
   */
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
