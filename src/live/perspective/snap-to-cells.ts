/** The grid line, counted from `origin`, that a value comes within reach of; null for none. */
export function nearestLine(value: number, origin: number, cell: number, reach: number): number | null {
  const line = origin + cell * Math.round((value - origin) / cell);
  return Math.abs(line - value) <= reach ? line : null;
}
