import { paintedBounds } from '../../bounds/node-bounds';
import { containsRect, transformRectBounds } from '../../bounds/rects';
import { clippingPathId } from '../../document/clipping-path';
import type { Node } from '../../document/node';
import type { DragPreview } from '../../editor/editor-types';
import { isIdentityTransform } from '../../editor/measures';
import { invertMatrix, matrixScaleFactor, multiplyMatrix } from '../../geometry/matrix';
import type { Matrix } from '../../geometry/types';
import { lastBlending } from '../blended-artwork';
import { clipTo } from '../clip-group';
import type { ScratchBitmaps } from '../scratch-bitmaps';
import { deviceMatrix, drawScene, type Scene, type SceneParts } from './scene';
import {
  changesOnlyGround,
  composeSplitScene,
  drawStretchLeaves,
  isSameState,
  type ShownState,
  type SplitScene,
  type Stretch,
  shownState,
  splitScene,
} from './split-scene';

/** Pictures of the dragged artwork and of everything else, valid while the view doesn't change. */
export interface PreviewCache {
  session: object;
  count: number;
  shown: ShownState;
  stretch: Stretch;
  /**
   * Paint order index from which the other artwork is redrawn in each frame. Below it, the picture is used.
   */
  firstRedrawn: number;
  /** Paint order index up to which other artwork above the dragged one blends with it. */
  lastBlending: number;
  pictures: SplitScene;
  /** Null if the dragged artwork is fast to draw. It is then redrawn in each frame. */
  moving: MovingPicture | null;
}

/** The visible part of the dragged artwork, drawn at a matrix of the drag. */
interface MovingPicture {
  canvas: HTMLCanvasElement;
  matrix: Matrix;
  /** Whether all of it was visible. */
  whole: boolean;
}

/**
 * Draws a drag of many objects without changing the document. Artwork that is `slow` to draw moves as a
 * picture. The picture is updated when the drag rests, since more of the artwork may be visible by then.
 * Returns the state for the next frame, or null if nothing that moves is drawn.
 */
export function drawDragPreview(
  context: CanvasRenderingContext2D,
  scene: Scene,
  bitmaps: ScratchBitmaps,
  preview: DragPreview,
  known: PreviewCache | null,
  { slow, resting }: { slow: boolean; resting: boolean },
): PreviewCache | null {
  const shown = shownState(context, scene.editor);
  const isMoving = movingLeaves(scene, preview);
  const bare = changesOnlyGround(scene.editor.doc);
  const isSame =
    known?.session === preview.session &&
    known.pictures.bare === bare &&
    known.count === preview.ids.size &&
    isSameState(known.shown, shown);
  const cache = isSame ? known : takePictures(scene, bitmaps, preview, shown, slow);
  if (!cache) return null;
  const { pictures, stretch } = cache;
  if (resting && cache.moving && matrixScaleFactor(preview.matrix) > 0)
    cache.moving = takeMoving(scene, bitmaps, preview, stretch);
  const { moving } = cache;
  const staying = (from: number, to: number) => {
    if (to > from) drawStretchLeaves(context, scene, { ...stretch, from, to }, isMoving);
  };
  composeSplitScene(context, scene, pictures, () => {
    staying(cache.firstRedrawn, stretch.to);
    context.save();
    context.setTransform(...deviceMatrix(scene.editor));
    for (const group of clipsAround(scene, preview)) clipTo(context, scene.editor.doc, group);
    if (moving) drawMoved(context, scene, moving, preview.matrix);
    else drawScene(context, scene, { keep: true, ...movingParts(scene, preview, stretch) });
    context.restore();
    staying(stretch.to, cache.lastBlending);
  });
  return cache;
}

function takePictures(
  scene: Scene,
  bitmaps: ScratchBitmaps,
  preview: DragPreview,
  shown: ShownState,
  slow: boolean,
): PreviewCache | null {
  const { doc } = scene.editor;
  const stretch = movingStretch(scene, preview);
  if (!stretch) return null;
  const { order, to } = stretch;
  const bare = changesOnlyGround(doc);
  const moving = movingLeaves(scene, preview);
  const blending = lastBlending(doc, order, to);
  // Other artwork between the dragged objects is drawn below them. It only changes if it blends with
  // artboards that move.
  const firstRedrawn = bare && lastBlending(doc, order, -1) >= 0 ? 0 : to + 1;
  const redrawn = { order, from: firstRedrawn, to: blending };
  const pictures = splitScene(scene, bitmaps, 'pv-', redrawn, { moving, bare });
  return {
    session: preview.session,
    count: preview.ids.size,
    shown,
    stretch,
    firstRedrawn,
    lastBlending: blending,
    pictures,
    moving: slow ? takeMoving(scene, bitmaps, preview, stretch) : null,
  };
}

function takeMoving(
  scene: Scene,
  bitmaps: ScratchBitmaps,
  preview: DragPreview,
  stretch: Stretch,
): MovingPicture {
  const { doc, view } = scene.editor;
  const { ids, matrix } = preview;
  const context = bitmaps.get('pv-moving');
  drawScene(context, scene, movingParts(scene, preview, stretch));
  const bounds = paintedBounds(doc, ids.keys());
  const whole = !bounds || containsRect(view.visibleRect(), transformRectBounds(bounds, matrix));
  return { canvas: context.canvas, matrix, whole };
}

function movingParts(scene: Scene, preview: DragPreview, stretch: Stretch): SceneParts {
  return {
    moved: preview.matrix,
    unclipped: new Set(clipsAround(scene, preview).map(({ id }) => id)),
    leaves: { leafFilter: movingLeaves(scene, preview), paintRange: stretch },
  };
}

/** Returns the clip groups that contain all dragged artwork but don't move themselves. */
function clipsAround({ editor: { doc } }: Scene, { ids }: DragPreview): Node[] {
  for (const { id, parent } of ids.values())
    if (!ids.has(parent ?? '')) return doc.ancestors(id).filter(clippingPathId);
  return [];
}

/** Returns a function that tells whether a leaf moves. Members of a moving compound path do, too. */
function movingLeaves({ editor }: Scene, { ids }: DragPreview): (id: string) => boolean {
  return id => ids.has(id) || ids.has(editor.doc.get(id)?.parent ?? '');
}

/** Draws the picture at the current position of the drag. */
function drawMoved(
  context: CanvasRenderingContext2D,
  { editor }: Scene,
  picture: MovingPicture,
  matrix: Matrix,
): void {
  const device = deviceMatrix(editor);
  const then = multiplyMatrix(device, picture.matrix);
  const [a, b, c, d, e, f] = multiplyMatrix(multiplyMatrix(device, matrix), invertMatrix(then));
  // Moving by whole pixels keeps the picture sharp and is many times as fast.
  const place = isIdentityTransform([a, b, c, d, 0, 0]) ? Math.round : (offset: number) => offset;
  context.save();
  context.setTransform(a, b, c, d, place(e), place(f));
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture.canvas, 0, 0);
  context.restore();
}

/** Returns the paint order range from the lowest to the highest moving node, or null if there is none. */
function movingStretch({ editor }: Scene, { ids }: DragPreview): Stretch | null {
  const order = editor.doc.paintOrder();
  let from = Number.POSITIVE_INFINITY;
  let to = -1;
  for (const id of ids.keys()) {
    const place = order.get(id) ?? 0;
    from = Math.min(from, place);
    to = Math.max(to, place);
  }
  return to < 0 ? null : { order, from, to };
}
