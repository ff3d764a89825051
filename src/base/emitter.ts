import { getOrMake } from './get-or-make';

/**
 * Synchronous events. `Events` maps event names to payload types; `undefined` means no payload. Listeners run
 * in the order in which they were added. An error in one listener doesn't stop the others and is reported as
 * uncaught.
 */
export class Emitter<Events extends object = Record<string, unknown>> {
  private readonly listeners = new Map<keyof Events, Set<(payload: never) => void>>();

  /** Adds a listener. Returns a function that removes it. */
  on<K extends keyof Events>(event: K, listener: (payload: Events[K]) => void): () => void {
    const set = getOrMake(this.listeners, event, () => new Set());
    set.add(listener);
    return () => this.off(event, listener);
  }

  off<K extends keyof Events>(event: K, listener: (payload: Events[K]) => void): void {
    this.listeners.get(event)?.delete(listener);
  }

  emit<K extends keyof Events>(
    event: K,
    ...payload: undefined extends Events[K] ? [Events[K]?] : [Events[K]]
  ): void {
    const set = this.listeners.get(event);
    if (!set) return;
    for (const listener of [...set]) {
      // An earlier listener may have removed this one.
      if (!set.has(listener)) continue;
      try {
        (listener as (payload: unknown) => void)(payload[0]);
      } catch (error) {
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }
}
