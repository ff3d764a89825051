import type { RasterImage } from '../../base/raster-image';

/**
 * Rotates and mirrors a picture by its orientation tag. 1 is upright. Cameras that were held upright write 6
 * or 8. Numbers outside 2 to 8 change nothing.
 */
export function turnUpright(image: RasterImage, orientation: number): RasterImage {
  if (!(orientation >= 2 && orientation <= 8)) return image;
  const { width, height } = image;
  const isTurned = orientation > 4;
  const mirrorsX = [2, 3, 7, 8].includes(orientation);
  const mirrorsY = [3, 4, 6, 7].includes(orientation);
  const source = new Uint32Array(image.data.buffer);
  const target = new Uint32Array(source.length);
  const [across, down] = isTurned ? [height, width] : [width, height];
  for (let y = 0, at = 0; y < down; y++)
    for (let x = 0; x < across; x++) {
      const u = isTurned ? y : x;
      const v = isTurned ? x : y;
      target[at++] = source[(mirrorsY ? height - 1 - v : v) * width + (mirrorsX ? width - 1 - u : u)];
    }
  return { ...image, width: across, height: down, data: new Uint8ClampedArray(target.buffer) };
}
