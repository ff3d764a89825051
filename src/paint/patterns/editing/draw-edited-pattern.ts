/*
 * Paints the artwork of the edited pattern together with its repeated copies.
 * `withoutEditedPattern` adds the edit layer to the ids that normal drawing skips, and
 * `drawPatternCopies` then draws that layer's children itself, once per tiling offset. Copies come
 * from a single offscreen image if it is small enough; otherwise the artwork is drawn again for
 * each one.
 */
import { clamp } from '../../../base/numbers';
import { paintedBounds } from '../../../core/bounds/node-bounds';
import { transformRectBounds } from '../../../core/bounds/rects';
import { childRecords } from '../../../core/document/document-view';
import type { Editor } from '../../../core/editor/editor';
import { applyLinear, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { contextMatrix } from '../../../core/render/device-rect';
import { drawNode } from '../../../core/render/draw-node';
import type { DrawOptions } from '../../../core/render/draw-options';
import { offscreenLayerPool } from '../../../core/render/offscreen-layers';
import { tilePreviewOffsets } from '../../../engines/paint/tiling';
import { patternEditLayer } from './edit-layer';
import { editStateWithTileSize } from './edited-tile';

/** The maximum size of the cached image, as a multiple of the canvas area. */
const LARGEST_PICTURE = 2;

/** Draws the edited pattern's artwork and its copies in their stacking order. */
export function drawPatternCopies(
  context: CanvasRenderingContext2D,
  { doc }: Editor,
  options: DrawOptions,
): void {
  const layer = patternEditLayer(doc);
  if (!layer || layer.hidden) return;
  const { copies, dimCopies, dim } = layer.pattern;
  const nodes = childRecords(doc, layer);
  const area = paintedBounds(doc, layer.children);
  if (!area) return;
  const { skip, leafFilter: _, layerFilter: __, ...look } = options;
  // The layer's id has to leave `skip`, since `withoutEditedPattern` may have put it there for the
  // normal pass.
  const own = { ...look, skip: withoutId(skip, layer.id) };
  const drawArt = (target: CanvasRenderingContext2D, viewRect: Rect | undefined) => {
    for (const node of nodes) drawNode(target, doc, node, { ...own, viewRect });
  };
  // A `dim` of 70 gives 0.7. The lower limit of 0.05 keeps the copies faintly visible even at 0.
  const alpha = dimCopies ? clamp(dim / 100, 0.05, 1) : 1;
  const offsets = tilePreviewOffsets(editStateWithTileSize(doc, layer), copies);
  // With a single offset there is nothing to reuse, so no image is made.
  const stamp = offsets.length > 1 ? stampOf(context, area, drawArt) : null;
  for (const { dx, dy, center } of offsets) {
    context.save();
    if (center) drawArt(context, options.viewRect);
    else if (stamp) stamp.draw(dx, dy, alpha);
    else {
      context.globalAlpha = alpha;
      context.transform(...translateMatrix(dx, dy));
      const { viewRect } = options;
      // The visible area moves against the copy: with `dx` 100 and a view starting at 20, this
      // copy shows the artwork from -80 on.
      drawArt(context, viewRect && { ...viewRect, x: viewRect.x - dx, y: viewRect.y - dy });
    }
    context.restore();
  }
  // The image goes back to the pool only after the loop, because each `stamp.draw` still reads
  // from it.
  stamp?.release();
}

/** Excludes the edited artwork from normal drawing, because `drawPatternCopies` draws it. */
export function withoutEditedPattern({ doc }: Editor, options: DrawOptions): DrawOptions | null {
  const layer = patternEditLayer(doc);
  return layer && { ...options, skip: new Set([...(options.skip ?? []), layer.id]) };
}

/**
 * Renders the artwork once to an image that is reused for all copies, each of which fades as a whole. Returns
 * null if the image would be too large.
 */
function stampOf(
  context: CanvasRenderingContext2D,
  area: Rect,
  drawArt: (target: CanvasRenderingContext2D, viewRect?: Rect) => void,
) {
  const matrix = contextMatrix(context);
  const { canvas } = context;
  // From here on, sizes are in device pixels. The margin covers fractions and soft edges: artwork
  // from 10.4 to 30.6 gets an image from 9 to 33.
  const around = transformRectBounds(area, matrix);
  const [x, y] = [Math.floor(around.x) - 1, Math.floor(around.y) - 1];
  const [w, h] = [Math.ceil(around.w) + 3, Math.ceil(around.h) + 3];
  if (w * h > LARGEST_PICTURE * canvas.width * canvas.height || Math.max(w, h) > 8192) return null;
  const layer = offscreenLayerPool.acquire(w, h);
  const [a, b, c, d, e, f] = matrix;
  // The same matrix, shifted so that device pixel (x, y) becomes the image's origin. The scale
  // stays, so copies are as sharp as the original.
  layer.context.setTransform(...([a, b, c, d, e - x, f - y] as Matrix));
  // No view rectangle is passed: a copy may show parts of the artwork that are off screen in the
  // center.
  drawArt(layer.context);
  return {
    draw(dx: number, dy: number, alpha: number) {
      // Only the linear part applies to the offset, as `x` and `y` already contain the
      // translation. Rounding to whole pixels avoids resampling the image.
      const moved = applyLinear(matrix, dx, dy);
      const [left, top] = [x + Math.round(moved.x), y + Math.round(moved.y)];
      if (left > canvas.width || top > canvas.height || left + w < 0 || top + h < 0) return;
      // The position is already in device pixels. The caller's `restore` brings back the transform
      // and the alpha.
      context.resetTransform();
      context.globalAlpha = alpha;
      context.drawImage(layer.canvas, 0, 0, w, h, left, top, w, h);
    },
    release: () => offscreenLayerPool.release(layer),
  };
}

function withoutId(skip: ReadonlySet<string> | undefined, id: string): ReadonlySet<string> {
  const rest = new Set(skip);
  rest.delete(id);
  return rest;
}
