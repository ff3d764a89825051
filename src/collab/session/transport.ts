import type { CollabAnswer, CollabOperations, PageMessage, RoomMessage } from '../../engines/sharing/api';

type Op = keyof CollabOperations;

/** Sends requests to a room's host. Each one can fail with a `CollabError`. */
export interface CollabTransport {
  call<K extends Op>(
    request: { op: K; room: string } & CollabOperations[K]['request'],
  ): Promise<CollabAnswer<K>>;
  /** Opens a connection to the others in the room. Missing if the host has none. */
  connect?(room: string, session: string): Promise<RoomLine>;
}

export interface RoomLine {
  send(message: PageMessage): void;
  close(): void;
  onmessage: ((message: RoomMessage) => void) | null;
  onclose: (() => void) | null;
}
