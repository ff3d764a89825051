/** How long a host may be silent before the way to it counts as broken, in milliseconds. */
const SILENCE = 30_000;
/** Characters that even a bad line takes along in a millisecond. */
const SLOWEST = 20;

/**
 * Sends a request and reads the whole answer, however long both are. Photos take minutes on a train: a limit for all of it
 * would have them begin again and again, and never arrive.
 */
export async function askPatiently(
  ask: (body: string) => Promise<Response>,
  request: object,
): Promise<Response> {
  const body = JSON.stringify(request);
  const response = await within(SILENCE + body.length / SLOWEST, ask(body));
  const reader = response.body!.getReader();
  const parts: Uint8Array<ArrayBuffer>[] = [];
  for (;;) {
    const { value, done } = await within(SILENCE, reader.read());
    if (done) return new Response(new Blob(parts), response);
    parts.push(value);
  }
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
