/**
 * Which of the known assets records name, at whatever depth. They name them by their ids; a colour profile, whose asset is
 * called `icc-` and a number, is named `icc:` and that number.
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
        // Most of a drawing are coordinates.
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
