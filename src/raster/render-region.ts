import type { WorkControls } from '../base/long-work';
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

/**
 * The size of the tiles in which large images are drawn, in pixels. Limits the size of all temporary bitmaps.
 */
const TILE_SIZE = 2048;
const MAX_CANVAS_SIDE = 16384;
const MAX_CANVAS_PIXELS = 2 ** 28;

export interface RenderOptions extends WorkControls {
  /** Pixels per point. Defaults to 1. */
  scale?: number;
  /**
   * Whether the artwork is stretched to whole pixels, by less than one. Otherwise the last row and column
   * could be half empty, which shows as lines between tiled copies.
   */
  fits?: boolean;
  /** A CSS color behind the artwork. Transparent by default. */
  background?: string | null;
  /** If false, edges are hard: each pixel is either painted or not. */
  antialias?: boolean;
  colorModel?: ColorModel;
  /** The nodes to draw, in this order. Defaults to all exported artwork. */
  ids?: readonly string[] | null;
  /** All artwork at this place, if only some of it is drawn. Defaults to the drawn nodes. */
  roots?: readonly string[];
  /** The last node to draw in paint order. Defaults to all. */
  upTo?: string;
  /** Whether to simulate overprinting inks. */
  overprint?: boolean;
  /** Whether white removes everything below it up to the same edge. Used for plates. */
  addsWhite?: boolean;
  /** Decides whether a leaf node is drawn. */
  leafFilter?: DrawOptions['leafFilter'];
  /** The complete artwork if only a part of it is drawn, such as one ink. Used to find joints. */
  artwork?: ArtworkOnGround;
  /** Whether the image is only a preview. The user then isn't warned about missing images. */
  isPreview?: boolean;
  /** Throws an error with a message for the user if an image can't be drawn, instead of leaving it out. */
  complete?: boolean;
}

/** Artwork that is rendered several times on a background, such as once for each ink. */
export interface ArtworkOnGround extends Pick<RenderOptions, 'leafFilter' | 'roots' | 'upTo'> {
  doc: DocumentView;
  ids: readonly string[];
  /** Cached joints by area. */
  joints?: Map<string, readonly Joints[]>;
}

/** The maximum number of areas with cached joints. Large pages are drawn in several areas. */
const MOST_AREAS = 8;

const MISSING_PICTURE =
  'A picture in the artwork could not be loaded, and would be missing in the result. Nothing was changed.';

/**
 * Returns the pixel size of a rendered region. Throws an error with a message for the user if it is too large
 * for browsers.
 */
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
 * Renders a region of a document as exported, after all fonts, images and generated artwork are ready. Throws
 * if artwork can't be drawn. Images that take too long are left out with a warning.
 */
export async function renderRegion(
  source: DocumentView,
  rect: Rect,
  options: RenderOptions = {},
): Promise<HTMLCanvasElement> {
  const doc = asDrawn(source);
  pictureSize(rect, options.scale);
  const end = performance.now() + IMAGE_WAIT;
  // The first half of the progress is for generating artwork, the second for drawing.
  let made = 0;
  const needed = {
    areas: [rect],
    signal: options.signal,
    onProgress(share: number) {
      made = share / 2;
      options.onProgress?.(made);
    },
  };
  await preloadImages(doc, needed);
  const ids = options.ids ?? shownLayers(doc);
  await artworkDrawable(doc, ids, { ...needed, asPicture: true });
  const onProgress = (share: number) => options.onProgress?.(made + (1 - made) * share);
  return drawRegion(doc, rect, { ...options, ids, onProgress }, end);
}

/**
 * Like `renderRegion`, for callers that render many images of a document and have prepared it. Waits for
 * images until `end`.
 */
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
    // Symbols, patterns and brushes can contain images that aren't nodes of the document.
    let missed = imagesMissedBy(draw);
    if (missed.loading.length) {
      await imagesArrived(missed, end - performance.now());
      missed = imagesMissedBy(draw);
    }
    if (options.complete && (missed.broken || missed.loading.length)) throw new UserError(MISSING_PICTURE);
    isComplete &&= !missed.loading.length;
    options.onProgress?.((i + 1) / tiles.length);
    if (tiles.length > 1) await nextTask();
    options.signal?.throwIfAborted();
  }
  // If the document has changed meanwhile, the tiles show different versions.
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

/** Removes the background from all joints through which it shines. */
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
    // Frees the bitmap's memory immediately.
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
 * Returns the white background if it can be added after drawing, or else null. Joints are only visible in
 * artwork without a background.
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

/** Draws a part of the image and replaces what was there. */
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
    // Edges can only be found before the background is added.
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

/**
 * Draws the artwork of a part. `at` is the origin of the image in the context, and `times` its magnification.
 */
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
    scale: scale * times,
    overprint,
    roots,
    upTo,
    leafFilter,
    textHints: true,
    strict: true,
    viewRect: inflateRect(seen, 2 / scale),
    hairline: 1 / scale,
  };
  context.setTransform(kx * times, 0, 0, ky * times, (at.x - x * kx) * times, (at.y - y * ky) * times);
  inFileDetail(() => {
    for (const id of ids) drawNode(context, doc, doc.get(id), look);
  });
}

/**
 * Returns the horizontal and vertical scale. Common screen factors such as 2, 1.5 or 0.75 are kept exactly,
 * so that pixel-aligned edges stay sharp.
 */
function pixelsOfAPoint(rect: Rect, { scale = 1, fits }: RenderOptions): [x: number, y: number] {
  if (!fits || Number.isInteger(4 * scale)) return [scale, scale];
  const { width, height } = pictureSize(rect, scale);
  return [width / rect.w, height / rect.h];
}
