import type { TextNode } from '../../../core/document/node';
import { flattenSubpath, subpathBounds } from '../../../core/geometry/curves';
import { hasAreaShape } from './area-shape';
import type { AreaCell, LineMetrics } from './layout-types';

/** Maximum cells in a frame, since files may contain any number. */
const MOST_CELLS = 10_000;
/** The height of a frame that grows with its text. */
const UNBOUNDED = 10_000_000;

/**
 * Returns the cells of a frame in reading order, in the frame's line coordinates. With `fromRight`, columns
 * start at the right.
 */
export function areaCells(
  frame: TextNode,
  vertical: boolean,
  { fromRight = false } = {},
): Omit<AreaCell, 'frame' | 'wraps'>[] {
  const options = frame.areaOptions ?? {};
  const inset = Math.max(0, options.inset ?? 0);
  if (!vertical && hasAreaShape(frame)) {
    const box = subpathBounds(frame.areaPath, true) ?? {
      x: frame.x,
      y: frame.y,
      w: frame.width,
      h: frame.height,
    };
    return [{ ...box, poly: flattenSubpath(frame.areaPath, true, 0.5), inset, node: frame }];
  }
  const columns = Math.min(MOST_CELLS, wholeCount(options.columns));
  const rows = Math.min(Math.floor(MOST_CELLS / columns), wholeCount(options.rows));
  const columnGutter = columns > 1 ? (options.columnGutter ?? 18) : 0;
  const rowGutter = rows > 1 ? (options.rowGutter ?? 18) : 0;
  const along = vertical ? frame.height : frame.width;
  const across = vertical ? frame.width : areaAutoSizeSingle(frame) ? UNBOUNDED : frame.height;
  const w = Math.max(1, (along - columnGutter * (columns - 1)) / columns);
  const h = Math.max(1, (across - rowGutter * (rows - 1)) / rows);
  const x = vertical ? 0 : frame.x;
  const y = vertical ? 0 : frame.y;
  const byColumns = options.flow === 'columns';
  return Array.from({ length: rows * columns }, (_, i) => {
    const passed = byColumns ? Math.floor(i / rows) : i % columns;
    const column = fromRight && !vertical ? columns - 1 - passed : passed;
    const row = byColumns ? i % rows : Math.floor(i / columns);
    const at = { x: x + column * (w + columnGutter), y: y + row * (h + rowGutter) };
    return { ...at, w, h, poly: null, inset, node: frame };
  });
}

/** Returns the distance from a cell's inner top to the first baseline. */
export function firstBaselineOffset(frame: TextNode, metrics: LineMetrics): number {
  const { firstBaseline, minBaseline = 0 } = frame.areaOptions ?? {};
  switch (firstBaseline) {
    case 'leading':
      return Math.max(metrics.lead, minBaseline);
    case 'capHeight':
      return Math.max(metrics.cap, minBaseline);
    case 'xHeight':
      return Math.max(metrics.xh, minBaseline);
    case 'fixed':
      return Math.max(0, minBaseline);
    default:
      return Math.max(metrics.asc, minBaseline);
  }
}

/** Whether the frame's height may follow its text. */
export function areaAutoSizeAllowed(node: TextNode): boolean {
  if (!node.areaOptions?.autoSize || node.kind !== 'area' || node.vertical) return false;
  if (hasAreaShape(node) || node.threadNext) return false;
  return !node.threadPrev || hasOneCell(node);
}

/** Whether it does so with a single cell, so that text can't overflow. */
export function areaAutoSizeSingle(node: TextNode): boolean {
  return areaAutoSizeAllowed(node) && hasOneCell(node);
}

function hasOneCell({ areaOptions }: TextNode): boolean {
  return wholeCount(areaOptions?.rows) === 1 && wholeCount(areaOptions?.columns) === 1;
}

const wholeCount = (value: number | undefined) => Math.max(1, Math.round(value ?? 1) || 1);
