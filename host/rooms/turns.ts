import { setImmediate } from 'node:timers/promises';

/** Has what belongs together wait for each other, and for whatever others have asked for meanwhile. */
export class Turns {
  private readonly last = new Map<unknown, Promise<unknown>>();

  /** Runs it after all that was to run before in the same row. */
  take<T>(row: unknown, run: () => T | Promise<T>): Promise<T> {
    const turn = (this.last.get(row) ?? Promise.resolve()).then(run);
    const over = turn.then(
      () => setImmediate(),
      () => setImmediate(),
    );
    this.last.set(row, over);
    void over.then(() => {
      if (this.last.get(row) === over) this.last.delete(row);
    });
    return turn;
  }
}
