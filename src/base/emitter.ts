/**
 * Synchronous events. `Events` maps event names to payload types; `undefined` means no payload.
 * Listeners run in the order in which they were added. One that throws doesn't keep the others from
 * hearing the event: its error is reported as an uncaught one.
 */
export class Emitter<Events extends object = Record<string, unknown>> {
  private readonly listeners = new Map<keyof Events, Set<(payload: never) => void>>();

  /** Adds a listener and gives the function that removes it again. */
  on<K extends keyof Events>(event: K, listener: (payload: Events[K]) => void): () => void {
    let set = this.listeners.get(event);
    if (!set) this.listeners.set(event, (set = new Set()));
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
      // One of those before it may have removed it.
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
