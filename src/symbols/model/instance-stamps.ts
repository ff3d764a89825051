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
 * On screen, the small instances of a crowd are stamped from a picture of their artwork: a map with thousands of trees
 * keeps up with the pointer. Files, large instances and single ones are always drawn from the outlines.
 */
interface Stamps {
  /** Texts are set differently once their fonts are there. */
  epoch: number;
  /** The pictures by what they are made for; null while one in them is still on its way. */
  pictures: Map<string, Picture | null>;
}

interface Picture {
  canvas: HTMLCanvasElement;
  /** From the picture's pixels to the artwork. */
  matrix: Matrix;
}

/** So many instances are a crowd. */
const CROWD = 50;
/** The side of the largest stamped instance, in pixels. */
const LARGEST = 96;
/** With fewer outlines, drawing them is as quick. */
const FEWEST_NODES = 6;
/** Between two pixels there are pictures for so many places in each direction. */
const STEPS = 2;
/** What is turned is drawn from a picture with so many times the pixels on each side, at least. */
const FINER = 1.4;
const MOST_PICTURES = 64;

/** These mean the artwork where it stands itself, while it is edited there, and nothing in its instances. */
export const OF_EDITED_ARTWORK = { skip: undefined, repaint: null, unclipped: undefined };

const stamps = new WeakMap<LiveResult, Stamps>();

/** Stamps an instance; answers false where it is to be drawn from the outlines. */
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
      pictures.set(key, (picture = pictureOf(shared, artwork, options, own, box)));
    }
    return picture;
  });
  if (isDrawn) context.setTransform(...view);
  return isDrawn;
}

/** Answers the picture of the artwork under a matrix. */
type FindPicture = (key: string, matrix: Matrix) => Picture | null;

/** An upright instance is copied pixel by pixel, and is as sharp as its outlines. */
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

/** One that is turned or scaled comes from a finer picture, which many sizes share. */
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
  { doc }: SharedArtwork,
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
  const inside = { ...options, ...OF_EDITED_ARTWORK, viewRect: undefined, scale };
  const { loading } = imagesMissedBy(() => drawItems(context, vdoc ?? doc, items, inside, paintNode));
  return loading.length ? null : { canvas, matrix: [1, 0, 0, 1, left, top] };
}
