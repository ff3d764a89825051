import { paintedBounds } from '../../bounds/node-bounds';
import { containsRect, transformRectBounds } from '../../bounds/rects';
import { clippingPathId } from '../../document/clipping-path';
import type { Document } from '../../document/document';
import { originOf } from '../../document/ids';
import type { Node } from '../../document/node';
import { changedFieldNames } from '../../document/record-fields';
import type { Editor } from '../../editor/editor';
import type { DragPreview } from '../../editor/editor-types';
import { isIdentityTransform } from '../../editor/measures';
import { invertMatrix, matrixScaleFactor, multiplyMatrix } from '../../geometry/matrix';
import type { Matrix } from '../../geometry/types';
import { artworkKindOf } from '../../live/live-kinds';
import { carries, isComposited, lastBlending } from '../blended-artwork';
import { dependentsOf } from '../child-table';
import { clipTo } from '../clip-group';
import type { PaintRange } from '../draw-options';
import type { ScratchBitmaps } from '../scratch-bitmaps';
import {
  deviceMatrix,
  dimsIsolation,
  drawIsolated,
  drawScene,
  drawVeil,
  firstClip,
  type LeafChoice,
  type Scene,
  type SceneParts,
} from './scene';

/** A drag or an open transaction that changes the same objects in each frame. */
export interface Interaction {
  /** The result of `interactionBasis`. */
  basis: readonly unknown[];
  /** Null if they don't help, absent if they have not been needed yet. */
  surroundings?: Surroundings | null;
}

/**
 * Pictures of what lies below and above everything that an interaction changes. Only what is between them is
 * drawn in each frame.
 */
export interface Surroundings {
  /** What is redrawn in each frame. */
  stretch: PaintRange;
  /** Paint order index of the highest object that changes. */
  top: number;
  below: HTMLCanvasElement;
  above: HTMLCanvasElement;
  /** The pictures don't include the artboards, since these change, too. */
  bare: boolean;
  /** The artwork of a drag preview, if it is slow to draw. */
  moving: MovingPicture | null;
}

/** The visible part of the dragged artwork, drawn at a matrix of the drag. */
interface MovingPicture {
  canvas: HTMLCanvasElement;
  matrix: Matrix;
  /** Whether all of it was visible. */
  whole: boolean;
}

/** Document settings that no artwork depends on. */
export const groundFields = new Set<string>(['artboards', 'guides']);

/** Returns what pictures of the surroundings depend on. */
export function interactionBasis({ view, doc, dragPreview, repaint, isolation }: Editor): unknown[] {
  const { tx } = doc;
  const change = [dragPreview?.session, tx, tx?.changed.size, repaint?.ids, changesOnlyGround(doc)];
  return [...change, doc.structureVersion(), isolation, view.width, view.height, view.dpr, ...view.matrix];
}

/**
 * Draws the pictures. Returns null if other artwork may change its look, too, or if more than a `share` of the
 * artwork would still have to be redrawn in each frame.
 */
export function takeSurroundings(scene: Scene, bitmaps: ScratchBitmaps, share: number): Surroundings | null {
  const { doc, dragPreview } = scene.editor;
  const changed = dragPreview ? { from: Infinity, to: lastPlace(doc, dragPreview) } : changedStretch(scene);
  if (!changed) return null;
  const order = doc.paintOrder();
  const bare = changesOnlyGround(doc);
  const blending = lastBlending(doc, order, -1);
  // Other artwork among the dragged objects is drawn below them. Artwork that blends also does so with the
  // artboards.
  const from = bare && blending >= 0 ? 0 : Math.min(changed.from, changed.to + 1);
  const stretch = { order, from, to: Math.max(changed.to, blending) };
  if (stretch.to - from > share * order.size) return null;
  return { stretch, top: changed.to, ...drawSurroundings(scene, bitmaps, stretch, bare), bare, moving: null };
}

/** Draws a frame from the pictures. Dragged artwork that is `slow` to draw moves as a picture, too. */
export function drawInteraction(
  context: CanvasRenderingContext2D,
  scene: Scene,
  bitmaps: ScratchBitmaps,
  surroundings: Surroundings,
  slow: boolean,
): void {
  const { stretch, top, below, above, bare } = surroundings;
  const { dragPreview } = scene.editor;
  if (bare) drawScene(context, scene, { background: true, withoutArtwork: true });
  context.resetTransform();
  context.drawImage(below, 0, 0);
  if (dragPreview) {
    drawStretch(context, scene, { ...stretch, to: top });
    if (slow && matrixScaleFactor(dragPreview.matrix) > 0)
      surroundings.moving ??= takeMoving(scene, bitmaps, dragPreview);
    drawDragPreview(context, scene, dragPreview, surroundings.moving);
    drawStretch(context, scene, { ...stretch, from: Math.max(stretch.from, top + 1) });
  } else drawStretch(context, scene, stretch);
  context.resetTransform();
  context.drawImage(above, 0, 0);
  if (bare) drawScene(context, scene, { keep: true, borders: true, withoutArtwork: true });
}

/** Whether the open transaction changes no document settings but artboards, guides and the like. */
function changesOnlyGround({ tx, root }: Document): boolean {
  const before = tx?.before.get('root');
  return !!before && before !== root && changedFieldNames(before, root).every(name => groundFields.has(name));
}

/**
 * Draws what is below and above a stretch. With isolation, the stretch is inside the isolated object, and
 * everything around it is already dimmed in the picture below.
 */
function drawSurroundings(
  scene: Scene,
  bitmaps: ScratchBitmaps,
  { order, from, to }: PaintRange,
  bare: boolean,
): Pick<Surroundings, 'below' | 'above'> {
  const isMoving = movingLeaves(scene);
  // New artwork is drawn with the stretch, as is what a layer paints of symbols. If the stretch is empty,
  // both go below.
  const elsewhere = Math.min(from, to);
  const leavesBelow: LeafChoice = {
    leafFilter: id => (placeOf(order, id) ?? elsewhere) < from && !isMoving(id),
    paintRange: { order, from: 0, to: from },
  };
  const leavesAbove: LeafChoice = {
    leafFilter: id => (placeOf(order, id) ?? to) > to && !isMoving(id),
    paintRange: { order, from: to, to: Number.POSITIVE_INFINITY },
  };
  const below = bitmaps.get('below');
  const above = bitmaps.get('above');
  if (dimsIsolation(scene.editor)) {
    drawScene(below, scene, {
      background: true,
      borders: true,
      leaves: { leafFilter: id => !isMoving(id) },
    });
    drawVeil(below);
    drawIsolated(below, scene, leavesBelow);
    above.reset();
    drawIsolated(above, scene, leavesAbove);
  } else {
    drawScene(below, scene, { background: !bare, leaves: leavesBelow });
    drawScene(above, scene, { borders: !bare, leaves: leavesAbove });
  }
  return { below: below.canvas, above: above.canvas };
}

/** Draws the leaves of the stretch, including new ones, above the current content of the context. */
function drawStretch(context: CanvasRenderingContext2D, scene: Scene, paintRange: PaintRange): void {
  const { order, from, to } = paintRange;
  if (from > to) return;
  const isMoving = movingLeaves(scene);
  const leaves: LeafChoice = {
    leafFilter: id => {
      const place = placeOf(order, id) ?? from;
      return place >= from && place <= to && !isMoving(id);
    },
    paintRange,
  };
  if (dimsIsolation(scene.editor)) drawIsolated(context, scene, leaves);
  else drawScene(context, scene, { keep: true, leaves });
}

/**
 * Returns the paint order index of a leaf. Copies created by a layer's appearance have that of their
 * original.
 */
function placeOf(order: ReadonlyMap<string, number>, id: string): number | undefined {
  return order.get(id) ?? order.get(originOf(id));
}

/**
 * Returns a function that tells whether a leaf moves with a drag preview. Members of a moving compound path
 * do, too.
 */
function movingLeaves({ editor: { doc, dragPreview } }: Scene): (id: string) => boolean {
  if (!dragPreview) return () => false;
  const { ids } = dragPreview;
  return id => ids.has(id) || ids.has(doc.get(id)?.parent ?? '');
}

/** Returns the paint order index of the highest dragged node. */
function lastPlace(doc: Document, { ids }: DragPreview): number {
  const order = doc.paintOrder();
  let last = 0;
  for (const id of ids.keys()) last = Math.max(last, order.get(id) ?? 0);
  return last;
}

function takeMoving(scene: Scene, bitmaps: ScratchBitmaps, preview: DragPreview): MovingPicture {
  const { doc, view } = scene.editor;
  const { ids, matrix } = preview;
  const context = bitmaps.get('moving');
  drawScene(context, scene, movingParts(scene, preview));
  const bounds = paintedBounds(doc, ids.keys());
  const whole = !bounds || containsRect(view.visibleRect(), transformRectBounds(bounds, matrix));
  return { canvas: context.canvas, matrix, whole };
}

function movingParts(scene: Scene, preview: DragPreview): SceneParts {
  return {
    moved: preview.matrix,
    unclipped: new Set(clipsAround(scene, preview).map(({ id }) => id)),
    leaves: { leafFilter: movingLeaves(scene) },
  };
}

/** Returns the clip groups that contain all dragged artwork but don't move themselves. */
function clipsAround({ editor: { doc } }: Scene, { ids }: DragPreview): Node[] {
  for (const { id, parent } of ids.values())
    if (!ids.has(parent ?? '')) return doc.ancestors(id).filter(clippingPathId);
  return [];
}

/** Draws the dragged artwork, or its picture, at the current position of the drag. */
function drawDragPreview(
  context: CanvasRenderingContext2D,
  scene: Scene,
  preview: DragPreview,
  picture: MovingPicture | null,
): void {
  const { editor } = scene;
  const device = deviceMatrix(editor);
  context.save();
  context.setTransform(...device);
  for (const group of clipsAround(scene, preview)) clipTo(context, editor.doc, group);
  if (picture) {
    const then = multiplyMatrix(device, picture.matrix);
    const [a, b, c, d, e, f] = multiplyMatrix(multiplyMatrix(device, preview.matrix), invertMatrix(then));
    // Moving by whole pixels keeps the picture sharp and is many times as fast.
    const place = isIdentityTransform([a, b, c, d, 0, 0]) ? Math.round : (offset: number) => offset;
    context.setTransform(a, b, c, d, place(e), place(f));
    context.imageSmoothingQuality = 'high';
    context.drawImage(picture.canvas, 0, 0);
  } else drawScene(context, scene, { keep: true, ...movingParts(scene, preview) });
  context.restore();
}

/**
 * Returns the range from the lowest to the highest leaf that the open transaction or a repaint changes.
 * Returns null if other artwork may look different, too, or if a leaf is outside the isolated object.
 */
function changedStretch({ editor }: Scene): Pick<PaintRange, 'from' | 'to'> | null {
  const { doc, repaint } = editor;
  const { changed, before } = doc.tx!;
  const isolated = dimsIsolation(editor) ? editor.isolation : null;
  const bare = changesOnlyGround(doc);
  // Artwork clipped to the artboards changes with them.
  if (bare && (isolated || firstClip(editor))) return null;
  const order = doc.paintOrder();
  const leaves = dependentsOf(doc, changed);
  for (const id of repaint?.ids ?? []) leaves.push(doc.get(id)!);
  for (const id of changed) {
    const node = doc.get(id);
    if (!node || (bare && id === 'root')) continue;
    if (node.type === 'root' || node.type === 'layer' || node.type === 'group') {
      if (looksDifferent(before.get(id), node)) return null;
      continue;
    }
    if (carries(node, 'threadNext') || carries(node, 'threadPrev')) return null;
    // Text below flows around the node.
    if ([node, before.get(id), ...doc.ancestors(id)].some(each => each && carries(each, 'textWrap')))
      return null;
    const parent = doc.parentOf(id);
    leaves.push(parent?.type === 'compound' ? parent : node);
  }
  let from = Number.POSITIVE_INFINITY;
  let to = -1;
  for (const leaf of leaves) {
    const place = order.get(leaf.id);
    if (place === undefined) return null;
    from = Math.min(from, place);
    to = Math.max(to, place);
    if (isolated && leaf.id !== isolated && !doc.ancestors(leaf.id).some(({ id }) => id === isolated))
      return null;
    let inner = leaf;
    for (let up = doc.parentOf(leaf.id); up && up.type !== 'root'; up = doc.parentOf(up.id)) {
      const isClipping = clippingPathId(up) === inner.id;
      // A live object is drawn as a whole at its own position. A clipping path affects everything that it
      // clips.
      if (artworkKindOf(up) || isClipping) from = Math.min(from, order.get(up.id) ?? from);
      else if (isComposited(up)) return null;
      inner = up;
    }
  }
  return to < 0 && !bare ? null : { from, to };
}

/**
 * Whether a change of a container affects all of its contents. Moving artwork only changes its children list
 * and frame.
 */
function looksDifferent(before: Node | undefined, now: Node): boolean {
  return (
    !!before &&
    changedFieldNames(before, now).some(name => !['children', 'frameAngle', 'parent'].includes(name))
  );
}
