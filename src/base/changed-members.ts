import { deepEqual } from './equal';

/**
 * Returns the members of `now` that differ from `old`. Removed members are undefined. Dialogs that edit a
 * whole record should only write these, since collaborators may have changed the others meanwhile.
 */
export function changedMembers<T extends object>(old: T, now: T): Partial<T> {
  const changed: Partial<T> = {};
  for (const name of Object.keys({ ...old, ...now }) as (keyof T)[])
    if (!deepEqual(old[name], now[name])) changed[name] = now[name];
  return changed;
}
