import { deepEqual } from '../../base/equal';
import { collectSubtree, transformSubtreePaints } from '../../core/bounds/transform-nodes';
import { childRecords } from '../../core/document/document-view';
import type { Transaction } from '../../core/document/history';
import type { CompoundNode, Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { constrainAngle, constrainTo45 } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { isSmoothAnchor, segmentAt } from '../../core/geometry/curves';
import { translateMatrix } from '../../core/geometry/matrix';
import type { Anchor, Point } from '../../core/geometry/types';
import { isPlainGroup } from '../../core/live/live-kinds';
import {
  type AnchorHit,
  alignOppositeHandle,
  type HandlePart,
  offsetAnchors,
} from '../../editing/gestures/anchor-handles';
import { alongDirections, type Gesture, isDragged, showDistance } from '../../editing/gestures/gesture';
import { clearMovedPicture, movesAsPicture, showMovedPicture } from '../../editing/gestures/moved-picture';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { segmentHits } from '../../editing/gestures/segment-selection';
import { snapAlong, snapHandle, snapPoint } from '../../editing/gestures/snap';
import { collectSnapPoints, type SnapContext } from '../../editing/gestures/snap-points';
import { movingOptions } from '../../editing/operations/move-selection';
import { hasGradientVector, isGradientPaint } from '../../engines/paint/gradient';
import { editablePath } from '../../engines/type/layout/editable-path';
import { selectedPaths } from './direct-candidates';

/** Opens the transaction of a gesture. Returns null if the document can't be changed. */
export type OpenChange = (label: string) => Transaction | null;

/** A dragged path with its original anchors, and the indexes of those that move. */
interface Target {
  path: PathNode;
  indexes: ReadonlySet<number>;
}

/**
 * Creates a gesture that moves all selected anchors, and wholly selected objects without anchors. `reference`
 * is the point that snaps: the pressed anchor, or the position of the press. `click` is called if the pointer
 * hasn't moved.
 */
export function moveAnchors(
  editor: Editor,
  press: ToolEvent,
  reference: Point,
  open: OpenChange,
  click?: () => void,
): Gesture {
  let targets: Target[] = [];
  /** Wholly moved objects and their descendants, as they were before the drag. */
  let others: ReadonlyMap<string, Node> = new Map();
  let segments: Map<string, readonly number[]>;
  let snap: SnapContext | null = null;
  let tx: Transaction | null = null;
  let moved = false;
  let by: Point = { x: 0, y: 0 };
  /**
   * The nodes that are shown as a moved picture until the drag ends. Null if the document is changed
   * directly.
   */
  let picture: ReadonlyMap<string, Node> | null = null;

  const displacement = ({ x, y, shift }: ToolEvent): Point => {
    const free = { x: x - press.x, y: y - press.y };
    const by = shift ? alongDirections(editor, free.x, free.y) : free;
    const to = { x: reference.x + by.x, y: reference.y + by.y };
    const snapped = snapPoint(editor, to.x, to.y, snap);
    const { lines, labels, ...at } = shift ? snapAlong(to, by, snapped) : snapped;
    editor.alignmentGuides = { lines, labels };
    return { x: at.x - reference.x, y: at.y - reference.y };
  };

  const reshape = () => {
    for (const { path, indexes } of targets)
      reshapePath(editor.doc, path, offsetAnchors(path.anchors, indexes, by.x, by.y));
    transformSubtreePaints(editor.doc, others, translateMatrix(by.x, by.y), movingOptions(editor));
  };

  return {
    move(event) {
      if (!moved) {
        if (!isDragged(editor, press, event)) return;
        moved = true;
        segments = selectedSegments(editor);
        others = collectSubtree(editor.doc, objectsWithoutAnchors(editor));
        targets = movingAnchors(editor, segments).filter(({ path }) => !others.has(path.id));
        tx = open('Move');
        picture = wholeObjects(editor, targets, others);
        snap = collectSnapPoints(editor, new Set([...targets.map(({ path }) => path.id), ...others.keys()]));
      }
      if (!tx) return;
      const next = displacement(event);
      if (!Number.isFinite(next.x + next.y)) return;
      by = next;
      if (picture) showMovedPicture(editor, picture, translateMatrix(by.x, by.y));
      else reshape();
      showDistance(editor, event, by.x, by.y);
    },
    end() {
      if (!moved) click?.();
      if (!tx) return;
      clearMovedPicture(editor, picture);
      if (picture) reshape();
      endDrag(
        editor,
        tx,
        targets.map(({ path }) => path),
      );
      // Update the remembered segments to the new paths, so that they stay selected.
      for (const id of segments.keys()) keepSegments(editor, id);
    },
    cancel() {
      clearMovedPicture(editor, picture);
      tx?.cancel();
    },
  };
}

/** Returns the ids of wholly selected objects without anchors: texts, images, symbols and live artwork. */
function objectsWithoutAnchors({ doc, selection, anchors }: Editor): string[] {
  const found: string[] = [];
  const collect = (node: Node): void => {
    if (editablePath(node) || node.type === 'compound' || node.hidden || doc.isLocked(node.id)) return;
    if (isPlainGroup(node)) for (const child of childRecords(doc, node)) collect(child);
    else if (node.type !== 'layer') found.push(node.id);
  };
  for (const id of selection) {
    const node = anchors.has(id) ? undefined : doc.get(id);
    if (node) collect(node);
  }
  return found;
}

/**
 * Returns all moving nodes if a moved picture can show them, or null. This requires that there are many and
 * that all of them move as a whole. Patterns and gradients with a fixed position don't move with anchors, so
 * they rule it out.
 */
function wholeObjects(
  editor: Editor,
  targets: readonly Target[],
  others: ReadonlyMap<string, Node>,
): ReadonlyMap<string, Node> | null {
  const { doc } = editor;
  const moving = new Map(others);
  const compounds = new Set<CompoundNode>();
  for (const { path, indexes } of targets) {
    const isOwnNode = doc.get(path.id) === path;
    if (!isOwnNode || indexes.size < path.anchors.length || hasFixedPaint(path)) return null;
    moving.set(path.id, path);
    const parent = doc.get(path.parent ?? '');
    if (parent?.type === 'compound') compounds.add(parent);
  }
  for (const compound of compounds) {
    if (hasFixedPaint(compound) || !compound.children.every(id => moving.has(id))) return null;
    moving.set(compound.id, compound);
  }
  const outermost = [...moving.values()].filter(({ parent }) => !moving.has(parent ?? ''));
  return movesAsPicture(editor, outermost, moving) ? moving : null;
}

function hasFixedPaint({ fill, stroke }: Node): boolean {
  return [fill, stroke].some(
    paint => paint?.type === 'pattern' || (isGradientPaint(paint) && hasGradientVector(paint)),
  );
}

/**
 * Creates a gesture that drags a handle. At a smooth anchor, the opposite handle turns with it, unless Alt is
 * held.
 */
export function moveHandle(editor: Editor, { path, index, part }: AnchorHit, open: OpenChange): Gesture {
  const before = path.anchors[index];
  const smooth = isSmoothAnchor(before);
  const side = part === 'in' ? 'in' : 'out';
  return reshaping(editor, path, 'Move Handle', open, event => {
    const { x, y } = event.shift
      ? constrainTo45(before.x, before.y, event.x, event.y, constrainAngle(editor))
      : snapHandle(editor, event);
    const dragged = withHandle(before, side, x, y);
    return replaced(path, [[index, smooth && !event.alt ? alignOppositeHandle(dragged, side) : dragged]]);
  });
}

/** Creates a gesture that bends a segment so that its point at `t` follows the pointer. */
export function bendSegment(
  editor: Editor,
  press: ToolEvent,
  path: PathNode,
  index: number,
  t: number,
  open: OpenChange,
): Gesture {
  const next = (index + 1) % path.anchors.length;
  const [, , c1x, c1y, c2x, c2y] = segmentAt(path.anchors, index);
  const [first, second] = [3 * (1 - t) ** 2 * t, 3 * (1 - t) * t ** 2];
  const sum = first ** 2 + second ** 2 || 1;
  const bent = (anchor: Anchor, part: HandlePart, x: number, y: number) => {
    const moved = withHandle(anchor, part, x, y);
    return isSmoothAnchor(anchor) ? alignOppositeHandle(moved, part) : moved;
  };
  return reshaping(editor, path, 'Reshape', open, event => {
    const [dx, dy] = [(event.x - press.x) / sum, (event.y - press.y) / sum];
    const start = bent(path.anchors[index], 'out', c1x + dx * first, c1y + dy * first);
    const end = bent(path.anchors[next], 'in', c2x + dx * second, c2y + dy * second);
    return replaced(path, [
      [index, start],
      [next, end],
    ]);
  });
}

/** Creates a gesture that replaces the anchors of a path at every move. */
function reshaping(
  editor: Editor,
  path: PathNode,
  label: string,
  open: OpenChange,
  anchorsAt: (event: ToolEvent) => Anchor[],
): Gesture {
  let tx: Transaction | null | undefined;
  return {
    move(event) {
      tx ??= tx === undefined ? open(label) : null;
      if (tx && Number.isFinite(event.x + event.y)) reshapePath(editor.doc, path, anchorsAt(event));
    },
    end: () => tx && endDrag(editor, tx, [path]),
    cancel: () => tx?.cancel(),
  };
}

/**
 * Ends a drag. Paths that are back at their original position become live shapes again, so that no undo step
 * remains.
 */
function endDrag({ doc }: Editor, tx: Transaction, paths: readonly PathNode[]): void {
  for (const { id, anchors, shape } of paths) {
    const now = doc.get(id);
    if (shape && now?.type === 'path' && deepEqual(now.anchors, anchors)) doc.update(id, { shape });
  }
  tx.commit();
}

function replaced({ anchors }: PathNode, changes: readonly [number, Anchor][]): Anchor[] {
  const result = [...anchors];
  for (const [index, anchor] of changes) result[index] = anchor;
  return result;
}

function withHandle(anchor: Anchor, part: HandlePart, x: number, y: number): Anchor {
  return part === 'in' ? { ...anchor, ix: x, iy: y } : { ...anchor, ox: x, oy: y };
}

/** Returns the segments selected by a marquee, by path id. */
function selectedSegments(editor: Editor): Map<string, readonly number[]> {
  const selected = new Map<string, readonly number[]>();
  for (const id of editor.segmentHits?.keys() ?? []) {
    const indices = segmentHits(editor, id);
    if (indices.length) selected.set(id, indices);
  }
  return selected;
}

function movingAnchors(editor: Editor, segments: ReadonlyMap<string, readonly number[]>): Target[] {
  return selectedPaths(editor).flatMap(path => {
    const indexes = new Set(editor.selectedAnchors(path.id));
    for (const index of segments.get(path.id) ?? [])
      indexes.add(index).add((index + 1) % path.anchors.length);
    return indexes.size ? { path, indexes } : [];
  });
}

function keepSegments({ doc, segmentHits }: Editor, id: string): void {
  const hits = segmentHits?.get(id);
  const node = doc.get(id);
  if (hits && node) segmentHits?.set(id, { ...hits, node });
}
