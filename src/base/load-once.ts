/** Something that is fetched when it is first needed, and kept. */
export interface Late<T> {
  /** There once it has arrived. */
  readonly value?: T;
  /** Fetches it, or waits for whoever does already. What has failed is tried again. */
  load(): Promise<T>;
}

export function loadOnce<T>(fetch: () => Promise<T>): Late<T> {
  let coming: Promise<T> | undefined;
  const late: { value?: T; load(): Promise<T> } = {
    load() {
      coming ??= fetch().then(
        value => (late.value = value),
        error => {
          coming = undefined;
          throw error;
        },
      );
      return coming;
    },
  };
  return late;
}
