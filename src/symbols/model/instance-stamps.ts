import { boundsVersion } from '../../core/bounds/node-bounds';
import { transformRectBounds } from '../../core/bounds/rects';
import { matrixScaleFactor, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { LiveResult } from '../../core/live/generate-live';
import { imagesMissedBy } from '../../core/render/decoded-images';
import { contextMatrix } from '../../core/render/device-rect';
import { drawItems } from '../../core/render/draw-items';
import { paintNode } from '../../core/render/draw-node';
import type { DrawOptions } from '../../core/render/draw-options';
import { newLayer } from '../../core/render/offscreen-layers';
import { onlyMoves } from '../../engines/paint/transform-paint';
import { boundsOfStandIn, type SharedArtwork } from './shared-artwork';

/**
 * Draws small instances on screen from cached bitmaps if there are many, so that a map with thousands of
 * trees stays responsive. Files, large instances and small numbers of them are always drawn as vectors.
 */
interface Stamps {
  /** The version of fonts and other bounds. Texts change when their fonts are loaded. */
  epoch: number;
  /** The bitmaps by key, or null while images in them are loading. */
  pictures: Map<string, Picture | null>;
}

interface Picture {
  canvas: HTMLCanvasElement;
  /** The offset of the bitmap. */
  matrix: Matrix;
}

/** The minimum number of similar instances to use bitmaps. */
const CROWD = 50;
/** The maximum size of an instance drawn from a bitmap, in pixels. */
const LARGEST = 96;
/** The minimum number of nodes. With fewer, drawing vectors is as fast. */
const FEWEST_NODES = 6;
/** The number of subpixel positions per pixel, in each direction, that have their own bitmap. */
const STEPS = 2;
/** The minimum resolution of bitmaps for rotated or scaled instances, relative to their size on screen. */
const FINER = 1.4;
const MOST_PICTURES = 64;

/** These options apply to artwork that is being edited, not to its instances. */
export const OF_EDITED_ARTWORK = { skip: undefined, repaint: null, unclipped: undefined };

const stamps = new WeakMap<LiveResult, Stamps>();

/** Draws an instance from a bitmap. Returns false if it has to be drawn as vectors. */
export function drawStamp(
  context: CanvasRenderingContext2D,
  shared: SharedArtwork,
  artwork: LiveResult,
  options: DrawOptions,
): boolean {
  const { strict, outline, overprint, dimImages } = options;
  if (shared.standIn.users.size < CROWD || shared.standIn.size < FEWEST_NODES) return false;
  if (strict || outline || overprint || dimImages || artwork.error) return false;
  const view = contextMatrix(context);
  const matrix = multiplyMatrix(view, shared.matrix);
  const bounds = boundsOfStandIn(shared, 'painted');
  if (!bounds || Math.max(bounds.w, bounds.h) * matrixScaleFactor(matrix) > LARGEST) return false;
  const draw = onlyMoves(shared.matrix) ? stampInPlace : stampTurned;
  const isDrawn = draw(context, matrix, (key, own) => {
    const { pictures } = stampsOf(artwork);
    let picture = pictures.get(key);
    if (picture === undefined) {
      if (pictures.size >= MOST_PICTURES) pictures.clear();
      const box = transformRectBounds(bounds, own);
      pictures.set(key, (picture = pictureOf(artwork, options, own, box)));
    }
    return picture;
  });
  if (isDrawn) context.setTransform(...view);
  return isDrawn;
}

/** Returns the bitmap of the artwork for a matrix. */
type FindPicture = (key: string, matrix: Matrix) => Picture | null;

/** Draws an unrotated instance pixel by pixel, as sharp as vectors. */
function stampInPlace(context: CanvasRenderingContext2D, matrix: Matrix, find: FindPicture): boolean {
  const [a, b, c, d, e, f] = matrix;
  const [x, y] = [Math.round(e * STEPS), Math.round(f * STEPS)];
  const [px, py] = [Math.floor(x / STEPS), Math.floor(y / STEPS)];
  const own: Matrix = [a, b, c, d, x / STEPS - px, y / STEPS - py];
  const picture = find(own.join(), own);
  if (!picture) return false;
  context.setTransform(1, 0, 0, 1, px, py);
  context.drawImage(picture.canvas, picture.matrix[4], picture.matrix[5]);
  return true;
}

/**
 * Draws a rotated or scaled instance from a bitmap with a higher resolution, which is shared by several
 * sizes.
 */
function stampTurned(context: CanvasRenderingContext2D, matrix: Matrix, find: FindPicture): boolean {
  const level = Math.ceil(2 * Math.log2(FINER * matrixScaleFactor(matrix)));
  const scale = 2 ** (level / 2);
  const picture = find(`turned ${level}`, [scale, 0, 0, scale, 0, 0]);
  if (!picture) return false;
  const [, , , , left, top] = picture.matrix;
  context.setTransform(...multiplyMatrix(matrix, [1 / scale, 0, 0, 1 / scale, left / scale, top / scale]));
  context.drawImage(picture.canvas, 0, 0);
  return true;
}

function stampsOf(artwork: LiveResult): Stamps {
  const epoch = boundsVersion();
  const known = stamps.get(artwork);
  if (known?.epoch === epoch) return known;
  const fresh: Stamps = { epoch, pictures: new Map() };
  stamps.set(artwork, fresh);
  return fresh;
}

function pictureOf(
  { items, vdoc }: LiveResult,
  options: DrawOptions,
  matrix: Matrix,
  box: { x: number; y: number; w: number; h: number },
): Picture | null {
  const [left, top] = [Math.floor(box.x) - 1, Math.floor(box.y) - 1];
  const { canvas, context } = newLayer(
    Math.ceil(box.x + box.w) + 2 - left,
    Math.ceil(box.y + box.h) + 2 - top,
  );
  const [a, b, c, d, e, f] = matrix;
  context.setTransform(a, b, c, d, e - left, f - top);
  const scale = matrixScaleFactor(matrix);
  // The bitmap is kept, so it must show filters from the beginning.
  const inside = { ...options, ...OF_EDITED_ARTWORK, viewRect: undefined, scale, drafts: undefined };
  const { loading } = imagesMissedBy(() => drawItems(context, vdoc, items, inside, paintNode));
  return loading.length ? null : { canvas, matrix: [1, 0, 0, 1, left, top] };
}
