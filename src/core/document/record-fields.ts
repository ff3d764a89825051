import type { NodePatch } from './node';

/** Returns the names of all fields that differ by identity, those of `a` first. */
export function changedFieldNames(a: NodePatch | undefined, b: NodePatch | undefined): string[] {
  const [old, now, names] = [fieldsOf(a), fieldsOf(b), [] as string[]];
  for (const name in old) if (old[name] !== now[name]) names.push(name);
  for (const name in now) if (now[name] !== undefined && !(name in old)) names.push(name);
  return names;
}

/** Returns a copy of `record` with the named fields of `source`. Fields that `source` lacks are removed. */
export function patchFields<T extends NodePatch>(record: T, names: readonly string[], source: NodePatch): T {
  const [patched, from] = [{ ...fieldsOf(record) }, fieldsOf(source)];
  for (const name of names) {
    if (name in from) patched[name] = from[name];
    else delete patched[name];
  }
  return patched as T;
}

/** Gives access to the fields of a record of any type. */
export const fieldsOf = (record: NodePatch | undefined) => (record ?? {}) as Record<string, unknown>;
