import { nextTask } from '../base/time-slices';
import { UserError } from '../base/user-error';
import { inflateRect } from '../core/bounds/rects';
import type { DocumentView } from '../core/document/document-view';
import { asDrawn } from '../core/document/edited-in-place';
import { shownLayers } from '../core/editor/export-region';
import type { Point, Rect } from '../core/geometry/types';
import { artworkDrawable } from '../core/live/settled-artwork';
import { IMAGE_WAIT, imagesArrived, imagesMissedBy } from '../core/render/decoded-images';
import { drawPart } from '../core/render/device-rect';
import type { DeviceRect } from '../core/render/draw-hooks';
import { drawNode } from '../core/render/draw-node';
import type { DrawOptions } from '../core/render/draw-options';
import { inFileDetail } from '../core/render/file-detail';
import { paperMatters } from '../core/render/paper-matters';
import { type ColorModel, convertColorModel, hardenEdges } from '../engines/filters/color-model';
import { hexToRgb } from '../engines/paint/color';
import { addingWhite } from './adding-white';
import { closeJoints, findJoints, type Joints, partsWithJoints, removeGround } from './close-joints';
import { ioContext } from './io-context';
import { preloadImages } from './preload-images';

/** The side of the pieces that large pictures are drawn in, in pixels: it bounds all bitmaps that drawing needs. */
const TILE_SIZE = 2048;
const MAX_CANVAS_SIDE = 16384;
const MAX_CANVAS_PIXELS = 2 ** 28;

export interface RenderOptions {
  /** Pixels of a point; absent means 1. */
  scale?: number;
  /**
   * Stretches the artwork to whole pixels, by less than one: what ends within the last pixels would leave them half
   * empty, and copies of the picture side by side show a line there.
   */
  fits?: boolean;
  /** A CSS colour under the artwork; absent or `transparent` leaves it without one. */
  background?: string | null;
  /** False gives artwork hard edges towards whatever lies beneath: each pixel is painted or not. */
  antialias?: boolean;
  colorModel?: ColorModel;
  /** Only these nodes are drawn, in this order; absent means all that files show. */
  ids?: readonly string[] | null;
  /** All that lies there, where only some of it is drawn; absent means that nothing else does. */
  roots?: readonly string[];
  /** The last node in the paint order of which anything is shown; absent means that all are. */
  upTo?: string;
  /** Hears how much of all is done. */
  onProgress?(done: number, total: number): void;
  signal?: AbortSignal;
  /** Shows how overprinting inks mix. */
  overprint?: boolean;
  /** For plates: white leaves nothing of what it covers up to the same edge. */
  addsWhite?: boolean;
  /** Decides whether a leaf is drawn. */
  leafFilter?: DrawOptions['leafFilter'];
  /** What is painted on the ground, where that is only a part of it, such as one ink: all of it shows where joints are. */
  artwork?: ArtworkOnGround;
  /** Only shows in the window what a file would hold: the user isn't told that a picture is missing. */
  isPreview?: boolean;
  /** Fails with a message for the user when a picture can't be drawn, instead of leaving it out. */
  complete?: boolean;
}

/** Artwork of which several pictures are made on a ground, such as the plates of its inks. */
export interface ArtworkOnGround extends Pick<RenderOptions, 'leafFilter' | 'roots' | 'upTo'> {
  doc: DocumentView;
  ids: readonly string[];
  /** Its joints in the areas that were drawn last. */
  joints?: Map<string, readonly Joints[]>;
}

/** In so many areas the joints are kept for the next plates: large pages are drawn in pieces. */
const MOST_AREAS = 8;

const MISSING_PICTURE =
  'A picture in the artwork could not be loaded, and would be missing in the result. Nothing was changed.';

/** The size in pixels of a region's picture. Fails with a message for the user where no browser can make it. */
export function pictureSize({ w, h }: Rect, scale = 1): { width: number; height: number } {
  const width = Math.max(1, Math.round(w * scale));
  const height = Math.max(1, Math.round(h * scale));
  if (width > MAX_CANVAS_SIDE || height > MAX_CANVAS_SIDE || width * height > MAX_CANVAS_PIXELS)
    throw new UserError(
      `The image would be ${width} x ${height} pixels, which is larger than the browser can create. Choose a lower resolution.`,
    );
  return { width, height };
}

/**
 * Draws a rectangle of a document as files show it, once all fonts, pictures and generated artwork are there. What
 * can't be drawn throws; a picture that takes too long is left out, which the user is told.
 */
export async function renderRegion(
  source: DocumentView,
  rect: Rect,
  options: RenderOptions = {},
): Promise<HTMLCanvasElement> {
  const doc = asDrawn(source);
  pictureSize(rect, options.scale);
  const end = performance.now() + IMAGE_WAIT;
  // Artwork that takes long to make fills half of the way, drawing the rest.
  let made = 0;
  const needed = {
    ...{ areas: [rect], signal: options.signal },
    onProgress(share: number) {
      made = share / 2;
      options.onProgress?.(made, 1);
    },
  };
  await preloadImages(doc, needed);
  const ids = options.ids ?? shownLayers(doc);
  await artworkDrawable(doc, ids, { ...needed, asPicture: true });
  const onProgress = (done: number, total: number) =>
    options.onProgress?.(made + ((1 - made) * done) / total, 1);
  return drawRegion(doc, rect, { ...options, ids, onProgress }, end);
}

/** The same for whoever needs many pictures of a document that he has made ready himself. Waits until `end`. */
export async function drawRegion(
  doc: DocumentView,
  rect: Rect,
  wanted: RenderOptions & { ids: readonly string[] },
  end = performance.now() + IMAGE_WAIT,
): Promise<HTMLCanvasElement> {
  const paper = laidLast(doc, wanted);
  const options = paper ? { ...wanted, background: null } : wanted;
  const { width, height } = pictureSize(rect, options.scale);
  const picture = Object.assign(document.createElement('canvas'), { width, height });
  const tiles = tilesOf(picture);
  const version = doc.nodesVersion;
  let isComplete = true;
  for (const [i, tile] of tiles.entries()) {
    const draw = () => drawTile(picture, tile, doc, rect, options);
    // Symbols, patterns and brushes show pictures that aren't nodes of the document.
    let missed = imagesMissedBy(draw);
    if (missed.loading.length) {
      await imagesArrived(missed, end - performance.now());
      missed = imagesMissedBy(draw);
    }
    if (options.complete && (missed.broken || missed.loading.length)) throw new UserError(MISSING_PICTURE);
    isComplete &&= !missed.loading.length;
    options.onProgress?.(i + 1, tiles.length);
    if (tiles.length > 1) await nextTask();
    options.signal?.throwIfAborted();
  }
  // Where somebody went on drawing meanwhile, the pieces show different states.
  if (doc.nodesVersion !== version) for (const tile of tiles) drawTile(picture, tile, doc, rect, options);
  if (!isPainted(options) && options.antialias !== false && !options.isPreview) {
    const draw = (context: CanvasRenderingContext2D, part: DeviceRect, times: number) =>
      drawArtwork(context, part, doc, rect, options, { x: -part.x, y: -part.y, times });
    for (const part of partsWithJoints(picture)) {
      closeJoints(picture, part, draw);
      if (tiles.length > 1) await nextTask();
    }
  }
  const artwork = options.artwork ?? (options.isPreview ? null : { ...options, doc });
  if (isPainted(options) && options.antialias !== false && artwork)
    await closeOnGround(picture, rect, options, artwork);
  if (paper) {
    const context = picture.getContext('2d')!;
    context.globalCompositeOperation = 'destination-over';
    context.fillStyle = paper;
    context.fillRect(0, 0, width, height);
    context.globalCompositeOperation = 'source-over';
  }
  if (!isComplete && !options.isPreview)
    ioContext.app?.notify('Some pictures took too long to load and are missing.', { error: true });
  return picture;
}

/** Takes the ground out of all joints through which it shines. */
async function closeOnGround(
  picture: HTMLCanvasElement,
  rect: Rect,
  { scale, fits, signal, background, colorModel }: RenderOptions,
  artwork: ArtworkOnGround,
): Promise<void> {
  artwork.joints ??= new Map();
  const key = [rect.x, rect.y, rect.w, rect.h, scale, fits].join();
  let joints = artwork.joints.get(key);
  if (!joints) {
    const { doc, ids, roots, upTo, leafFilter } = artwork;
    const options = { ids, roots, upTo, leafFilter, scale, fits, signal, isPreview: true };
    const bare = await drawRegion(doc, rect, options);
    const draw = (context: CanvasRenderingContext2D, part: DeviceRect, times: number) =>
      drawArtwork(context, part, doc, rect, options, { x: -part.x, y: -part.y, times });
    joints = partsWithJoints(bare).map(part => findJoints(bare, part, draw));
    // Without a size the bitmap's memory is free at once.
    bare.width = bare.height = 0;
    if (artwork.joints.size >= MOST_AREAS) artwork.joints.clear();
    artwork.joints.set(key, joints);
  }
  if (!joints.some(({ places }) => places.length)) return;
  const context = picture.getContext('2d')!;
  const pixels = context.getImageData(0, 0, picture.width, picture.height);
  const { r, g, b } = hexToRgb(background);
  const ground = new Uint8ClampedArray([r, g, b, 255]);
  if (colorModel && colorModel !== 'rgb') convertColorModel(ground, colorModel);
  for (const each of joints) removeGround(pixels.data, ground, each);
  context.putImageData(pixels, 0, 0);
}

/**
 * White that can be laid under the finished artwork, which looks the same on it: only artwork by itself shows where there
 * are joints, through which the white would shine.
 */
function laidLast(doc: DocumentView, options: RenderOptions): string | null {
  const { background, antialias, overprint, addsWhite, isPreview } = options;
  if (background !== '#ffffff' || antialias === false || overprint || addsWhite || isPreview) return null;
  return paperMatters(doc) ? null : background;
}

function tilesOf({ width, height }: HTMLCanvasElement): DeviceRect[] {
  const tiles: DeviceRect[] = [];
  for (let y = 0; y < height; y += TILE_SIZE)
    for (let x = 0; x < width; x += TILE_SIZE)
      tiles.push({ x, y, w: Math.min(TILE_SIZE, width - x), h: Math.min(TILE_SIZE, height - y) });
  return tiles;
}

/** Draws a part of the picture, in place of what was there before. */
function drawTile(
  picture: HTMLCanvasElement,
  tile: DeviceRect,
  doc: DocumentView,
  rect: Rect,
  options: RenderOptions & { ids: readonly string[] },
): void {
  const { background, antialias = true, colorModel } = options;
  const hardens = !antialias;
  const limitsColors = !!colorModel && colorModel !== 'rgb';
  const context = picture.getContext('2d', { willReadFrequently: hardens || limitsColors })!;
  const paintGround = () => {
    if (!isPainted(options)) return;
    context.fillStyle = background!;
    context.fillRect(tile.x, tile.y, tile.w, tile.h);
  };
  drawPart(context, tile, () => {
    context.clearRect(tile.x, tile.y, tile.w, tile.h);
    if (!hardens) paintGround();
    const draw = () => drawArtwork(context, tile, doc, rect, options);
    if (options.addsWhite) addingWhite(context, draw);
    else draw();
  });
  const changePixels = (change: (data: Uint8ClampedArray) => void) => {
    const pixels = context.getImageData(tile.x, tile.y, tile.w, tile.h);
    change(pixels.data);
    context.putImageData(pixels, tile.x, tile.y);
  };
  if (hardens) {
    // Only artwork by itself shows where its edges are.
    changePixels(hardenEdges);
    context.save();
    context.resetTransform();
    context.globalCompositeOperation = 'destination-over';
    paintGround();
    context.restore();
  }
  if (limitsColors) changePixels(data => convertColorModel(data, colorModel));
}

const isPainted = ({ background }: RenderOptions) => !!background && background !== 'transparent';

/** Draws what a part of the picture shows; `at` is where in the context the picture begins, and how much larger it is there. */
function drawArtwork(
  context: CanvasRenderingContext2D,
  part: DeviceRect,
  doc: DocumentView,
  rect: Rect,
  options: RenderOptions & { ids: readonly string[] },
  { times = 1, ...at }: Point & { times?: number } = { x: 0, y: 0 },
): void {
  const { x, y } = rect;
  const { ids, roots = ids, upTo, scale = 1, overprint, leafFilter } = options;
  const [kx, ky] = pixelsOfAPoint(rect, options);
  const seen = { x: x + part.x / kx, y: y + part.y / ky, w: part.w / kx, h: part.h / ky };
  const look = {
    ...{ scale: scale * times, overprint, roots, upTo, leafFilter, textHints: true, strict: true },
    viewRect: inflateRect(seen, 2 / scale),
    hairline: 1 / scale,
  };
  context.setTransform(kx * times, 0, 0, ky * times, (at.x - x * kx) * times, (at.y - y * ky) * times);
  inFileDetail(() => {
    for (const id of ids) drawNode(context, doc, doc.get(id), look);
  });
}

/** Across and down. At the factors of screens, such as 2, 1.5 or 0.75, edges drawn on whole pixels stay there. */
function pixelsOfAPoint(rect: Rect, { scale = 1, fits }: RenderOptions): [x: number, y: number] {
  if (!fits || Number.isInteger(4 * scale)) return [scale, scale];
  const { width, height } = pictureSize(rect, scale);
  return [width / rect.w, height / rect.h];
}
