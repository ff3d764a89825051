import { type ChildProcess, fork } from 'node:child_process';
import { readFileSync } from 'node:fs';
import type { Duplex } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { HostError } from '../host-error';
import type { People } from '../people';
import type { FromRoom, Guests, RoomLine, ToRoom } from './process-messages';

/** A retry would fail as well. */
export const TOO_MUCH = new HostError(
  413,
  'too_much',
  'This is more than the host can do for a shared document.',
);
/** A retry may succeed. */
export const INTERRUPTED = new HostError(503, 'busy', 'The host was interrupted. Please retry.');

/** Built beside the host's own script; tests set another path. */
const script = process.env.TESSARY_ROOMS ?? fileURLToPath(new URL('keep-room.js', import.meta.url));

/**
 * A process that keeps one drawing. Unlike a thread, it can run out of memory alone and be killed in the
 * middle of a change.
 */
export class RoomProcess {
  /** Called when the process has exited or couldn't start. */
  onended = () => {};
  /** Called when nobody has the drawing open and no request is pending. */
  onleft = () => {};
  guests: Guests = {};
  /** The id of the person who opened the drawing first. */
  opener = '';
  private readonly child: ChildProcess;
  private readonly people: People;
  private told: unknown = null;
  /** Resolves messages that aren't sent yet. Node never calls back for them if the process exits. */
  private readonly saying = new Set<() => void>();
  private answer: { hear(message: FromRoom): void; fail(reason: HostError): void } | null = null;
  /** Why the process has ended or is about to. */
  private reason: HostError | null = null;

  constructor(folder: string, people: People, megabytes: number) {
    this.people = people;
    this.child = fork(script, [folder], {
      serialization: 'advanced',
      execArgv: ['--expose-gc', `--max-old-space-size=${megabytes}`],
    });
    this.child.on('message', (message: FromRoom) => {
      if ('guests' in message) this.guests = message.guests;
      if (!('isLeft' in message)) this.answer?.hear(message);
      else if (!this.answer) this.onleft();
    });
    const end = (reason: HostError) => {
      this.reason ??= reason;
      this.onended();
      this.answer?.fail(this.reason);
      for (const isSaid of this.saying) isSaid();
    };
    // A process that runs out of memory exits like this. Other exits have an outside cause.
    this.child.on('exit', (code, signal) =>
      end(signal === 'SIGABRT' || code === 134 ? TOO_MUCH : INTERRUPTED),
    );
    this.child.on('error', () => {
      this.kill(INTERRUPTED);
      end(INTERRUPTED);
    });
  }

  /** Bytes of memory that the process doesn't share, or 0 if the system doesn't tell. */
  get memory(): number {
    try {
      const status = readFileSync(`/proc/${this.child.pid}/status`, 'utf8');
      return 1000 * Number(/RssAnon:\s+(\d+)/.exec(status)?.[1] ?? 0);
    } catch {
      return 0;
    }
  }

  /** Sends a request and returns the JSON answer in pieces. Kills the process after `longest` ms. */
  async ask(question: ToRoom, longest: number): Promise<Buffer[]> {
    const timer = setTimeout(() => this.kill(TOO_MUCH), longest);
    try {
      return await new Promise((resolve, reject) => {
        if (this.reason) throw this.reason;
        const pieces: Buffer[] = [];
        const hear = (message: FromRoom) => {
          if ('status' in message) reject(new HostError(message.status, message.code, message.message));
          if ('guests' in message && 'open' in question) resolve(pieces);
          if (!('piece' in message)) return;
          pieces.push(message.piece);
          if (message.isLast) resolve(pieces);
        };
        this.answer = { hear, fail: reject };
        void this.tell(question);
      });
    } finally {
      clearTimeout(timer);
      this.answer = null;
    }
  }

  /** Sends a message. Resolves once it is sent or the process is gone. */
  tell(message: ToRoom, line?: Duplex): Promise<void> {
    const people = this.people.acquaintances;
    const news = people === this.told ? message : { ...message, people };
    this.told = people;
    return new Promise(resolve => {
      const isSaid = () => {
        this.saying.delete(isSaid);
        resolve();
      };
      this.saying.add(isSaid);
      if (this.child.connected) this.child.send(news, line as never, { keepOpen: true }, isSaid);
      else isSaid();
    });
  }

  /** Hands a socket over to the process and closes it here, so that it ends with the process. */
  async connect(line: RoomLine, socket: Duplex): Promise<void> {
    await this.tell({ connect: line }, socket);
    socket.destroy();
  }

  /** Kills the process. Its pending request fails with this reason. */
  kill(reason: HostError): void {
    this.reason = reason;
    this.child.kill('SIGKILL');
  }

  /** Lets the process exit by itself. */
  end(): void {
    if (this.child.connected) this.child.disconnect();
  }
}
