import { type ChildProcess, fork } from 'node:child_process';
import type { IncomingHttpHeaders } from 'node:http';
import { totalmem } from 'node:os';
import type { Duplex } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { HostError } from '../host-error';
import type { People } from '../people';
import type { Sender } from './request-bodies';

/** Milliseconds that a request may take; the largest drawings open in a fraction of them. */
const LONGEST = 40_000;
/** Guests get less, so that what they leave behind can still be opened. */
const LONGEST_OF_GUESTS = 10_000;

/** After so many is heard again who asked for more than a process can do. */
const PAUSE = 60_000;

/** Megabytes of objects in one process. */
const MOST_MEMORY = Math.min(2000, Math.round(totalmem() / 2_000_000));

/** Bytes that are handed over at once. */
const PIECE = 1_000_000;

/** Somebody of the host as rooms know them. */
export interface Acquaintance {
  uuid: string;
  name: string;
  isWelcome: boolean;
}

export interface RoomCall {
  /** Named by the request, too. */
  room: string;
  person: { uuid: string; name: string } | null;
  token: string;
}

export type RoomQuestion = RoomCall & { sender: Sender; body: Buffer };

/** A web socket that is about to open, as far as the page's request says. */
export type RoomLine = RoomCall & { session: string; headers: IncomingHttpHeaders; head: Buffer };

/** What the host tells a process. Whom it knows comes along whenever that has changed. */
export type ToRooms = { people?: Acquaintance[] } /** What comes before the rest of a request. */ & (
  | { piece: Buffer }
  | { ask: RoomQuestion }
  | { connect: RoomLine }
  | { disconnect: string }
);

export type FromRooms = { answer: Buffer } | { status: number; code: string; message: string };

const TOO_MUCH = new HostError(413, 'too_much', 'This is more than the host can do for a shared document.');
const RESTS = new HostError(
  503,
  'busy',
  'The host could not do this a moment ago. Please retry in a minute.',
);

/** Built beside the host's own script; tests name the place. */
const script = process.env.TESSARY_ROOMS ?? fileURLToPath(new URL('keep-rooms.js', import.meta.url));

/**
 * A process that keeps some of the shared drawings. It starts when it is needed, and again after it was ended. Unlike a
 * thread it can run out of memory by itself, and be ended in the middle of a change.
 */
export class RoomProcess {
  private readonly folder: string;
  private readonly people: People;
  private child: ChildProcess | null = null;
  private told = '';
  private readonly resting = new Map<string, number>();

  constructor(folder: string, people: People) {
    this.folder = folder;
    this.people = people;
  }

  /** Starts it before anybody has to wait for that. */
  async wake(): Promise<void> {
    const nothing = { room: '', person: null, token: '', sender: 'stranger', body: Buffer.alloc(0) } as const;
    await this.ask(nothing, '').catch(() => {});
  }

  /** Has one request answered at a time, so that it is known over which of them the process ends or has to be ended. */
  async ask(question: RoomQuestion, from: string): Promise<Buffer> {
    if ((this.resting.get(from) ?? 0) > Date.now()) throw RESTS;
    const child = this.running();
    const answer = await new Promise<FromRooms | null>(resolve => {
      const longest = question.person ? LONGEST : LONGEST_OF_GUESTS;
      const timer = setTimeout(() => child.kill('SIGKILL'), longest);
      const end = (given: FromRooms | null) => {
        clearTimeout(timer);
        child.off('message', end).off('exit', fail).off('error', fail);
        resolve(given);
      };
      const fail = () => end(null);
      child.on('message', end).on('exit', fail).on('error', fail);
      void this.send(child, question);
    });
    if (!answer) {
      this.resting.set(from, Date.now() + PAUSE);
      throw TOO_MUCH;
    }
    if ('answer' in answer) return answer.answer;
    throw new HostError(answer.status, answer.code, answer.message);
  }

  /** Hands a web socket over for good. */
  connect(line: RoomLine, socket: Duplex): void {
    this.tell(this.running(), { connect: line }, socket);
  }

  /** Ends the web sockets of somebody who has no access any more. */
  disconnect(uuid: string): void {
    if (this.child) this.tell(this.child, { disconnect: uuid });
  }

  end(): void {
    this.child?.disconnect();
    this.child = null;
  }

  /** In pieces, between which others have their turn: a drawing may hold a hundred photos. */
  private async send(child: ChildProcess, { body, ...question }: RoomQuestion): Promise<void> {
    let sent = 0;
    for (; body.length - sent > PIECE; sent += PIECE) {
      const piece = body.subarray(sent, sent + PIECE);
      await new Promise(resolve => child.send({ piece } satisfies ToRooms, resolve));
    }
    this.tell(child, { ask: { ...question, body: body.subarray(sent) } });
  }

  private running(): ChildProcess {
    if (this.child) return this.child;
    const child = fork(script, [this.folder], {
      serialization: 'advanced',
      execArgv: ['--expose-gc', `--max-old-space-size=${MOST_MEMORY}`],
    });
    const forget = () => {
      if (this.child === child) this.child = null;
    };
    child.on('exit', forget).on('error', forget);
    this.told = '';
    this.child = child;
    return child;
  }

  private tell(child: ChildProcess, message: ToRooms, line?: Duplex): void {
    const people = this.people.all.map(({ uuid, name }) => {
      return { uuid, name, isWelcome: this.people.isWelcome(uuid) };
    });
    const known = JSON.stringify(people);
    const news = known === this.told ? message : { ...message, people };
    this.told = known;
    // A process that has just ended hears nothing more, which its `exit` tells.
    child.send(news, line as never, () => {});
  }
}
