/*
 * Dials as soon as it is constructed and holds at most one line, whose presence is what `linked`
 * reports. A failed dial or a lost line leads to another dial after a growing delay, until `close`
 * ends the cycle. Messages sent while there is no line are dropped, not queued.
 */
import type { PageMessage, RoomMessage } from '../../engines/sharing/api';
import type { RoomLine } from './transport';

const RETRY = 1000;
const LONGEST_RETRY = 15_000;

/**
 * Keeps a connection to a room's host open, which reports changes and pointers immediately. It is optional:
 * without it, the page polls.
 */
export class RoomConnection {
  private readonly open: () => Promise<RoomLine>;
  private readonly receive: (message: RoomMessage) => void;
  private readonly changed: () => void;
  private line: RoomLine | null = null;
  private retry = RETRY;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isClosed = false;

  constructor(options: {
    open: () => Promise<RoomLine>;
    receive: (message: RoomMessage) => void;
    /** Called when the connection opens or closes. */
    changed: () => void;
  }) {
    this.open = options.open;
    this.receive = options.receive;
    this.changed = options.changed;
    void this.dial();
  }

  get linked(): boolean {
    return !!this.line;
  }

  send(message: PageMessage): void {
    this.line?.send(message);
  }

  /** Reconnects immediately, for example when the network is back. */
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
    // Cleared before closing, so that `lose` ignores the close event and neither reports it nor
    // dials again.
    this.line = null;
    line?.close();
  }

  private async dial(): Promise<void> {
    try {
      const line = await this.open();
      // `redial` can start a second dial while one is pending. The line that opens last is closed
      // here before it gets handlers, so its end can't disturb the first.
      if (this.isClosed || this.line) {
        line.close();
        return;
      }
      this.line = line;
      this.retry = RETRY;
      line.onmessage = message => !this.isClosed && this.receive(message);
      line.onclose = () => this.lose(line);
      this.changed();
    } catch {
      this.dialLater();
    }
  }

  private lose(line: RoomLine): void {
    if (this.line !== line) return;
    this.line = null;
    this.changed();
    this.dialLater();
  }

  private dialLater(): void {
    if (this.isClosed) return;
    this.timer = setTimeout(() => void this.dial(), this.retry);
    // Successive failures wait 1000, 2000, 4000, 8000 and then 15000 ms, as 16000 exceeds the
    // limit.
    this.retry = Math.min(LONGEST_RETRY, 2 * this.retry);
  }
}
