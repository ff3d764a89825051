import type { PixelSize } from '../../base/image-bytes';
import type { Point, Rect } from '../../core/geometry/types';
import { CROP_HANDLES, cropHandlePoint } from './crop-box';

/**
 * Darkens the parts of an image that will be removed, and outlines the rest. `toScreen` converts points of
 * the image.
 */
export function drawCropBox(
  context: CanvasRenderingContext2D,
  { width, height }: PixelSize,
  rect: Rect,
  toScreen: (x: number, y: number) => Point,
  withThirds: boolean,
): void {
  const outline = ({ x, y, w, h }: Rect) => {
    const corners = [toScreen(x, y), toScreen(x + w, y), toScreen(x + w, y + h), toScreen(x, y + h)];
    for (const [i, corner] of corners.entries()) context[i ? 'lineTo' : 'moveTo'](corner.x, corner.y);
    context.closePath();
  };
  context.save();
  context.beginPath();
  outline({ x: 0, y: 0, w: width, h: height });
  outline(rect);
  context.fillStyle = 'rgb(0 0 0 / 50%)';
  context.fill('evenodd');
  context.beginPath();
  outline(rect);
  context.lineWidth = 1;
  context.strokeStyle = 'rgb(0 0 0 / 70%)';
  context.stroke();
  context.setLineDash([4, 4]);
  context.strokeStyle = '#ffffff';
  context.stroke();
  context.setLineDash([]);
  if (withThirds) {
    context.beginPath();
    for (const share of [1 / 3, 2 / 3]) {
      const [x, y] = [rect.x + share * rect.w, rect.y + share * rect.h];
      for (const [from, to] of [
        [toScreen(x, rect.y), toScreen(x, rect.y + rect.h)],
        [toScreen(rect.x, y), toScreen(rect.x + rect.w, y)],
      ]) {
        context.moveTo(from.x, from.y);
        context.lineTo(to.x, to.y);
      }
    }
    context.strokeStyle = 'rgb(255 255 255 / 55%)';
    context.stroke();
  }
  for (const handle of CROP_HANDLES) {
    const local = cropHandlePoint(rect, handle);
    const at = toScreen(local.x, local.y);
    const [x, y] = [Math.round(at.x), Math.round(at.y)];
    context.fillStyle = '#ffffff';
    context.fillRect(x - 4, y - 4, 8, 8);
    context.strokeStyle = '#1f1f1f';
    context.strokeRect(x - 3.5, y - 3.5, 7, 7);
  }
  context.restore();
}
