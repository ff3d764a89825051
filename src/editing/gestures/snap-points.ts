import { countWhile } from '../../base/count-while';
import { sameItems } from '../../base/equal';
import { withBleed } from '../../core/bounds/bleed';
import { boundsVersion, sharedBounds } from '../../core/bounds/node-bounds';
import { rectCorners, rectsIntersect } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import { leftOut } from '../../core/document/edited-in-place';
import type { Guide, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point, Rect } from '../../core/geometry/types';
import { showsChildrenInPlace } from '../../core/live/live-kinds';

/** A point that dragged objects snap to. `label` is shown when they do. */
export interface SnapPoint extends Point {
  kind: string;
  label?: string;
}

/** All snap targets of one drag, collected when it starts. */
export interface SnapContext {
  index: SnapPointIndex;
  /** The active ruler guides. */
  guides: readonly Guide[];
}

/** Adds a feature's own snap points. `exclude` holds the ids of the dragged objects. */
export type SnapPointProvider = (
  editor: Editor,
  points: SnapPoint[],
  scope: { exclude: ReadonlySet<string>; visible: Rect },
) => void;

export const snapPointProviders = new Set<SnapPointProvider>();

/** No more points are collected beyond this number. */
export const MAX_SNAP_POINTS = 20_000;

const NOTHING: ReadonlySet<string> = new Set();

/** The last result for an editor, with the node version and other inputs it was computed from. */
interface Gathered {
  context: SnapContext;
  version: number;
  scope: readonly unknown[];
}

const gathered = new WeakMap<Editor, Gathered>();

/**
 * Collects the snap points around the visible area, without the excluded subtrees. Reuses the last result if
 * only these have changed, which keeps drawing a path fast in large documents.
 */
export function collectSnapPoints(editor: Editor, exclude: ReadonlySet<string> = NOTHING): SnapContext {
  const { doc, view, viewOptions } = editor;
  const visible = view.visibleRect(view.width / 2);
  const { x, y, w, h } = visible;
  const scope = [viewOptions, boundsVersion(), snapPointProviders.size, x, y, w, h, ...exclude];
  const { version } = doc.nodes;
  const known = gathered.get(editor);
  const isCurrent = known && sameItems(scope, known.scope) && changedOnly(doc, exclude, known.version);
  const context = isCurrent ? known.context : gather(editor, exclude, visible);
  gathered.set(editor, { context, version, scope });
  return context;
}

/** Returns true if every node changed since `version` lies in one of the subtrees. */
function changedOnly(doc: Document, subtrees: ReadonlySet<string>, version: number): boolean {
  const isInside = (id: string): boolean => {
    for (let up: string | null | undefined = id; up; up = doc.get(up)?.parent)
      if (subtrees.has(up)) return true;
    return false;
  };
  return !!doc.nodes.changesSince(version)?.every(isInside);
}

function gather(editor: Editor, exclude: ReadonlySet<string>, visible: Rect): SnapContext {
  const { doc, viewOptions } = editor;
  const points: SnapPoint[] = [];
  const absent = leftOut(doc);
  for (const artboard of doc.artboards) {
    addBoxPoints(points, artboard, 'artboard');
    const bleed = withBleed(doc.root, artboard);
    if (bleed) for (const corner of rectCorners(bleed)) points.push({ ...corner, kind: 'artboard' });
  }
  const collect = (id: string): void => {
    const node = doc.get(id);
    if (points.length > MAX_SNAP_POINTS || !node || node.hidden || absent.has(id) || exclude.has(id)) return;
    if (node.type === 'layer' || (node.type === 'group' && showsChildrenInPlace(node))) {
      for (const child of node.children) collect(child);
      return;
    }
    const bounds = sharedBounds(doc, node, 'geometric');
    if (!bounds || !rectsIntersect(bounds, visible)) return;
    if (isDot(node, bounds, editor)) {
      points.push({ x: bounds.x + bounds.w / 2, y: bounds.y + bounds.h / 2, kind: 'center' });
      return;
    }
    const members = node.type === 'compound' ? node.children : [];
    const staying = members.filter(member => !exclude.has(member));
    // The bounding box of a compound path changes while one of its members is dragged.
    if (staying.length === members.length) addBoxPoints(points, bounds, 'bounds');
    addAnchors(points, node);
    for (const member of staying) addAnchors(points, doc.get(member));
  };
  for (const layer of doc.root.children) collect(layer);
  for (const provide of snapPointProviders) {
    if (points.length > MAX_SNAP_POINTS) break;
    provide(editor, points, { exclude, visible });
  }
  return { index: new SnapPointIndex(points), guides: viewOptions.guides ? doc.root.guides : [] };
}

/**
 * Maximum diameter of a dot: `size` in points, `onScreen` in screen pixels. Nobody can aim at a part of a
 * smaller one.
 */
const DOT = { size: 1.5, onScreen: 10 };

/**
 * Returns true for small round dots, such as survey points. They mark a position, so only their center is a
 * snap point.
 */
export function isDot(node: Node, { w, h }: Rect, { view }: Editor): boolean {
  if (node.type !== 'path' || !node.closed) return false;
  const isSmall = Math.max(w, h) < Math.min(DOT.size, DOT.onScreen / view.zoom);
  return isSmall && node.anchors.every(({ x, y, ox, oy }) => x !== ox || y !== oy);
}

/** Adds the corners, edge midpoints and center of a rectangle. */
export function addBoxPoints(points: SnapPoint[], { x, y, w, h }: Rect, kind: string): void {
  const [middle, right] = [x + w / 2, x + w];
  const [center, bottom] = [y + h / 2, y + h];
  points.push(
    { x, y, kind },
    { x: middle, y, kind },
    { x: right, y, kind },
    { x: right, y: center, kind },
    { x: right, y: bottom, kind },
    { x: middle, y: bottom, kind },
    { x, y: bottom, kind },
    { x, y: center, kind },
    { x: middle, y: center, kind: 'center' },
  );
}

export function addAnchors(points: SnapPoint[], node: Node | undefined): void {
  if (node?.type === 'path') for (const { x, y } of node.anchors) points.push({ x, y, kind: 'anchor' });
}

/** Snap points sorted by each axis, for fast range queries. */
export class SnapPointIndex {
  readonly byX: readonly SnapPoint[];
  readonly byY: readonly SnapPoint[];
  private readonly xs: Float64Array;
  private readonly ys: Float64Array;

  constructor(points: readonly SnapPoint[]) {
    this.byX = points.toSorted((a, b) => a.x - b.x);
    this.byY = points.toSorted((a, b) => a.y - b.y);
    this.xs = coordinates(this.byX, 'x');
    this.ys = coordinates(this.byY, 'y');
  }

  /** Returns the nearest point within `tolerance`. */
  nearest(x: number, y: number, tolerance: number): SnapPoint | null {
    let found: SnapPoint | null = null;
    let least = tolerance;
    for (let i = lowerBound(this.xs, x - tolerance); i < this.xs.length && this.xs[i] <= x + tolerance; i++) {
      const distance = Math.hypot(this.xs[i] - x, this.byX[i].y - y);
      if (distance > least) continue;
      least = distance;
      found = this.byX[i];
    }
    return found;
  }

  /** Returns the point with the nearest `x`, if closer than `tolerance`. */
  alignX(x: number, tolerance: number): SnapPoint | null {
    return closest(this.xs, this.byX, x, tolerance);
  }

  /** Returns the point with the nearest `y`, if closer than `tolerance`. */
  alignY(y: number, tolerance: number): SnapPoint | null {
    return closest(this.ys, this.byY, y, tolerance);
  }
}

/** A plain loop is used because `Float64Array.from` is slower than the sorting. */
function coordinates(points: readonly SnapPoint[], axis: 'x' | 'y'): Float64Array {
  const values = new Float64Array(points.length);
  for (let i = 0; i < values.length; i++) values[i] = points[i][axis];
  return values;
}

/** Returns the first index whose value is at least `target`. */
const lowerBound = (sorted: ArrayLike<number>, target: number): number =>
  countWhile(sorted, value => value < target);

/** Returns the point with the value nearest to `target`, and the first of equal ones. */
function closest(
  sorted: Float64Array,
  points: readonly SnapPoint[],
  target: number,
  tolerance: number,
): SnapPoint | null {
  const above = lowerBound(sorted, target);
  const over = above < sorted.length ? sorted[above] - target : Number.POSITIVE_INFINITY;
  const under = above > 0 ? target - sorted[above - 1] : Number.POSITIVE_INFINITY;
  if (Math.min(over, under) >= tolerance) return null;
  return under <= over ? points[lowerBound(sorted, sorted[above - 1])] : points[above];
}
