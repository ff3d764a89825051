import type { DragPreview } from '../editor/editor-types';
import { invertMatrix, multiplyMatrix } from '../geometry/matrix';
import { deviceMatrix, drawScene, type Scene } from './scene';
import type { ScratchBitmaps } from './scratch-bitmaps';
import {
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
  pictures: SplitScene;
  moving: HTMLCanvasElement;
}

/**
 * Draws a drag of many objects by moving their picture. Answers what the next frame needs, or null when nothing that
 * moves is drawn.
 */
export function drawDragPreview(
  context: CanvasRenderingContext2D,
  scene: Scene,
  bitmaps: ScratchBitmaps,
  preview: DragPreview,
  known: PreviewCache | null,
): PreviewCache | null {
  const { editor } = scene;
  const { doc } = editor;
  const { ids, session } = preview;
  const shown = shownState(context, editor);
  const isMoving = (id: string) => ids.has(id) || ids.has(doc.get(id)?.parent ?? '');
  let cache = known;
  const stands = cache?.session === session && cache.count === ids.size && isSameState(cache.shown, shown);
  if (!stands) {
    const stretch = movingStretch(scene, preview);
    if (!stretch) return null;
    const pictures = splitScene(scene, bitmaps, 'pv-', stretch, isMoving);
    const moving = bitmaps.get('pv-moving');
    drawScene(moving, scene, { leaves: { leafFilter: isMoving, paintRange: stretch } });
    cache = {
      session,
      count: ids.size,
      shown,
      stretch,
      pictures,
      moving: moving.canvas,
    };
  }
  const { pictures, stretch, moving } = cache!;
  const device = deviceMatrix(editor);
  const shift = multiplyMatrix(multiplyMatrix(device, preview.matrix), invertMatrix(device));
  composeSplitScene(context, pictures, isolated => {
    if (stretch.to > stretch.from) drawStretchLeaves(context, scene, stretch, isolated, isMoving);
    context.save();
    context.setTransform(...shift);
    context.imageSmoothingQuality = 'high';
    context.drawImage(moving, 0, 0);
    context.restore();
  });
  return cache;
}

/** From the lowest to the highest moving leaf, or null without any. */
function movingStretch({ editor }: Scene, { ids }: DragPreview): Stretch | null {
  const order = editor.doc.paintOrder();
  let from = Number.POSITIVE_INFINITY;
  let to = -1;
  for (const { id, type } of ids.values()) {
    if (type !== 'path' && type !== 'compound' && type !== 'text' && type !== 'image') continue;
    const place = order.get(id) ?? 0;
    from = Math.min(from, place);
    to = Math.max(to, place);
  }
  return to < 0 ? null : { order, from, to };
}
