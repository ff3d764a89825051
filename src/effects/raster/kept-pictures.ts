import { newLayer } from '../../core/render/offscreen-layers';

/** A picture that a filter has made, with smaller copies for views that are further away. */
export interface KeptPicture {
  /** Each half as large as the one before. The first ones are null when there was no memory for them. */
  sizes: (HTMLCanvasElement | null)[];
  /** Names all that the picture was made of; empty when it was given up. */
  name: string;
  /** When it was last shown, and at which of its sizes. */
  shown: number;
  needed: number;
}

/** For pictures that nobody looks at; those in sight are kept as large as the screen needs them. */
const MOST_PIXELS = 40_000_000;
/** What was shown in these milliseconds is still in sight. */
const IN_SIGHT = 3000;

/** So long a picture is kept that was made for a file which is still to be drawn, and so many pixels of them. */
const WAITING = 120_000;
const MOST_WAITING = 100_000_000;

/** The one that was used last stands at the end. */
const pictures = new Map<string, KeptPicture>();

/** A picture that was made of the same before, for another object or place. */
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

/** Whether another picture can be kept beside all others: until it is shown, if `isWaiting`, else while nobody looks at it. */
export function hasRoomFor(pixels: number, isWaiting: boolean): boolean {
  let sum = pixels;
  const now = performance.now();
  for (const { sizes, shown } of pictures.values()) if (!isWaiting || shown > now) sum += pixelsOf(sizes[0]);
  return sum <= (isWaiting ? MOST_WAITING : MOST_PIXELS);
}

/** Keeps a picture until it is shown, or a while at least. */
export function holdPicture(picture: KeptPicture): void {
  picture.shown = performance.now() + WAITING;
}

/**
 * The smallest copy that still has `share` of the resolution, as an index of `sizes`. Undefined when it is gone and the
 * picture has to be made again.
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

function makeRoom(): void {
  let pixels = 0;
  for (const { sizes } of pictures.values()) pixels += pixelsOf(sizes[0]);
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
  // Without a size the bitmap's memory is free at once.
  if (image) image.width = image.height = 0;
  sizes[size] = null;
}
