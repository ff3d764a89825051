import type { CloudRooms } from '../../shell/app/cloud-sdk';
import { CollabError } from '../protocol/collab-error';
import type { CollabTransport, RoomLine } from './transport';

const TIMEOUT = 30_000;

/** Speaks with the host that keeps the rooms. */
export function hostTransport(rooms: CloudRooms): CollabTransport {
  return {
    call: request => withinTime(rooms.call(request)) as never,
    connect: async (room, session) => lineOver(await rooms.connect(room, session)),
  };
}

async function withinTime(answer: Promise<unknown>): Promise<unknown> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tooLate = new Promise((_, reject) => {
    timer = setTimeout(reject, TIMEOUT, new Error());
  });
  try {
    return await Promise.race([answer, tooLate]);
  } catch (error) {
    const { status = 0, message } = error as { status?: number; message: string };
    if (status) throw new CollabError(message || 'The shared document could not be reached.', status);
    throw new CollabError('Could not reach the shared document. Check your connection.');
  } finally {
    clearTimeout(timer);
  }
}

function lineOver(socket: WebSocket): RoomLine {
  const line: RoomLine = {
    send: message => socket.readyState === WebSocket.OPEN && socket.send(JSON.stringify(message)),
    close: () => socket.close(),
    onmessage: null,
    onclose: null,
  };
  socket.onmessage = ({ data }) => line.onmessage?.(JSON.parse(data));
  socket.onclose = () => line.onclose?.();
  return line;
}
