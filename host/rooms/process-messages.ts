import type { IncomingHttpHeaders } from 'node:http';
import type { Acquaintance } from '../people';
import type { Sender } from './request-bodies';

export interface RoomCall {
  /** Named by the request, too. */
  room: string;
  person: { uuid: string; name: string } | null;
  token: string;
}

/** `body` is the last piece of the request, or all of a short one. */
export type RoomQuestion = RoomCall & { sender: Sender; body: Buffer };

/** A web socket that is about to open, as far as the page's request says. */
export type RoomLine = RoomCall & { session: string; headers: IncomingHttpHeaders; head: Buffer };

/** What the host tells the process of a drawing. Whom it knows comes along whenever that has changed. */
export type ToRoom = { people?: readonly Acquaintance[] } & (
  | /** The first word: which drawing it keeps from now on. */ { open: string }
  | /** A piece of a long request, of which the next one is about to come. */ { piece: Buffer }
  | { ask: RoomQuestion }
  | /** Asks for the number of a change that may have been kept. */ { find: string }
  | { connect: RoomLine }
  | { disconnect: string }
);

/** Guests of a drawing by the hashes of their secrets. */
export type Guests = Readonly<Record<string, Sender>>;

/** What the process of a drawing tells the host. */
export type FromRoom =
  | /** The answer to `open`, and again whenever that has changed. */ { guests: Guests }
  | { piece: Buffer; isLast: boolean }
  | { status: number; code: string; message: string }
  | /** Nobody has the drawing open any more. */ { isLeft: true };
