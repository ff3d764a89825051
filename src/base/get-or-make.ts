/** A Map or WeakMap. */
interface Kept<K, V> {
  get(key: K): V | undefined;
  set(key: K, value: V): unknown;
}

/**
 * Returns the value of a key. The first call for each key makes it. Code that runs a million times in a row is
 * faster without this function.
 */
export function getOrMake<K, V>(kept: Kept<K, V>, key: K, make: () => NoInfer<V>): V {
  let value = kept.get(key);
  if (value === undefined) kept.set(key, (value = make()));
  return value;
}
