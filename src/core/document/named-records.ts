/** Returns all records whose ids occur anywhere in a value, by id. */
export function recordsNamedIn<T>(value: unknown, records: ReadonlyMap<string, T>): Map<string, T> {
  const found = new Map<string, T>();
  const search = (part: unknown): void => {
    if (typeof part === 'string') {
      const record = records.get(part);
      if (record) found.set(part, record);
    } else if (part instanceof Map || part instanceof Set || Array.isArray(part))
      for (const each of part.values()) search(each);
    else if (typeof part === 'object' && part !== null)
      for (const key in part) if (!namesNothing(part, key)) search((part as Record<string, unknown>)[key]);
  };
  if (records.size) search(value);
  return found;
}

/** Replaces ids anywhere in a value, including keys. Unchanged parts keep their identity. */
export function renamedIn<T>(value: T, ids: ReadonlyMap<string, string>): T {
  return ids.size ? (renamed(value, ids) as T) : value;
}

function renamed(value: unknown, ids: ReadonlyMap<string, string>): unknown {
  if (typeof value === 'string') return ids.get(value) ?? value;
  return mapMembers(
    value,
    member => renamed(member, ids),
    key => ids.get(key) ?? key,
  );
}

/** Replaces records anywhere in a value, innermost first. Unchanged parts keep their identity. */
export function mapRecords<T>(value: T, change: (record: object) => object): T {
  const mapped = mapMembers(value, member => mapRecords(member, change));
  const isRecord = typeof mapped === 'object' && mapped !== null && !Array.isArray(mapped);
  return (isRecord ? change(mapped) : mapped) as T;
}

/** Fields that contain no ids but can be long: lists of numbers, and text written by users. */
const NAMES_NOTHING: ReadonlySet<string> = new Set(['anchors', 'subpaths', 'text', 'name', 'origin']);

/** Only nodes have a `text` written by users. In bindings this field holds the id of a variable. */
const namesNothing = (record: object, key: string): boolean =>
  NAMES_NOTHING.has(key) && (key !== 'text' || 'type' in record);

function mapMembers(
  value: unknown,
  change: (member: unknown) => unknown,
  rename = (key: string) => key,
): unknown {
  if (Array.isArray(value)) {
    const changed = value.map(change);
    return changed.some((member, i) => member !== value[i]) ? changed : value;
  }
  if (typeof value !== 'object' || value === null) return value;
  const record = value as Record<string, unknown>;
  // Most records don't change, and there can be a hundred thousand of them.
  let changes: Map<string, [key: string, member: unknown]> | null = null;
  for (const key in record) {
    if (namesNothing(record, key)) continue;
    const member = record[key];
    const next = typeof member === 'number' || typeof member === 'boolean' ? member : change(member);
    const name = rename(key);
    if (next !== member || name !== key) (changes ??= new Map()).set(key, [name, next]);
  }
  if (!changes) return value;
  return Object.fromEntries(Object.entries(record).map(entry => changes.get(entry[0]) ?? entry));
}
