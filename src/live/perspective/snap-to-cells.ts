/** Returns the nearest grid line within reach of a value, or null. Lines are counted from `origin`. */
export function nearestLine(value: number, origin: number, cell: number, reach: number): number | null {
  const line = origin + cell * Math.round((value - origin) / cell);
  return Math.abs(line - value) <= reach ? line : null;
}
