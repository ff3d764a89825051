import type { DecodedImage } from '../../core/render/decoded-images';

/** The pixels of an image, prepared for fast reading. */
export interface Texture {
  width: number;
  height: number;
  /** One number for each pixel. Colors are premultiplied by alpha, so that they can be interpolated. */
  texels: Uint32Array;
  /** Whether all pixels are opaque. */
  opaque: boolean;
}

/** The maximum number of pixels of a texture. Larger images are reduced and look soft when enlarged. */
const MOST_PIXELS = 16_000_000;

/** Caches the last texture of each image, because each frame needs it. */
const textures = new WeakMap<DecodedImage, { halvings: number; texture: Texture }>();

/**
 * Returns a texture with about the resolution at which the image is shown. `scale` is the number of shown
 * pixels for each image pixel. Returns null if the pixels can't be read.
 */
export function textureOf(
  image: DecodedImage,
  { width, height }: { width: number; height: number },
  scale: number,
): Texture | null {
  const [fullWidth, fullHeight] = [image.width || width, image.height || height];
  let halvings = Math.max(0, Math.floor(Math.log2(1 / Math.max(scale, 1e-4))));
  while ((fullWidth * fullHeight) / 4 ** halvings > MOST_PIXELS) halvings++;
  const known = textures.get(image);
  if (known?.halvings === halvings) return known.texture;
  const size = (full: number) => Math.max(1, Math.ceil(full / 2 ** halvings));
  const texture = readTexture(image, size(fullWidth), size(fullHeight));
  if (texture) textures.set(image, { halvings, texture });
  return texture;
}

function readTexture(image: DecodedImage, width: number, height: number): Texture | null {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) return null;
  context.imageSmoothingQuality = 'high';
  try {
    context.drawImage(image, 0, 0, width, height);
    const { data } = context.getImageData(0, 0, width, height);
    let opaque = true;
    for (let k = 3; k < data.length; k += 4) {
      const alpha = data[k];
      if (alpha === 255) continue;
      opaque = false;
      for (let channel = k - 3; channel < k; channel++) data[channel] = (data[channel] * alpha) / 255;
    }
    return { width, height, texels: new Uint32Array(data.buffer), opaque };
  } catch {
    return null;
  } finally {
    canvas.width = canvas.height = 0;
  }
}
