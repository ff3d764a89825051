/** Resolves in a later task, so that the page can handle input and draw. */
export function nextTask(): Promise<void> {
  return new Promise(resolve => {
    // Browsers slow down consecutive timers and those of hidden pages, but not messages.
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** Resolves when the page is idle, or after `timeout` milliseconds. */
export function untilIdle(timeout: number): Promise<unknown> {
  return new Promise(resolve => {
    // Not every browser has idle callbacks.
    if ('requestIdleCallback' in globalThis) requestIdleCallback(resolve, { timeout });
    else setTimeout(resolve, Math.min(timeout, 20));
  });
}

/**
 * Splits long work into slices. Await the returned function often: it only pauses when the current slice has
 * used up its time, and costs almost nothing otherwise.
 */
export function timeSlices(
  milliseconds = 4,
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

/** Processes items one after another and keeps the page responsive. */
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

/** Runs all steps of a generator at once and returns its result. */
export function runAtOnce<T>(work: Iterator<unknown, T>): T {
  for (;;) {
    const step = work.next();
    if (step.done) return step.value;
  }
}

/** Runs all steps of a generator, keeps the page responsive and returns its result. */
export async function runInSlices<T>(work: Iterator<unknown, T>, pause = timeSlices()): Promise<T> {
  for (;;) {
    await pause();
    const step = work.next();
    if (step.done) return step.value;
  }
}
