import type { Socket } from 'node:net';
import { join } from 'node:path';
import { asHostError } from '../host-error';
import type { Acquaintance } from '../people';
import { WebSockets } from '../web-sockets';
import type { FromRoom, Guests, ToRoom } from './process-messages';
import { Room } from './room';
import { RoomStore } from './room-store';

/** Bytes per message to the host. */
const PIECE = 1_000_000;

/** How long a drawing stays open after the last message, in milliseconds, so that pages can reload. */
const PATIENCE = 10_000;

/** The script of a process that keeps one shared drawing. It exits with the host. */
const [, , folder] = process.argv;
const host = process.ppid;
const people: Acquaintance[] = [];
const sockets = new WebSockets();
/** The pieces of a long request that have arrived so far. */
let beginning: Buffer[] = [];
let room: Room;
let guests: Guests;
let heard = Number.POSITIVE_INFINITY;

process.on('uncaughtException', error => console.error(error));
process.on('disconnect', () => process.exit());
// The host may have exited while this process started.
if (!process.connected) process.exit();
process.on('message', (message: ToRoom, line?: Socket) => {
  heard = Date.now();
  if (message.people) people.splice(0, people.length, ...message.people);
  if ('open' in message) {
    attempt(() => {
      // If the host was killed, a new one may have started while this process still works.
      const store = new RoomStore(join(folder, message.open), () => process.ppid === host);
      room = new Room(message.open, people, store);
      tellGuests();
    });
  } else if ('piece' in message) beginning.push(message.piece);
  else if ('ask' in message) {
    const body = Buffer.concat([...beginning, message.ask.body]);
    beginning = [];
    answer(() => room.answer({ ...message.ask, body }));
  } else if ('find' in message) answer(() => room.find(message.find));
  else if ('disconnect' in message) sockets.disconnect(message.disconnect);
  else if (line) {
    const { headers, head, ...visit } = message.connect;
    const request = { method: 'GET', url: '', headers };
    const admit = () => ({ uuid: visit.person?.uuid, use: room.connect(visit) });
    sockets.take(request, line, Buffer.from(head), admit);
  }
});
setInterval(() => {
  if (Date.now() - heard > PATIENCE && room.isLeft) tell({ isLeft: true });
}, PATIENCE / 2);

function answer(run: () => string): void {
  attempt(() => {
    const bytes = Buffer.from(run());
    // The host has to know a new guest before the guest's next request.
    tellGuests();
    for (let start = 0; start < bytes.length; start += PIECE) {
      const end = start + PIECE;
      tell({ piece: bytes.subarray(start, end), isLast: end >= bytes.length });
    }
  });
}

function attempt(run: () => void): void {
  try {
    run();
  } catch (error) {
    const { status, code, message } = asHostError(error);
    tell({ status, code, message });
  }
}

function tellGuests(): void {
  if (room.guests === guests) return;
  guests = room.guests;
  tell({ guests });
}

function tell(message: FromRoom): void {
  // The host may exit at any time, so errors are ignored.
  process.send!(message, undefined, {}, () => {});
}
