import { countWhile } from '../../base/count-while';
import { boundsVersion, sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import { leftOut } from '../../core/document/edited-in-place';
import type { Guide, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point, Rect } from '../../core/geometry/types';
import { showsChildrenInPlace } from '../../core/live/live-kinds';

/** A place that attracts what is dragged; the label is shown when it does. */
export interface SnapPoint extends Point {
  kind: string;
  label?: string;
}

/** What attracts during one drag, gathered when it starts. */
export interface SnapContext {
  index: SnapPointIndex;
  /** The ruler guides in force. */
  guides: readonly Guide[];
}

/** Adds snap points of a feature's own; objects whose ids are in `exclude` are being dragged. */
export type SnapPointProvider = (
  editor: Editor,
  points: SnapPoint[],
  scope: { exclude: ReadonlySet<string>; visible: Rect },
) => void;

export const snapPointProviders = new Set<SnapPointProvider>();

/** Gathering ends once there are more. */
export const MAX_SNAP_POINTS = 20_000;

const NOTHING: ReadonlySet<string> = new Set();

/** What was gathered last for an editor, at which version of its nodes, and what else it depended on. */
interface Gathered {
  context: SnapContext;
  version: number;
  scope: readonly unknown[];
}

const gathered = new WeakMap<Editor, Gathered>();

/**
 * What attracts around the visible part of the document: all but the excluded subtrees. Nothing is gathered again as
 * long as only those have changed, so that a path can grow point by point in a large drawing.
 */
export function collectSnapPoints(editor: Editor, exclude: ReadonlySet<string> = NOTHING): SnapContext {
  const { doc, view, viewOptions } = editor;
  const visible = view.visibleRect(view.width / 2);
  const { x, y, w, h } = visible;
  const scope = [viewOptions, boundsVersion(), snapPointProviders.size, x, y, w, h, ...exclude];
  const { version } = doc.nodes;
  const known = gathered.get(editor);
  const same = known?.scope.length === scope.length && scope.every((value, i) => value === known.scope[i]);
  const context =
    same && changedOnly(doc, exclude, known.version) ? known.context : gather(editor, exclude, visible);
  gathered.set(editor, { context, version, scope });
  return context;
}

/** Whether all nodes that have changed since a version stand in the given subtrees. */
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
  for (const artboard of doc.artboards) addBoxPoints(points, artboard, 'artboard');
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
    // A compound path of which a member is dragged changes its box with it.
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

/** As large as the points of a survey are drawn, in points, and as small as nobody can aim at a part of, in pixels. */
const DOT = { size: 1.5, onScreen: 10 };

/** A round dot marks a place: its middle. Whoever measures from its edge by mistake is centimeters off in a site plan. */
export function isDot(node: Node, { w, h }: Rect, { view }: Editor): boolean {
  if (node.type !== 'path' || !node.closed) return false;
  const isSmall = Math.max(w, h) < Math.min(DOT.size, DOT.onScreen / view.zoom);
  return isSmall && node.anchors.every(({ x, y, ox, oy }) => x !== ox || y !== oy);
}

/** The corners, the middles of the edges and the centre of a rectangle. */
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

/** Snap points sorted along both axes, so that a query looks only at those within its tolerance. */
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

  /** The point next to (x, y), at most `tolerance` away. */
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

  /** The point whose `x` is closest, less than `tolerance` away. */
  alignX(x: number, tolerance: number): SnapPoint | null {
    return closest(this.xs, this.byX, x, tolerance);
  }

  /** The point whose `y` is closest, less than `tolerance` away. */
  alignY(y: number, tolerance: number): SnapPoint | null {
    return closest(this.ys, this.byY, y, tolerance);
  }
}

/** A plain loop, since `Float64Array.from` takes longer than the sorting. */
function coordinates(points: readonly SnapPoint[], axis: 'x' | 'y'): Float64Array {
  const values = new Float64Array(points.length);
  for (let i = 0; i < values.length; i++) values[i] = points[i][axis];
  return values;
}

/** The first index whose value is not below the target. */
const lowerBound = (sorted: ArrayLike<number>, target: number): number =>
  countWhile(sorted, value => value < target);

/** Sorted values have the closest one next to the target; of equal ones the first is taken. */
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
