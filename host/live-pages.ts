import { createHash } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';

const HANDSHAKE = '258EAFA5-E914-47DA-95CA-C5AB0DC85B11';

/**
 * The pages that are open in any browser of the user. Each holds a web socket for as long as it lives and sends
 * nothing through it: the system closes it when the page is gone, however it went.
 */
export class LivePages {
  private readonly lines = new Map<Duplex, string>();

  get sessions(): string[] {
    return [...this.lines.values()];
  }

  /** Takes a page's request for a web socket; `session` is what the page calls itself. */
  connect(request: IncomingMessage, line: Duplex, session: string): void {
    const key = request.headers['sec-websocket-key'] ?? '';
    const accept = createHash('sha1')
      .update(key + HANDSHAKE)
      .digest('base64');
    const answer = ['HTTP/1.1 101 Switching Protocols', 'Upgrade: websocket', 'Connection: Upgrade'];
    line.write(`${[...answer, `Sec-WebSocket-Accept: ${accept}`].join('\r\n')}\r\n\r\n`);
    this.lines.set(line, session);
    line.on('close', () => this.lines.delete(line));
    // The only thing that a page ever says is goodbye.
    for (const end of ['data', 'end', 'error']) line.on(end, () => line.destroy());
  }
}
