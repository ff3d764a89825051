import { boundsVersion, sharedBounds } from '../../core/bounds/node-bounds';
import { inflateRect, transformRectBounds } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, OpacityMask, RootRecord, Subtree } from '../../core/document/node';
import { invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { areUnchanged, type Dependence, dependencesOf } from '../../core/live/generate-live';
import { type MaskArt, maskArtOf } from '../../core/live/mask-art';
import { imagesMissedBy } from '../../core/render/decoded-images';
import type { DeviceRect } from '../../core/render/draw-hooks';
import { drawNode } from '../../core/render/draw-node';
import type { DrawOptions } from '../../core/render/draw-options';
import { KeptBitmaps } from '../../core/render/kept-bitmaps';
import { newLayer, type OffscreenLayer } from '../../core/render/offscreen-layers';

/** A mask as a bitmap whose alpha is the mask's luminance, with its position on the masked bitmap. */
export interface MaskPicture {
  canvas: HTMLCanvasElement;
  x: number;
  y: number;
}

/** A cached mask bitmap with the values that it depends on. */
interface KeptPicture extends MaskPicture {
  /** From the mask's artwork to pixels. */
  matrix: Matrix;
  clip: boolean | undefined;
  invert: boolean | undefined;
  view: DocumentView;
  root: RootRecord;
  epoch: number;
  dependences: readonly Dependence[];
}

/** The extra margin in pixels for masks that extend beyond the view, so that panning can reuse the bitmap. */
const AHEAD = 384;
/** The memory limit for cached bitmaps. */
const MOST_BYTES = 128 * 2 ** 20;
/**
 * The number of bitmaps cached per mask. Copies of an object share the mask, but may be at different subpixel
 * positions.
 */
const PICTURES_OF_ART = 8;

const kept = new WeakMap<Subtree, readonly KeptPicture[]>();
const bitmaps = new KeptBitmaps(MOST_BYTES);

/**
 * Returns the mask of a node for a part of the masked bitmap. `matrix` maps the document to pixels. The
 * cached bitmap is reused if the mask has only moved by whole pixels, as when panning.
 */
export function renderOpacityMask(
  rect: DeviceRect,
  matrix: Readonly<Matrix>,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
): MaskPicture | null {
  const mask = node.opacityMask!;
  const art = maskArtOf(doc, mask);
  if (!art) return null;
  const placed = multiplyMatrix(matrix, art.transform);
  // Files are drawn only once, so caching doesn't help.
  if (art.isEdited || options.strict) return drawMask(rect, placed, mask, art, options);
  const known = (kept.get(mask.art) ?? []).filter(picture => bitmaps.has(picture.canvas));
  for (const picture of known) {
    const moved = isAlike(picture, placed, mask, doc) && movedPicture(picture, rect, placed);
    if (moved) return moved;
  }
  const area = areaAhead(rect, matrix, doc, node);
  let drawn: MaskPicture | null = null;
  const { loading, broken } = imagesMissedBy(() => {
    drawn = drawMask(area, placed, mask, art, options);
  });
  // Don't cache a mask with missing images: it changes once they are loaded.
  if (!drawn || loading.length || broken) return drawn;
  const picture: KeptPicture = {
    ...(drawn as MaskPicture),
    matrix: placed,
    clip: mask.clip,
    invert: mask.invert,
    view: art.view,
    root: doc.root,
    epoch: boundsVersion(),
    dependences: dependencesOf(art.view, art.root),
  };
  for (const { canvas } of known.slice(PICTURES_OF_ART - 1)) bitmaps.forget(canvas);
  kept.set(mask.art, [picture, ...known.slice(0, PICTURES_OF_ART - 1)]);
  bitmaps.keep(picture.canvas);
  return picture;
}

/** Returns whether a cached bitmap still matches the mask, apart from its position. */
function isAlike(
  picture: KeptPicture,
  matrix: Readonly<Matrix>,
  { clip, invert }: OpacityMask,
  doc: DocumentView,
): boolean {
  const isLike = (a: number, b: number) => Math.abs(a - b) < 1e-9 * (1 + Math.abs(a));
  return (
    picture.matrix.every((value, i) => i > 3 || isLike(value, matrix[i])) &&
    picture.clip === clip &&
    picture.invert === invert &&
    picture.root === doc.root &&
    picture.epoch === boundsVersion() &&
    areUnchanged(picture.view, picture.dependences)
  );
}

/**
 * Moves a cached bitmap to the mask's current position. Returns null if it doesn't cover the required area.
 */
function movedPicture(
  { canvas, matrix, x, y }: KeptPicture,
  rect: DeviceRect,
  [, , , , e, f]: Matrix,
): MaskPicture | null {
  const [right, down] = [e - matrix[4], f - matrix[5]];
  const moved = { canvas, x: x + Math.round(right), y: y + Math.round(down) };
  const fits =
    isWhole(right) &&
    isWhole(down) &&
    moved.x <= rect.x &&
    moved.y <= rect.y &&
    moved.x + canvas.width >= rect.x + rect.w &&
    moved.y + canvas.height >= rect.y + rect.h;
  if (!fits) return null;
  bitmaps.keep(canvas);
  return moved;
}

function isWhole(pixels: number): boolean {
  return Math.abs(pixels - Math.round(pixels)) < 0.05;
}

/**
 * Returns the area to draw: the required part and a margin on each side, but not more than the whole node.
 */
function areaAhead(rect: DeviceRect, matrix: Readonly<Matrix>, doc: DocumentView, node: Node): DeviceRect {
  const bounds = sharedBounds(doc, node, 'painted');
  if (!bounds) return rect;
  const whole = inflateRect(transformRectBounds(bounds, matrix), 4);
  const x = Math.min(rect.x, Math.floor(Math.max(whole.x, rect.x - AHEAD)));
  const y = Math.min(rect.y, Math.floor(Math.max(whole.y, rect.y - AHEAD)));
  const right = Math.ceil(Math.min(whole.x + whole.w, rect.x + rect.w + AHEAD));
  const bottom = Math.ceil(Math.min(whole.y + whole.h, rect.y + rect.h + AHEAD));
  return { x, y, w: Math.max(right, rect.x + rect.w) - x, h: Math.max(bottom, rect.y + rect.h) - y };
}

/** A reusable bitmap for reading pixels, kept in main memory. */
let board: OffscreenLayer | null = null;

function drawMask(
  { x, y, w, h }: DeviceRect,
  [a, b, c, d, e, f]: Readonly<Matrix>,
  { clip, invert }: OpacityMask,
  { view, root }: MaskArt,
  options: DrawOptions,
): MaskPicture {
  let own = board;
  board = null;
  if (own && own.canvas.width >= w && own.canvas.height >= h) own.context.reset();
  else own = newLayer(w, h, { willReadFrequently: true });
  const { context } = own;
  context.fillStyle = clip ? '#000' : '#fff';
  context.fillRect(0, 0, w, h);
  const matrix: Matrix = [a, b, c, d, e - x, f - y];
  context.setTransform(...matrix);
  const { scale, textHints, strict } = options;
  const viewRect = transformRectBounds({ x: -2, y: -2, w: w + 4, h: h + 4 }, invertMatrix(matrix));
  drawNode(context, view, root, { scale, textHints, strict, viewRect });
  const pixels = context.getImageData(0, 0, w, h);
  board = own;
  luminanceToAlpha(pixels, !!invert);
  const { canvas, context: target } = newLayer(w, h);
  target.putImageData(pixels, 0, 0);
  return { canvas, x, y };
}

/** Converts opaque pixels to black with their luminance as alpha. */
function luminanceToAlpha({ data }: ImageData, invert: boolean): void {
  for (let i = 0; i < data.length; i += 4) {
    const light = 0.2126 * data[i] + 0.7152 * data[i + 1] + 0.0722 * data[i + 2];
    data[i] = data[i + 1] = data[i + 2] = 0;
    data[i + 3] = invert ? 255 - light : light;
  }
}
