import type { Readable } from 'node:stream';
import { isRecord } from '../../src/base/is-record';
import { type CollabRequest, MAX_BODY_BYTES, MAX_GUEST_BODY_BYTES } from '../../src/engines/sharing/api';
import { isBearableJson, MAX_CONTAINERS } from '../../src/files/format/json-limits';
import { HostError } from '../host-error';

/** Who sends a request: a person known to the host, a guest with a role, or anybody else. */
export type Sender = 'person' | 'editor' | 'commenter' | 'stranger';

/** Maximum size of a request in bytes. Strangers only need to send an invitation link. */
const MOST_BYTES: Record<Sender, number> = {
  person: MAX_BODY_BYTES,
  editor: MAX_GUEST_BODY_BYTES,
  commenter: 1_000_000,
  stranger: 10_000,
};

/** Maximum number of arrays and objects in a guest's request. Pages never send more. */
const MOST_CONTAINERS_OF_GUESTS = 1_000_000;

/** Total bytes of guests' requests that may be in memory. */
const MOST_UNDER_WAY = 300_000_000;

/** Requests up to this size may exceed that by half, so that large or unfinished ones can't shut out others. */
const SHORT = 100_000;

/** Memory that each received chunk takes besides its bytes. A chunk may hold a single byte. */
const CHUNK = 200;
/** Bytes per piece that is passed on. */
const PIECE = 1_000_000;
/** Bytes needed to tell what a request is about, and so who the guest is. */
const BEGINNING = 500;

/** Guests have a minute, plus time by size: enough for a phone throttled to 64 kbit/s. */
const LEAST_TIME = 60_000;
const BYTES_PER_MS = 5;

const TOO_LARGE = new HostError(413, 'too_large', 'This change is too large to share.');
/** Tells a guest who could edit before that their access has changed. */
const NO_EDITOR = new HostError(403, 'refused', 'You cannot edit this document.');
const TOO_SLOW = new HostError(408, 'too_slow', 'The line was too slow for this change.');
const BUSY = new HostError(503, 'busy', 'Too much is being sent right now. Please retry.');

/**
 * Reads the requests to shared drawings. Anybody with a link can be a guest, so all guests together have
 * limits on memory and time.
 */
export class RequestBodies {
  private readonly mostUnderWay: number;
  private underWay = 0;

  constructor(mostUnderWay = MOST_UNDER_WAY) {
    this.mostUnderWay = mostUnderWay;
  }

  /**
   * Reads a request and passes it to `answer` in pieces. `senderOf` identifies the sender by the start of the
   * request. A guest's bytes count toward the limit until the answer is done.
   */
  async read<T>(
    request: Readable,
    senderOf: (beginning: Buffer) => Promise<Sender>,
    answer: (pieces: Buffer[], sender: Sender) => Promise<T>,
  ): Promise<T> {
    const begun = Date.now();
    const pieces: Buffer[] = [];
    let chunks: Buffer[] = [];
    let sender: Sender | undefined;
    let [size, gathered, weight] = [0, 0, 0];
    try {
      // The stream stays open after a refusal, since browsers only read an answer once all is sent.
      for await (const chunk of request.iterator({ destroyOnReturn: false })) {
        size += chunk.length;
        chunks.push(chunk);
        if (size < BEGINNING) continue;
        sender ??= await senderOf(Buffer.concat(chunks));
        if (size > MOST_BYTES[sender])
          throw sender === 'person' || sender === 'editor' ? TOO_LARGE : NO_EDITOR;
        if (sender !== 'person') {
          weight += chunk.length + CHUNK;
          this.underWay += chunk.length + CHUNK;
          if (this.underWay > this.mostUnderWay * (size > SHORT ? 1 : 1.5)) throw BUSY;
          if (Date.now() - begun > LEAST_TIME + size / BYTES_PER_MS) throw TOO_SLOW;
        }
        if (size - gathered < PIECE) continue;
        pieces.push(Buffer.concat(chunks));
        chunks = [];
        gathered = size;
      }
      const last = Buffer.concat(chunks);
      return await answer([...pieces, last], sender ?? (await senderOf(last)));
    } finally {
      this.underWay -= weight;
    }
  }
}

/** Parses a request and checks its size and form, but not the fields of its operation. */
export function parsedRequest(bytes: Buffer, sender: Sender): CollabRequest {
  const invalid = (message: string) => new HostError(400, 'invalid_request', message);
  if (!bytes.length) throw invalid('A JSON request body is required.');
  const most = sender === 'person' ? MAX_CONTAINERS : MOST_CONTAINERS_OF_GUESTS;
  let body: unknown;
  try {
    body = isBearableJson(bytes, most) ? JSON.parse(bytes.toString()) : undefined;
  } catch {
    // Reported below.
  }
  if (body === undefined) throw invalid('Invalid JSON request.');
  if (!isRecord(body)) throw invalid('Invalid request.');
  return body as unknown as CollabRequest;
}
