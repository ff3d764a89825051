import { hasInHandle, hasOutHandle } from '../../../core/geometry/curves';
import type { Anchor } from '../../../core/geometry/types';

/** Whether an area frame has an outline other than its rectangle. */
export function hasAreaShape<T extends { areaPath?: unknown[] }>(
  node: T,
): node is T & { areaPath: NonNullable<T['areaPath']> } {
  return !!node.areaPath && node.areaPath.length > 2;
}

/** Whether a closed outline is an upright rectangle. Frames store no outline for that. */
export function isRectangle(anchors: readonly Anchor[]): boolean {
  return hasUprightSides(anchors) && countDistinct(anchors.map(({ y }) => y)) === 2;
}

/** Whether an outline has four straight sides, two of them vertical. */
export function hasUprightSides(anchors: readonly Anchor[]): boolean {
  return (
    anchors.length === 4 &&
    !anchors.some(anchor => hasInHandle(anchor) || hasOutHandle(anchor)) &&
    countDistinct(anchors.map(({ x }) => x)) === 2
  );
}

const countDistinct = (values: number[]) => new Set(values.map(value => Math.round(value * 1000))).size;
