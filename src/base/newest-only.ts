/**
 * Runs something slow for a value that keeps changing, such as that of a slider. One run at a time is under way; of what
 * comes meanwhile only the newest is run afterwards.
 */
export function newestOnly<T>(run: (value: T) => Promise<unknown>): (value: T) => Promise<void> {
  let waiting: { value: T } | null = null;
  let running: Promise<void> | null = null;
  const runAll = async () => {
    try {
      while (waiting) {
        const { value } = waiting;
        waiting = null;
        await run(value);
      }
    } finally {
      running = null;
    }
  };
  return value => {
    waiting = { value };
    running ??= runAll();
    return running;
  };
}
