import type { IncomingHttpHeaders } from 'node:http';
import type { Acquaintance } from '../people';
import type { Sender } from './request-bodies';

export interface RoomCall {
  /** The id of the room, which the request names as well. */
  room: string;
  person: { uuid: string; name: string } | null;
  token: string;
}

/** A request to a drawing's process. `body` is the last piece of a long request, or all of a short one. */
export type RoomQuestion = RoomCall & { sender: Sender; body: Buffer };

/** A web socket that a page wants to open. */
export type RoomLine = RoomCall & { session: string; headers: IncomingHttpHeaders; head: Buffer };

/** Messages from the host to a drawing's process. `people` is included whenever it has changed. */
export type ToRoom = { people?: readonly Acquaintance[] } & (
  | /** The first word: which drawing it keeps from now on. */ { open: string }
  | /** A piece of a long request; more will follow. */ { piece: Buffer }
  | { ask: RoomQuestion }
  | /** Asks for the number of a change that may have been stored. */ { find: string }
  | { connect: RoomLine }
  | { disconnect: string }
);

/** What guests of a drawing may do, by the hashes of their secrets. */
export type Guests = Readonly<Record<string, Sender>>;

/** Messages from a drawing's process to the host. */
export type FromRoom =
  | /** The answer to `open`, sent again whenever the guests change. */ { guests: Guests }
  | { piece: Buffer; isLast: boolean }
  | { status: number; code: string; message: string }
  | /** Nobody has the drawing open any more. */ { isLeft: true };
