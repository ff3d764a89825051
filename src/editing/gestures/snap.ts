import type { Guide } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { AlignmentGuides } from '../../core/editor/editor-types';
import { rulerOrigin } from '../../core/editor/ruler-origin';
import type { Point, Rect } from '../../core/geometry/types';
import type { SnapContext, SnapPoint, SnapPointIndex } from './snap-points';

/** A snapped point with its alignment lines and labels. */
export interface PointSnap extends Point, AlignmentGuides {
  snapped: boolean;
  /** The point that was snapped to. Undefined if the point is only aligned with something. */
  place?: SnapPoint;
}

/** A snapped displacement of a box with its alignment lines and labels. */
export interface MoveSnap extends AlignmentGuides {
  dx: number;
  dy: number;
}

/** The label of a snap target by its kind. */
const LABELS: Record<string, string> = { center: 'center', anchor: 'anchor', artboard: 'artboard' };

/**
 * Snaps a point to the grid if that is enabled. Otherwise snaps it to the nearest point or guide crossing, or
 * aligns it on each axis and rounds it to whole points, as far as the view options say so. Without `context`,
 * only the grid and whole points apply.
 */
export function snapPoint(editor: Editor, x: number, y: number, context: SnapContext | null): PointSnap {
  const { snapToGrid, snapToPoint, snapToPixel, alignmentGuides } = editor.viewOptions;
  const result: PointSnap = { x, y, lines: [], labels: [], snapped: false };
  if (snapToGrid)
    return { ...result, x: roundToGrid(editor, 'x', x), y: roundToGrid(editor, 'y', y), snapped: true };
  if (context) {
    const tolerance = toleranceOf(editor);
    const guides = {
      x: nearestGuide(context.guides, 'x', x, tolerance),
      y: nearestGuide(context.guides, 'y', y, tolerance),
    };
    const toCrossing =
      guides.x === null || guides.y === null ? Infinity : Math.hypot(guides.x - x, guides.y - y);
    const near = (snapToPoint || alignmentGuides) && context.index.nearest(x, y, tolerance);
    if (near && Math.hypot(near.x - x, near.y - y) <= toCrossing) {
      const text = near.label ?? LABELS[near.kind] ?? 'point';
      const labels = alignmentGuides ? [{ x: near.x, y: near.y, text }] : [];
      return { x: near.x, y: near.y, lines: [], labels, snapped: true, place: near };
    }
    alignPoint(result, alignmentGuides ? context.index : null, guides, tolerance);
  }
  if (snapToPixel) {
    result.x = Math.round(result.x);
    result.y = Math.round(result.y);
  }
  return result;
}

/**
 * Applies a snap to a point that can only move along `direction`. Uses the smaller correction of both axes.
 */
export function snapAlong(
  free: Point,
  direction: Point,
  { x, y, lines }: Point & AlignmentGuides,
): Point & AlignmentGuides {
  const snapped = { x, y };
  let used: 'x' | 'y' | null = null;
  let by = 0;
  for (const axis of ['x', 'y'] as const) {
    if (Math.abs(direction[axis]) < 1e-9 || snapped[axis] === free[axis]) continue;
    const factor = (snapped[axis] - free[axis]) / direction[axis];
    if (used && Math.abs(factor) >= Math.abs(by)) continue;
    by = factor;
    used = axis;
  }
  const isUsed = ({ x1, y1, x2, y2 }: AlignmentGuides['lines'][number]) =>
    used === 'x' ? x1 === x2 : used === 'y' && y1 === y2;
  return {
    x: free.x + direction.x * by,
    y: free.y + direction.y * by,
    lines: lines.filter(isUsed),
    labels: [],
  };
}

/** Snaps the end of a dragged handle to the grid, and to nothing else. */
export function snapHandle(editor: Editor, { x, y }: Point): Point {
  return editor.viewOptions.snapToGrid ? snapPoint(editor, x, y, null) : { x, y };
}

/** Returns the position of the nearest guide on an axis, or null if none is within `tolerance`. */
function nearestGuide(
  guides: readonly Guide[],
  axis: 'x' | 'y',
  at: number,
  tolerance: number,
): number | null {
  let nearest: number | null = null;
  let least = tolerance;
  for (const guide of guides) {
    const distance = Math.abs(guide.pos - at);
    if (guide.axis !== axis || distance >= least) continue;
    nearest = guide.pos;
    least = distance;
  }
  return nearest;
}

/** Aligns a point with the nearest point or guide, separately on each axis. */
function alignPoint(
  result: PointSnap,
  index: SnapPointIndex | null,
  guides: Record<'x' | 'y', number | null>,
  tolerance: number,
): void {
  const { x, y } = result;
  // Search only points that are closer than the nearest guide.
  const reachTo = (guide: number | null, from: number) =>
    guide === null ? tolerance : Math.abs(guide - from);
  const above = index?.alignX(x, reachTo(guides.x, x));
  const beside = index?.alignY(y, reachTo(guides.y, y));
  result.x = above?.x ?? guides.x ?? x;
  result.y = beside?.y ?? guides.y ?? y;
  if (above)
    result.lines.push({ x1: above.x, y1: Math.min(above.y, y), x2: above.x, y2: Math.max(above.y, y) });
  if (beside)
    result.lines.push({ x1: Math.min(beside.x, x), y1: beside.y, x2: Math.max(beside.x, x), y2: beside.y });
  if (above && beside) result.labels.push({ x: result.x, y: result.y, text: 'intersect' });
  else if (beside?.label) result.labels.push({ x: result.x, y: result.y, text: beside.label });
  result.snapped = !!(above || beside) || guides.x !== null || guides.y !== null;
}

/**
 * Snaps the displacement of a box so that an edge or center line aligns with a point or guide. `box` is its
 * position before the drag.
 */
export function snapMove(
  editor: Editor,
  box: Rect,
  dx: number,
  dy: number,
  context: SnapContext | null,
): MoveSnap {
  const { snapToGrid, snapToPoint, snapToPixel, alignmentGuides } = editor.viewOptions;
  const result: MoveSnap = { dx, dy, lines: [], labels: [] };
  if (snapToGrid) {
    result.dx = roundToGrid(editor, 'x', box.x + dx) - box.x;
    result.dy = roundToGrid(editor, 'y', box.y + dy) - box.y;
    return result;
  }
  if (context && (alignmentGuides || snapToPoint)) {
    alignBox(result, box, context, toleranceOf(editor));
    if (!alignmentGuides) result.lines = result.labels = [];
  }
  if (snapToPixel) {
    result.dx = Math.round(box.x + result.dx) - box.x;
    result.dy = Math.round(box.y + result.dy) - box.y;
  }
  return result;
}

function alignBox(result: MoveSnap, box: Rect, { index, guides }: SnapContext, tolerance: number): void {
  const left = box.x + result.dx;
  const top = box.y + result.dy;
  const across = bestMatch(
    [left, left + box.w / 2, left + box.w],
    edge => index.alignX(edge, tolerance),
    guides,
    'x',
    tolerance,
  );
  const down = bestMatch(
    [top, top + box.h / 2, top + box.h],
    edge => index.alignY(edge, tolerance),
    guides,
    'y',
    tolerance,
  );
  result.dx += across?.offset ?? 0;
  result.dy += down?.offset ?? 0;
  const { x, y } = { x: box.x + result.dx, y: box.y + result.dy };
  if (across) {
    const { x: at = x, y: from = y } = across;
    result.lines.push({ x1: at, y1: Math.min(from, y), x2: at, y2: Math.max(from, y + box.h) });
  }
  if (down) {
    const { x: from = x, y: at = y } = down;
    result.lines.push({ x1: Math.min(from, x), y1: at, x2: Math.max(from, x + box.w), y2: at });
    if (down.label) result.labels.push({ x: from, y: at, text: down.label });
  }
}

/** The target that an edge aligns with, and its distance from the edge. */
interface Match extends Partial<SnapPoint> {
  offset: number;
}

/**
 * Returns the best match for the edges and center line of a box on one axis. Prefers points over equally near
 * guides.
 */
function bestMatch(
  edges: readonly number[],
  align: (edge: number) => SnapPoint | null,
  guides: readonly Guide[],
  axis: 'x' | 'y',
  tolerance: number,
): Match | null {
  let best: Match | null = null;
  const closer = (offset: number) => Math.abs(offset) < (best ? Math.abs(best.offset) : tolerance);
  for (const edge of edges) {
    const point = align(edge);
    if (point && closer(point[axis] - edge)) best = { ...point, offset: point[axis] - edge };
  }
  for (const guide of guides) {
    if (guide.axis !== axis) continue;
    for (const edge of edges)
      if (closer(guide.pos - edge)) best = { [axis]: guide.pos, offset: guide.pos - edge };
  }
  return best;
}

/**
 * Snaps the displacement of an object that a command places: to the grid or by whole points, according to the
 * view options.
 */
export function snapPlacing(editor: Editor, box: Rect, dx: number, dy: number): Point {
  const { snapToGrid, snapToPixel } = editor.viewOptions;
  if (snapToGrid)
    return {
      x: roundToGrid(editor, 'x', box.x + dx) - box.x,
      y: roundToGrid(editor, 'y', box.y + dy) - box.y,
    };
  return snapToPixel ? { x: Math.round(dx), y: Math.round(dy) } : { x: dx, y: dy };
}

/** Rounds to the nearest grid line, including subdivisions. */
function roundToGrid(editor: Editor, axis: 'x' | 'y', value: number): number {
  const { spacing = 72, subdivisions = 8 } = editor.doc.root.grid ?? {};
  const usable = spacing > 0 && subdivisions > 0 && Number.isFinite(spacing / subdivisions);
  const step = usable ? spacing / subdivisions : 9;
  const origin = rulerOrigin(editor)[axis];
  return origin + Math.round((value - origin) / step) * step;
}

/** Returns the snap distance in document points. */
function toleranceOf({ prefs, view }: Editor): number {
  return (prefs.get('snapTolerance') || 5) * view.unit;
}
