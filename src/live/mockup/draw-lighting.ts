/*
 * Lights a copy of a layer's pixels with the photo that artLight finds, and returns them in a
 * pooled layer of the same size, without writing to the input layer.
 */
import { invertMatrix, matrixScaleFactor, multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import { type OffscreenLayer, offscreenLayerPool } from '../../core/render/offscreen-layers';
import type { RasterEffectContext } from '../../core/render/raster-effects';
import { artLight } from './art-light';
import { applyMockupLighting } from './light-map';
import type { Lighting } from './lighting-options';

/** Applies the light of the photo below an object to its pixels. Returns null if nothing changes. */
export function drawMockupLighting(
  { canvas, context: surface }: OffscreenLayer,
  { strength, displace, level }: Lighting,
  scale: number,
  { doc, node, transform, x, y }: RasterEffectContext,
): OffscreenLayer | null {
  if (strength <= 0 && displace <= 0) return null;
  const light = artLight(doc, node);
  if (!light) return null;
  const { width, height } = canvas;
  const picture = surface.getImageData(0, 0, width, height);
  // A layer pixel is first moved by x and y, then taken back through the view transform to the
  // document, then into the map. A stored level wins over the measured one. With a scale factor of
  // 2, a displace of 4 becomes 8 pixels.
  applyMockupLighting(picture.data, width, height, {
    map: light.map,
    toMap: multiplyMatrix(light.toMap, multiplyMatrix(invertMatrix(transform), translateMatrix(x, y))),
    level: level ?? light.level,
    strength,
    displace: displace * (matrixScaleFactor(transform) || scale),
  });
  const lit = offscreenLayerPool.acquire(width, height);
  lit.context.putImageData(picture, 0, 0);
  return lit;
}
