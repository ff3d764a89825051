import { isEqual } from './equal';

/**
 * What `now` says otherwise than `old`; members that it lost have no value. A dialog that answers a whole record writes
 * these alone, since collaborators may have changed the others while it was open.
 */
export function changedMembers<T extends object>(old: T, now: T): Partial<T> {
  const changed: Partial<T> = {};
  for (const name of Object.keys({ ...old, ...now }) as (keyof T)[])
    if (!isEqual(old[name], now[name])) changed[name] = now[name];
  return changed;
}
