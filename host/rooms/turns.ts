import { setImmediate } from 'node:timers/promises';

/** Queues tasks by key. Between two tasks of a queue, other events get a turn. */
export class Turns {
  private readonly last = new Map<unknown, Promise<unknown>>();

  /** Runs a task after all earlier ones in the same queue. */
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
