/**
 * Returns the ids of the known assets that are mentioned anywhere in the records. Color profiles are an
 * exception: the asset `icc-1` is mentioned as `icc:1`.
 */
export function namedAssets(records: Iterable<unknown>, known: Iterable<string>): Set<string> {
  const missing = new Set(known);
  const hasProfiles = [...missing].some(id => id.startsWith('icc-'));
  const named = new Set<string>();
  const note = (id: string) => missing.delete(id) && named.add(id);
  const look = (value: unknown): void => {
    if (typeof value === 'string') {
      note(value);
      if (hasProfiles) for (const [, number] of value.matchAll(/icc:([\w-]+)/g)) note(`icc-${number}`);
    } else if (typeof value === 'object' && value)
      for (const name in value) {
        // Skips coordinates, which are most of a drawing.
        const each = (value as Record<string, unknown>)[name];
        if (typeof each === 'number') continue;
        if (!Array.isArray(value)) look(name);
        look(each);
      }
  };
  for (const record of records) {
    if (!missing.size) break;
    look(record);
  }
  return named;
}
