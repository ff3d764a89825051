import type { DecodedImage } from '../../core/render/decoded-images';

/** The pixels of a picture, ready to be looked up one by one. */
export interface Texture {
  width: number;
  height: number;
  /** One number a pixel; colours are multiplied by alpha, so that they can be mixed. */
  texels: Uint32Array;
  /** Whether no pixel is transparent. */
  opaque: boolean;
}

/** Pixels of a texture at most; a picture that is shown larger gets soft. */
const MOST_PIXELS = 16_000_000;

/** The last texture of each picture: it is asked for in every frame. */
const textures = new WeakMap<DecodedImage, { halvings: number; texture: Texture }>();

/**
 * A picture with about as many pixels as it is shown with: `scale` says how many of these there are for one of its own.
 * Null where pixels can't be read.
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
