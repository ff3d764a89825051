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

/** The brightness of a mask as the alpha of a bitmap, and where that lies on the bitmap that is masked. */
export interface MaskPicture {
  canvas: HTMLCanvasElement;
  x: number;
  y: number;
}

/** A picture that is kept, with all that decides how it looks. */
interface KeptPicture extends MaskPicture {
  /** From the artwork of the mask to the pixels. */
  matrix: Matrix;
  clip: boolean | undefined;
  invert: boolean | undefined;
  view: DocumentView;
  root: RootRecord;
  epoch: number;
  dependences: readonly Dependence[];
}

/** How many pixels more than needed are drawn of a mask that reaches beyond the view, for when the view is moved. */
const AHEAD = 384;
/** The memory that kept pictures may take. */
const MOST_BYTES = 128 * 2 ** 20;
/** Copies of an object have their masks in common, but may lie on other parts of a pixel. */
const PICTURES_OF_ART = 8;

const kept = new WeakMap<Subtree, readonly KeptPicture[]>();
const bitmaps = new KeptBitmaps(MOST_BYTES);

/**
 * The mask of a node for a part of a bitmap on which the document is drawn with a matrix. One picture serves for as long
 * as the mask is only moved by whole pixels, which is what happens when the view is.
 */
export function maskPicture(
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
  // A file is drawn once.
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
  // Once the missing pictures have come, the mask looks different.
  if (!drawn || loading.length || broken) return drawn;
  const picture: KeptPicture = {
    ...(drawn as MaskPicture),
    ...{ matrix: placed, clip: mask.clip, invert: mask.invert },
    ...{ view: art.view, root: doc.root, epoch: boundsVersion() },
    dependences: dependencesOf(art.view, art.root),
  };
  for (const { canvas } of known.slice(PICTURES_OF_ART - 1)) bitmaps.forget(canvas);
  kept.set(mask.art, [picture, ...known.slice(0, PICTURES_OF_ART - 1)]);
  bitmaps.keep(picture.canvas);
  return picture;
}

/** Whether a picture still shows the mask, maybe at another place. */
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

/** The picture where the mask is now, if it reaches that far. */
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

/** All of the node where it isn't much more than what is seen of it, else some pixels more on every side. */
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

/** Bitmaps to read from lie in the main memory; one is kept for the next mask. */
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

/** Turns opaque pixels black, and as opaque as they were bright. */
function luminanceToAlpha({ data }: ImageData, invert: boolean): void {
  for (let i = 0; i < data.length; i += 4) {
    const light = 0.2126 * data[i] + 0.7152 * data[i + 1] + 0.0722 * data[i + 2];
    data[i] = data[i + 1] = data[i + 2] = 0;
    data[i + 3] = invert ? 255 - light : light;
  }
}
