/** Every record whose id stands anywhere in a value, however deep, by these ids. */
export function recordsNamedIn<T>(value: unknown, records: ReadonlyMap<string, T>): Map<string, T> {
  const found = new Map<string, T>();
  const search = (part: unknown): void => {
    if (typeof part === 'string') {
      const record = records.get(part);
      if (record) found.set(part, record);
    } else if (part instanceof Map || part instanceof Set) for (const each of part.values()) search(each);
    else if (typeof part === 'object' && part !== null) for (const each of Object.values(part)) search(each);
  };
  if (records.size) search(value);
  return found;
}
