import { newLayer } from '../../core/render/offscreen-layers';

/** A filtered image with smaller copies for lower zoom levels. */
export interface KeptPicture {
  /** Each copy has half the size of the previous one. Null for copies that were dropped to save memory. */
  sizes: (HTMLCanvasElement | null)[];
  /** Identifies the input of the image. Empty if the image was dropped. */
  name: string;
  /** The time when it was last shown, and the size that was needed. */
  shown: number;
  needed: number;
}

/** The memory limit for images that aren't visible. Visible ones are kept at the required size. */
const MOST_PIXELS = 40_000_000;
/** Images shown within this time count as visible, in milliseconds. */
const IN_SIGHT = 3000;

/** Ordered by last use, most recent last. */
const pictures = new Map<string, KeptPicture>();

/** Returns an existing image with the same input, which can belong to another object. */
export function keptPicture(name: string): KeptPicture | undefined {
  const picture = pictures.get(name);
  return picture?.sizes[0] ? picture : undefined;
}

export function keepPicture(name: string, image: HTMLCanvasElement): KeptPicture {
  const picture = { sizes: [image], name, shown: performance.now(), needed: 0 };
  pictures.set(name, picture);
  makeRoom();
  return picture;
}

/**
 * Returns the index of the smallest copy with at least `share` of the resolution. Returns undefined if it was
 * dropped and the image must be created again.
 */
export function sizeToShow(picture: KeptPicture, share: number): number | undefined {
  const { sizes, name } = picture;
  if (!name) return undefined;
  let size = Math.max(0, Math.floor(-Math.log2(Math.min(1, share)) + 1e-6));
  for (let next = sizes.length; next <= size; next++) {
    const last = sizes[next - 1]!;
    if (last.width < 2 || last.height < 2) break;
    sizes.push(halved(last));
  }
  size = Math.min(size, sizes.length - 1);
  if (!sizes[size]) return undefined;
  picture.shown = performance.now();
  picture.needed = size;
  pictures.delete(name);
  pictures.set(name, picture);
  return size;
}

function halved(image: HTMLCanvasElement): HTMLCanvasElement {
  const half = newLayer(Math.ceil(image.width / 2), Math.ceil(image.height / 2));
  half.context.imageSmoothingQuality = 'high';
  half.context.drawImage(image, 0, 0, image.width / 2, image.height / 2);
  return half.canvas;
}

/** Whether another large image would take the place of others. */
export function isFull(): boolean {
  return pixelsInAll() > 0.9 * MOST_PIXELS;
}

function pixelsInAll(): number {
  let pixels = 0;
  for (const { sizes } of pictures.values()) pixels += pixelsOf(sizes[0]);
  return pixels;
}

function makeRoom(): void {
  let pixels = pixelsInAll();
  const now = performance.now();
  for (const picture of pictures.values()) {
    if (pixels <= MOST_PIXELS) return;
    pixels -= pixelsOf(picture.sizes[0]);
    if (now - picture.shown > IN_SIGHT) {
      pictures.delete(picture.name);
      picture.name = '';
      picture.sizes.forEach((_, size) => void giveUp(picture, size));
    } else for (let size = 0; size < picture.needed; size++) giveUp(picture, size);
  }
}

function pixelsOf(image: HTMLCanvasElement | null): number {
  return image ? image.width * image.height : 0;
}

function giveUp({ sizes }: KeptPicture, size: number): void {
  const image = sizes[size];
  // Frees the bitmap's memory immediately.
  if (image) image.width = image.height = 0;
  sizes[size] = null;
}
