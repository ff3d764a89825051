/** Whether two plain values contain equal data. A field without a value counts as missing, as in JSON. */
export function deepEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b || Array.isArray(a) !== Array.isArray(b))
    return false;
  if (Array.isArray(a) && Array.isArray(b)) {
    if (a.length !== b.length) return false;
    for (let i = 0; i < a.length; i++) if (!deepEqual(a[i], b[i])) return false;
    return true;
  }
  // Don't create arrays of keys, since this runs for thousands of paints.
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>];
  let more = 0;
  for (const key in left) {
    if (left[key] !== right[key] && !deepEqual(left[key], right[key])) return false;
    if (left[key] !== undefined) more++;
  }
  for (const key in right) if (right[key] !== undefined) more--;
  return more === 0;
}

/** Whether two lists contain identical items. Null only equals null. */
export function sameItems(a: readonly unknown[] | null, b: readonly unknown[] | null): boolean {
  if (a === b) return true;
  if (!a || !b || a.length !== b.length) return false;
  // No callback, since this compares long lists in each frame.
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}
