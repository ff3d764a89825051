/** The color model of an image. */
export type ColorModel = 'rgb' | 'grayscale' | 'bitmap';

/** Converts an image to a color model. Pixels in bitmaps are black, white or transparent. */
export function convertColorModel(rgba: Uint8ClampedArray, model: ColorModel | undefined): void {
  if (model !== 'grayscale' && model !== 'bitmap') return;
  for (let i = 0; i < rgba.length; i += 4) {
    // Luma as defined in Rec. 709.
    const light = 0.2126 * rgba[i] + 0.7152 * rgba[i + 1] + 0.0722 * rgba[i + 2];
    rgba[i] = rgba[i + 1] = rgba[i + 2] = model === 'grayscale' ? light : light >= 128 ? 255 : 0;
  }
  if (model === 'bitmap') hardenEdges(rgba);
}

/** Makes each pixel either opaque or transparent. */
export function hardenEdges(rgba: Uint8ClampedArray): void {
  for (let i = 3; i < rgba.length; i += 4) rgba[i] = rgba[i] >= 128 ? 255 : 0;
}
