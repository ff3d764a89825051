import { timeSlices } from '../../base/time-slices';

/** Milliseconds without any data after which the connection counts as broken. */
const SILENCE = 30_000;
/** Characters per millisecond that even a slow connection transfers. */
const SLOWEST = 20;
/** Characters that can be encoded without a noticeable pause. */
const PIECE = 250_000;

/**
 * Sends a request and reads the whole answer. Only times out when no data arrives for a while. With a limit
 * for the total time, large photos on a slow connection would start over again and again.
 */
export async function askPatiently(
  ask: (body: string | Blob) => Promise<Response>,
  request: object,
): Promise<Response> {
  const body = JSON.stringify(request);
  const response = await within(SILENCE + body.length / SLOWEST, ask(await packed(body)));
  const reader = response.body!.getReader();
  const parts: Uint8Array<ArrayBuffer>[] = [];
  for (;;) {
    const { value, done } = await within(SILENCE, reader.read());
    if (done) return new Response(new Blob(parts), response);
    parts.push(value);
  }
}

/** Encodes a long text in pieces, since a large photo in one piece would block the page for seconds. */
async function packed(text: string): Promise<string | Blob> {
  if (text.length <= PIECE) return text;
  const pause = timeSlices();
  const pieces: Blob[] = [];
  for (let start = 0, end = 0; start < text.length; start = end) {
    await pause();
    end = start + PIECE;
    // Don't split surrogate pairs.
    if ((text.charCodeAt(end) & 0xfc00) === 0xdc00) end++;
    pieces.push(new Blob([text.slice(start, end)]));
  }
  return new Blob(pieces);
}

async function within<T>(time: number, answer: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tooLate = new Promise<never>((_, reject) => {
    timer = setTimeout(reject, time, new Error('The host no longer answers.'));
  });
  try {
    return await Promise.race([answer, tooLate]);
  } finally {
    clearTimeout(timer);
  }
}
