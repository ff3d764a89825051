import type { Readable } from 'node:stream';
import { isRecord } from '../../src/base/is-record';
import { type CollabRequest, MAX_BODY_BYTES, MAX_GUEST_BODY_BYTES } from '../../src/engines/sharing/api';
import { isBearableJson, MAX_CONTAINERS } from '../../src/files/format/json-limits';
import { HostError } from '../host-error';

/** Who asks: somebody whom the host knows, a guest by what they may do, or anybody at all. */
export type Sender = 'person' | 'editor' | 'commenter' | 'stranger';

/** How many bytes each may send at once. Strangers have no more to say than which link they bring. */
const MOST_BYTES: Record<Sender, number> = {
  person: MAX_BODY_BYTES,
  editor: MAX_GUEST_BODY_BYTES,
  commenter: 1_000_000,
  stranger: 10_000,
};

/** Lists and records in the request of a guest: as many as the largest one holds that a page makes. */
const MOST_CONTAINERS_OF_GUESTS = 1_000_000;

/** Bytes that all guests together may have under way. */
const MOST_UNDER_WAY = 300_000_000;

/** Shorter requests have room of their own: who sends large ones, or only begins them, parts nobody from the others. */
const SHORT = 100_000;

/** What a chunk takes in memory besides its bytes, of which it may bring a single one. */
const CHUNK = 200;
/** Bytes that are handed on at once. */
const PIECE = 1_000_000;
/** Bytes by which it can be told what a request is about, and so who a guest is. */
const BEGINNING = 500;

/** Guests get a minute, and longer for what is large: as a phone needs it whose line was throttled to 64 kbit/s. */
const LEAST_TIME = 60_000;
const BYTES_PER_MS = 5;

const TOO_LARGE = new HostError(413, 'too_large', 'This change is too large to share.');
/** Whoever could edit before learns by this what has become of their access. */
const NO_EDITOR = new HostError(403, 'refused', 'You cannot edit this document.');
const TOO_SLOW = new HostError(408, 'too_slow', 'The line was too slow for this change.');
const BUSY = new HostError(503, 'busy', 'Too much is being sent right now. Please retry.');

/**
 * Reads what is posted to rooms. A link is all that it takes to be a guest, so that these have limits for all of them
 * together, in memory as in time.
 */
export class RequestBodies {
  private readonly mostUnderWay: number;
  private underWay = 0;

  constructor(mostUnderWay = MOST_UNDER_WAY) {
    this.mostUnderWay = mostUnderWay;
  }

  /**
   * Reads a request and has it answered, in pieces of a fair size. Until that is over, what a guest has sent counts as under way.
   * Where only its beginning can tell who has sent it, `sender` looks at that.
   */
  async read<T>(
    request: Readable,
    sender: Sender | ((beginning: Buffer) => Promise<Sender>),
    answer: (pieces: Buffer[]) => Promise<T>,
  ): Promise<T> {
    let weight = 0;
    const note = (bytes: number) => {
      weight += bytes;
      this.underWay += bytes;
      if (this.underWay > this.mostUnderWay * (weight > SHORT ? 1 : 1.5)) throw BUSY;
    };
    try {
      return await answer(await piecesOf(request, sender, sender === 'person' ? () => {} : note));
    } finally {
      this.underWay -= weight;
    }
  }
}

async function piecesOf(
  request: Readable,
  given: Sender | ((beginning: Buffer) => Promise<Sender>),
  note: (bytes: number) => void,
): Promise<Buffer[]> {
  const begun = Date.now();
  let sender = typeof given === 'string' ? given : null;
  const knownBy = async (beginning: Buffer) => (typeof given === 'string' ? given : given(beginning));
  const pieces: Buffer[] = [];
  let chunks: Buffer[] = [];
  let [size, gathered] = [0, 0];
  // Whoever is refused before the end is still heard out.
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    note(chunk.length + CHUNK);
    size += chunk.length;
    chunks.push(chunk);
    if (size < BEGINNING) continue;
    sender ??= await knownBy(Buffer.concat(chunks));
    if (size > MOST_BYTES[sender]) throw sender === 'person' || sender === 'editor' ? TOO_LARGE : NO_EDITOR;
    if (sender !== 'person' && Date.now() - begun > LEAST_TIME + size / BYTES_PER_MS) throw TOO_SLOW;
    if (size - gathered < PIECE) continue;
    pieces.push(Buffer.concat(chunks));
    chunks = [];
    gathered = size;
  }
  const last = Buffer.concat(chunks);
  if (!sender) await knownBy(last);
  return [...pieces, last];
}

/** What a page asks for, as far as it can be told without knowing the operation. */
export function parsedRequest(bytes: Buffer, sender: Sender): CollabRequest {
  const invalid = (message: string) => new HostError(400, 'invalid_request', message);
  if (!bytes.length) throw invalid('A JSON request body is required.');
  const most = sender === 'person' ? MAX_CONTAINERS : MOST_CONTAINERS_OF_GUESTS;
  let body: unknown;
  try {
    body = isBearableJson(bytes, most) ? JSON.parse(bytes.toString()) : undefined;
  } catch {
    // Told below.
  }
  if (body === undefined) throw invalid('Invalid JSON request.');
  if (!isRecord(body)) throw invalid('Invalid request.');
  return body as unknown as CollabRequest;
}
