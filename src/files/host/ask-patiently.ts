import { timeSlices } from '../../base/time-slices';

/** How long a host may be silent before the way to it counts as broken, in milliseconds. */
const SILENCE = 30_000;
/** Characters that even a bad line takes along in a millisecond. */
const SLOWEST = 20;
/** Characters that browsers pack while nobody notices. */
const PIECE = 250_000;

/**
 * Sends a request and reads the whole answer, however long both are. Photos take minutes on a train: a limit for all of it
 * would have them begin again and again, and never arrive.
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

/** A photo handed over as one text holds up the page for seconds: its pieces are packed one after the other. */
async function packed(text: string): Promise<string | Blob> {
  if (text.length <= PIECE) return text;
  const pause = timeSlices();
  const pieces: Blob[] = [];
  for (let start = 0, end = 0; start < text.length; start = end) {
    await pause();
    end = start + PIECE;
    // No sign that takes two characters is cut in half.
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
