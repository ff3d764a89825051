import { type IncomingMessage, type Server, STATUS_CODES } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { asHostError, HostError } from './host-error';
import type { Person } from './people';
import type { Routes, Visit } from './routes';

/** Bytes: pages only tell where they are. */
const MAX_MESSAGE = 256_000;

/** Browsers don't tell when a computer sleeps or a cable is drawn, and proxies end lines that are silent for a minute. */
const SIGN_OF_LIFE = 25_000;

/** What pages name as the protocol; the token stands behind it, since they can't send headers with a web socket. */
const PROTOCOL = 'tessary';

type VisitOf = (request: IncomingMessage, token: string) => Visit<Person | null> & { path: string };

/**
 * Takes web sockets for the routes that features have added, and ends those of which nothing is heard any more. Answers
 * what ends all of one person.
 */
export function openWebSockets(server: Server, routes: Routes, visitOf: VisitOf): (person: Person) => void {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE });
  const people = new WeakMap<WebSocket, Person | null>();
  const silent = new WeakSet<WebSocket>();

  server.on('upgrade', (request: IncomingMessage, line: Duplex, head: Buffer) => {
    line.on('error', () => line.destroy());
    try {
      const [protocol, token = ''] = (request.headers['sec-websocket-protocol'] ?? '').split(/, */);
      const { path, ...visit } = visitOf(request, token);
      const admit = routes.admission(path);
      if (!admit || !request.headers.origin || protocol !== PROTOCOL)
        throw new HostError(403, 'forbidden', 'There is no such line.');
      const take = admit(visit);
      sockets.handleUpgrade(request, line, head, socket => {
        people.set(socket, visit.person);
        socket.on('error', () => socket.terminate());
        socket.on('pong', () => silent.delete(socket));
        take(socket);
      });
    } catch (error) {
      const { status } = asHostError(error);
      line.end(`HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\nConnection: close\r\n\r\n`);
    }
  });

  const listening = setInterval(() => {
    for (const socket of sockets.clients) {
      if (silent.has(socket)) socket.terminate();
      silent.add(socket);
      socket.ping();
    }
  }, SIGN_OF_LIFE).unref();
  server.on('close', () => clearInterval(listening));

  return person => {
    for (const socket of sockets.clients) if (people.get(socket) === person) socket.terminate();
  };
}
