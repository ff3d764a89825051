/** Adds a value to a cache and returns it. With more than `most` values, the oldest one is removed. */
export function keepLatest<K, V>(cache: Map<K, V>, key: K, value: V, most: number): V {
  cache.delete(key);
  cache.set(key, value);
  if (cache.size > most) cache.delete(cache.keys().next().value!);
  return value;
}
