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

/** Pictures of a drag's moving artwork and of all that stays, kept while the view stands still. */
export interface PreviewCache {
  session: object;
  count: number;
  shown: ShownState;
  stretch: Stretch;
  /** What stays is drawn anew in each frame from here on; below, the picture shows it. */
  firstRedrawn: number;
  /** What stays above the moving artwork up to here blends with it. */
  lastBlending: number;
  pictures: SplitScene;
  /** Null for artwork that is quick to draw: it is drawn anew in each frame. */
  moving: MovingPicture | null;
}

/** The moving artwork as it was in sight when the drag had come to a matrix. */
interface MovingPicture {
  canvas: HTMLCanvasElement;
  matrix: Matrix;
  /** Whether none of it lay outside. */
  whole: boolean;
}

/**
 * Draws a drag of many objects without changing the document. Artwork that is `slow` to draw moves as a picture, which
 * is taken anew when the drag rests: more of it may be in sight by then. Answers what the next frame needs, or null
 * when nothing that moves is drawn.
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
  // What stays among the moving artwork is shown beneath it. It only changes where it blends with artboards that move.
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

/** The clip groups in which all that moves stands, while they stay. */
function clipsAround({ editor: { doc } }: Scene, { ids }: DragPreview): Node[] {
  for (const { id, parent } of ids.values())
    if (!ids.has(parent ?? '')) return doc.ancestors(id).filter(clippingPathId);
  return [];
}

/** Tells the leaves that move; members of a compound path stand for it. */
function movingLeaves({ editor }: Scene, { ids }: DragPreview): (id: string) => boolean {
  return id => ids.has(id) || ids.has(editor.doc.get(id)?.parent ?? '');
}

/** Draws the picture where the drag has come to since it was taken. */
function drawMoved(
  context: CanvasRenderingContext2D,
  { editor }: Scene,
  picture: MovingPicture,
  matrix: Matrix,
): void {
  const device = deviceMatrix(editor);
  const then = multiplyMatrix(device, picture.matrix);
  const [a, b, c, d, e, f] = multiplyMatrix(multiplyMatrix(device, matrix), invertMatrix(then));
  // By whole pixels a picture that is only moved stays sharp, and is copied many times as fast.
  const place = isIdentityTransform([a, b, c, d, 0, 0]) ? Math.round : (offset: number) => offset;
  context.save();
  context.setTransform(a, b, c, d, place(e), place(f));
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture.canvas, 0, 0);
  context.restore();
}

/** From the lowest to the highest of all that moves, or null without any. */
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
