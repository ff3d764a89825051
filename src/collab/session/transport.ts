import type { CollabAnswer, CollabOperations, PageMessage, RoomMessage } from '../../engines/sharing/api';

type Op = keyof CollabOperations;

/** The way to a room's host; each request fails with a `CollabError`. */
export interface CollabTransport {
  call<K extends Op>(
    request: { op: K; room: string } & CollabOperations[K]['request'],
  ): Promise<CollabAnswer<K>>;
  /** Opens a line to everybody else in the room; absent where there is none. */
  connect?(room: string, session: string): Promise<RoomLine>;
}

export interface RoomLine {
  send(message: PageMessage): void;
  close(): void;
  onmessage: ((message: RoomMessage) => void) | null;
  onclose: (() => void) | null;
}
