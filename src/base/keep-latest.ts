/** Puts a value last into a cache of at most `most`, and answers it: what was put there longest ago goes. */
export function keepLatest<K, V>(cache: Map<K, V>, key: K, value: V, most: number): V {
  cache.delete(key);
  cache.set(key, value);
  if (cache.size > most) cache.delete(cache.keys().next().value!);
  return value;
}
