import { type IncomingMessage, type Server, STATUS_CODES } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import type { VisitOf } from './answer-requests';
import { asHostError, HostError } from './host-error';
import type { Person } from './people';
import type { Routes } from './routes';

/** In bytes. Pages only send their positions. */
const MAX_MESSAGE = 256_000;

/**
 * Interval of pings in milliseconds. Browsers don't tell when a computer sleeps or loses its network, and
 * proxies close connections that are silent for a minute.
 */
const SIGN_OF_LIFE = 25_000;

/** The protocol that pages name. The token follows it, since web sockets can't send headers. */
const PROTOCOL = 'tessary';

/** Who opens a web socket, and the callback that uses it. */
interface Admitted {
  uuid?: string;
  use(socket: WebSocket): void;
}

/** Opens web sockets and closes those that no longer answer pings. */
export class WebSockets {
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE });
  private readonly people = new WeakMap<WebSocket, string | undefined>();
  private readonly silent = new WeakSet<WebSocket>();
  private readonly listening = setInterval(() => this.listen(), SIGN_OF_LIFE).unref();

  /** Opens a web socket unless `admit` throws a `HostError`. */
  take(
    request: Pick<IncomingMessage, 'method' | 'url' | 'headers'>,
    line: Duplex,
    head: Buffer,
    admit: () => Admitted | null,
  ): void {
    line.on('error', () => line.destroy());
    try {
      const admitted = admit();
      if (!admitted) return;
      this.server.handleUpgrade(request as IncomingMessage, line, head, socket => {
        this.people.set(socket, admitted.uuid);
        socket.on('error', () => socket.terminate());
        socket.on('pong', () => this.silent.delete(socket));
        admitted.use(socket);
      });
    } catch (error) {
      refuseLine(line, error);
    }
  }

  /** Closes all web sockets of a person. */
  disconnect(uuid: string): void {
    for (const socket of this.server.clients) if (this.people.get(socket) === uuid) socket.terminate();
  }

  close(): void {
    clearInterval(this.listening);
  }

  private listen(): void {
    for (const socket of this.server.clients) {
      if (this.silent.has(socket)) socket.terminate();
      this.silent.add(socket);
      socket.ping();
    }
  }
}

function refuseLine(line: Duplex, error: unknown): void {
  const { status } = asHostError(error);
  line.end(`HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\nConnection: close\r\n\r\n`);
}

/** Opens web sockets for the registered routes. Returns a function that closes all of a person. */
export function openWebSockets(server: Server, routes: Routes, visitOf: VisitOf): (person: Person) => void {
  const sockets = new WebSockets();
  server.on('upgrade', (request: IncomingMessage, line: Duplex, head: Buffer) =>
    sockets.take(request, line, head, () => {
      const [protocol, token = ''] = (request.headers['sec-websocket-protocol'] ?? '').split(/, */);
      const { path, ...visit } = visitOf(request, token);
      const isOfPage = request.headers.origin && protocol === PROTOCOL;
      const [passOn, admit] = [routes.passage(path), routes.admission(path)];
      if (!isOfPage || (!passOn && !admit)) throw new HostError(403, 'forbidden', 'There is no such line.');
      passOn?.(visit, line, head);
      return admit ? { uuid: visit.person?.uuid, use: admit(visit) } : null;
    }),
  );
  server.on('close', () => sockets.close());
  return ({ uuid }) => sockets.disconnect(uuid);
}
