/** Returns a function that calls `make` on its first call, and then always returns that result. */
export function once<T>(make: () => T): () => T {
  let made: { value: T } | undefined;
  return () => (made ??= { value: make() }).value;
}
