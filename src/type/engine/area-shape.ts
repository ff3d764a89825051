/** Whether an area frame has an outline of its own instead of its rectangle. */
export function hasAreaShape<T extends { areaPath?: unknown[] }>(
  node: T,
): node is T & { areaPath: NonNullable<T['areaPath']> } {
  return !!node.areaPath && node.areaPath.length > 2;
}
