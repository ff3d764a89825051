/** Whether two plain values contain equal data. A missing field differs from a null one. */
export function isEqual(a: unknown, b: unknown): boolean {
  if (a === b || Object.is(a, b)) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b || Array.isArray(a) !== Array.isArray(b))
    return false;
  if (Array.isArray(a) && Array.isArray(b)) {
    if (a.length !== b.length) return false;
    for (let i = 0; i < a.length; i++) if (!isEqual(a[i], b[i])) return false;
    return true;
  }
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>];
  // Don't create arrays of keys, since this runs for thousands of paints.
  let more = 0;
  for (const key in left) {
    const value = right[key];
    if (left[key] !== value && !isEqual(left[key], value)) return false;
    if (value === undefined && !(key in right)) return false;
    more++;
  }
  for (const _ in right) more--;
  return more === 0;
}

/** Whether two values would be equal as JSON. A field without a value counts as missing. */
export function deepEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b || Array.isArray(a) !== Array.isArray(b))
    return false;
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((value, index) => deepEqual(value, b[index]));
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>];
  for (const key in left) {
    const value = Object.hasOwn(right, key) ? right[key] : undefined;
    if (left[key] !== value && !deepEqual(left[key], value)) return false;
  }
  for (const key in right) if (right[key] !== undefined && !Object.hasOwn(left, key)) return false;
  return true;
}

/** Whether two lists contain identical items. Null only equals null. */
export function sameItems(a: readonly unknown[] | null, b: readonly unknown[] | null): boolean {
  if (a === b) return true;
  if (!a || !b || a.length !== b.length) return false;
  // No callback, since this compares long lists in each frame.
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}
