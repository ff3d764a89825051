import type { Socket } from 'node:net';
import { asHostError } from '../host-error';
import { WebSockets } from '../web-sockets';
import type { Acquaintance, FromRooms, ToRooms } from './room-process';
import { RoomStore } from './room-store';
import { Rooms } from './rooms';

/** The script of a process that keeps shared drawings, and ends with the host. */
const people: Acquaintance[] = [];
const rooms = new Rooms(people, new RoomStore(process.argv[2]));
const sockets = new WebSockets();
/** How a request begins whose rest is still to come. */
const pieces: Buffer[] = [];

process.on('uncaughtException', error => console.error(error));
process.on('disconnect', () => process.exit());
process.on('message', (message: ToRooms, line?: Socket) => {
  if (message.people) people.splice(0, people.length, ...message.people);
  if ('piece' in message) pieces.push(message.piece);
  else if ('ask' in message) {
    const body = Buffer.concat([...pieces.splice(0), message.ask.body]);
    // The host may end at any time.
    process.send!(answerTo({ ...message.ask, body }), undefined, {}, () => {});
  } else if ('disconnect' in message) sockets.disconnect(message.disconnect);
  else if (line) {
    const { headers, head, person, ...visit } = message.connect;
    const request = { method: 'GET', url: '', headers };
    sockets.take(request, line, Buffer.from(head), () => ({
      uuid: person?.uuid,
      use: rooms.connect({ person, ...visit }),
    }));
  }
});

function answerTo(question: Parameters<Rooms['answer']>[0]): FromRooms {
  try {
    return { answer: Buffer.from(JSON.stringify(rooms.answer(question))) };
  } catch (error) {
    const { status, code, message } = asHostError(error);
    return { status, code, message };
  }
}
