/*
 * Multiplies the alpha of a drawn layer by the alpha of the mask's bitmap; without a bitmap, the
 * layer stays as it was drawn.
 */
import type { DrawHooks } from '../../core/render/draw-hooks';
import { renderOpacityMask } from './mask-pictures';

/** Applies a node's opacity mask to its drawn layer. */
export const opacityMaskDrawHook: NonNullable<DrawHooks['opacityMask']> = (layer, rect, ...drawing) => {
  const mask = renderOpacityMask(rect, ...drawing);
  if (!mask) return;
  const { context } = layer;
  context.save();
  // The mask's position is in device pixels, so the drawing's transform must not apply.
  context.resetTransform();
  context.globalAlpha = 1;
  context.globalCompositeOperation = 'destination-in';
  context.drawImage(mask.canvas, mask.x - rect.x, mask.y - rect.y);
  context.restore();
};
