/*
 * Adapts the cloud rooms to the transport that sessions use: a call passes through with its
 * failures turned into `CollabError`, and a socket becomes a line that carries messages as JSON.
 */
import { CollabError } from '../../engines/sharing/collab-error';
import type { CloudRooms } from '../../shell/app/cloud-sdk';
import type { CollabTransport, RoomLine } from './transport';

/** Returns a transport to the host that keeps the rooms. */
export function hostTransport(rooms: CloudRooms): CollabTransport {
  return {
    call: request => answered(rooms.call(request)) as never,
    connect: async (room, session) => lineOver(await rooms.connect(room, session)),
  };
}

async function answered(answer: Promise<unknown>): Promise<unknown> {
  try {
    return await answer;
  } catch (error) {
    // An error without a status gets 0, which is falsy, so its own message is dropped for the
    // connection hint.
    const { status = 0, message } = error as { status?: number; message: string };
    if (status) throw new CollabError(message || 'The shared document could not be reached.', status);
    throw new CollabError('Could not reach the shared document. Check your connection.');
  }
}

function lineOver(socket: WebSocket): RoomLine {
  const line: RoomLine = {
    send: message => socket.readyState === WebSocket.OPEN && socket.send(JSON.stringify(message)),
    close: () => socket.close(),
    onmessage: null,
    onclose: null,
  };
  // The handler is looked up at each event, so it can be set after the line is returned; until
  // then messages are dropped.
  socket.onmessage = ({ data }) => line.onmessage?.(JSON.parse(data));
  socket.onclose = () => line.onclose?.();
  return line;
}
