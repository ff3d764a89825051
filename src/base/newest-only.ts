/**
 * Wraps a slow function for values that change quickly, such as those of a slider. Only one call runs at a
 * time. Of the values passed meanwhile, only the newest is used.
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
