/** Settles in a later task, after the page had the chance to take input and to draw. */
export function nextTask(): Promise<void> {
  return new Promise(resolve => {
    // Timers are slowed down when they follow each other and in hidden pages; messages are not.
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** Settles when the page has nothing else to do, or has been busy for so many milliseconds. */
export function untilIdle(timeout: number): Promise<unknown> {
  return new Promise(resolve => {
    // Not every browser has idle callbacks.
    if ('requestIdleCallback' in globalThis) requestIdleCallback(resolve, { timeout });
    else setTimeout(resolve, Math.min(timeout, 20));
  });
}

/**
 * Cuts long work into slices: await the answered function often. It lets the page run only when the
 * current slice has lasted its time, so it costs next to nothing otherwise.
 */
export function timeSlices(
  milliseconds = 8,
  rest: () => Promise<unknown> = nextTask,
): () => Promise<void> | undefined {
  let end = performance.now() + milliseconds;
  return () => {
    if (performance.now() < end) return undefined;
    return rest().then(() => {
      end = performance.now() + milliseconds;
    });
  };
}

/** Works on one item after the other, and lets the page run in between. */
export async function mapInSlices<T, R>(
  items: readonly T[],
  work: (item: T) => Promise<R> | R,
): Promise<R[]> {
  const pause = timeSlices();
  const results: R[] = [];
  for (const item of items) {
    await pause();
    results.push(await work(item));
  }
  return results;
}

/** Does at once what could also be done in steps. */
export function runAtOnce<T>(work: Iterator<unknown, T>): T {
  for (;;) {
    const step = work.next();
    if (step.done) return step.value;
  }
}

/** Goes through the steps of long work, and lets the page run in between. */
export async function runInSlices<T>(work: Iterator<unknown, T>, pause = timeSlices()): Promise<T> {
  for (;;) {
    await pause();
    const step = work.next();
    if (step.done) return step.value;
  }
}
