import { type ChildProcess, fork } from 'node:child_process';
import { readFileSync } from 'node:fs';
import type { Duplex } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { HostError } from '../host-error';
import type { People } from '../people';
import type { FromRoom, Guests, RoomLine, ToRoom } from './process-messages';

/** What nobody will ever get done. */
export const TOO_MUCH = new HostError(
  413,
  'too_much',
  'This is more than the host can do for a shared document.',
);
/** It is worth another try. */
export const INTERRUPTED = new HostError(503, 'busy', 'The host was interrupted. Please retry.');

/** Built beside the host's own script; tests name the place. */
const script = process.env.TESSARY_ROOMS ?? fileURLToPath(new URL('keep-room.js', import.meta.url));

/**
 * A process that keeps one drawing. Unlike a thread it can run out of memory by itself, and be ended in the middle of a
 * change.
 */
export class RoomProcess {
  /** Is called when it is gone, or couldn't even start. */
  onended = () => {};
  /** Is called when nobody has its drawing open any more, and nothing is asked of it. */
  onleft = () => {};
  guests: Guests = {};
  /** Who came to its drawing first. */
  opener = '';
  private readonly child: ChildProcess;
  private readonly people: People;
  private told: unknown = null;
  /** What isn't on its way yet. Node forgets it when the process ends. */
  private readonly saying = new Set<() => void>();
  private answer: { hear(message: FromRoom): void; fail(reason: HostError): void } | null = null;
  /** Why it is over, or is about to be. */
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
    // That is how a process ends which has no memory left for what it does. Others were ended from outside.
    this.child.on('exit', (code, signal) =>
      end(signal === 'SIGABRT' || code === 134 ? TOO_MUCH : INTERRUPTED),
    );
    this.child.on('error', () => {
      this.kill(INTERRUPTED);
      end(INTERRUPTED);
    });
  }

  /** Bytes that it doesn't share with others, where the system tells. */
  get memory(): number {
    try {
      const status = readFileSync(`/proc/${this.child.pid}/status`, 'utf8');
      return 1000 * Number(/RssAnon:\s+(\d+)/.exec(status)?.[1] ?? 0);
    } catch {
      return 0;
    }
  }

  /** Has one thing answered, in so many milliseconds at most. The answer comes as JSON, in pieces. */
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

  /** Resolves when it is on its way, or nobody is there any more to hear it. */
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

  /** Hands a line over for good. Here it is closed, so that it ends with the process. */
  async connect(line: RoomLine, socket: Duplex): Promise<void> {
    await this.tell({ connect: line }, socket);
    socket.destroy();
  }

  /** Ends it at once, whatever it does. Who has asked for that is told the reason. */
  kill(reason: HostError): void {
    this.reason = reason;
    this.child.kill('SIGKILL');
  }

  /** Lets it end by itself. */
  end(): void {
    if (this.child.connected) this.child.disconnect();
  }
}
