import { isEqual } from '../../base/equal';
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

/** Opens the transaction of a gesture, or answers null where the document takes no change. */
export type OpenChange = (label: string) => Transaction | null;

/** A path in a drag as the drag found it, and the anchors of it that move. */
interface Target {
  path: PathNode;
  indexes: ReadonlySet<number>;
}

/**
 * Moves all selected anchors, and what is selected as a whole and has none. `reference` is the point that snaps: the anchor that was taken, or the press. `click`
 * runs when the pointer is released without having moved.
 */
export function moveAnchors(
  editor: Editor,
  press: ToolEvent,
  reference: Point,
  open: OpenChange,
  click?: () => void,
): Gesture {
  let targets: Target[] = [];
  /** Whole objects with all that is in them, as the drag found them. */
  let others: ReadonlyMap<string, Node> = new Map();
  let segments: Map<string, readonly number[]>;
  let snap: SnapContext | null = null;
  let tx: Transaction | null = null;
  let moved = false;
  let by: Point = { x: 0, y: 0 };
  /** What moves as a picture until the drag ends. */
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
      // The segments that were moved stay selected in their new records.
      for (const id of segments.keys()) keepSegments(editor, id);
    },
    cancel() {
      clearMovedPicture(editor, picture);
      tx?.cancel();
    },
  };
}

/** What is selected as a whole and has no anchors to be moved by: texts, pictures, symbols and live artwork. */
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
 * The moving objects, paths and compound paths when all of them move as they are, and are so many that a picture of them does;
 * else null. Paints at fixed places stay behind while anchors move.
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

/** Drags one handle; through a smooth anchor the other one turns with it, unless Alt is held. */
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

/** Bends a segment so that the point at `t`, where it was taken, follows the pointer. */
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

/** A gesture that gives one path new anchors with every move. */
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

/** Paths that are back where the drag found them stay the live shapes that they were, so that nothing has changed. */
function endDrag({ doc }: Editor, tx: Transaction, paths: readonly PathNode[]): void {
  for (const { id, anchors, shape } of paths) {
    const now = doc.get(id);
    if (shape && now?.type === 'path' && isEqual(now.anchors, anchors)) doc.update(id, { shape });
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

/** The segments that a marquee selected, by path. */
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
