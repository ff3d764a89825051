import { isEqual } from './equal';

/**
 * What `now` says otherwise than `old`; members that it lost have no value. A dialog that answers a whole record writes
 * these alone, since collaborators may have changed the others while it was open. Those that were `entered` count also
 * where they say the same: other objects may have had something else.
 */
export function changedMembers<T extends object>(
  old: T,
  now: T,
  entered: ReadonlySet<PropertyKey> = new Set(),
): Partial<T> {
  const changed: Partial<T> = {};
  for (const name of Object.keys({ ...old, ...now }) as (keyof T)[])
    if (entered.has(name) || !isEqual(old[name], now[name])) changed[name] = now[name];
  return changed;
}
