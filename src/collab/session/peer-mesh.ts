import type { PageMessage, RoomMessage } from '../../engines/sharing/api';
import type { CollabTransport, RoomLine } from './transport';

const RETRY = 1000;
const LONGEST_RETRY = 15_000;

/**
 * Keeps a line to everybody in a room, over which they see each other's pointers and learn at once of changes. It is an
 * addition: without it all of this comes later, by asking.
 */
export class PeerMesh {
  private readonly open: () => Promise<RoomLine>;
  private readonly receive: (message: RoomMessage) => void;
  private readonly changed: (linked: boolean) => void;
  private line: RoomLine | null = null;
  private retry = RETRY;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isClosed = false;

  constructor(options: {
    open: NonNullable<CollabTransport['connect']>;
    room: string;
    session: string;
    receive: (message: RoomMessage) => void;
    /** The line is there, or gone. */
    changed: (linked: boolean) => void;
  }) {
    this.open = () => options.open(options.room, options.session);
    this.receive = options.receive;
    this.changed = options.changed;
    void this.dial();
  }

  get linked(): boolean {
    return !!this.line;
  }

  broadcast(message: PageMessage): void {
    this.line?.send(message);
  }

  /** Tries at once, such as when the network is back. */
  redial(): void {
    if (this.line || this.isClosed) return;
    clearTimeout(this.timer);
    this.retry = RETRY;
    void this.dial();
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.timer);
    const { line } = this;
    this.line = null;
    line?.close();
  }

  private async dial(): Promise<void> {
    try {
      const line = await this.open();
      if (this.isClosed || this.line) {
        line.close();
        return;
      }
      this.line = line;
      this.retry = RETRY;
      line.onmessage = message => !this.isClosed && this.receive(message);
      line.onclose = () => this.lose(line);
      this.changed(true);
    } catch {
      this.dialLater();
    }
  }

  private lose(line: RoomLine): void {
    if (this.line !== line) return;
    this.line = null;
    this.changed(false);
    this.dialLater();
  }

  private dialLater(): void {
    if (this.isClosed) return;
    this.timer = setTimeout(() => void this.dial(), this.retry);
    this.retry = Math.min(LONGEST_RETRY, 2 * this.retry);
  }
}
