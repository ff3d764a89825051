import { boundsVersion, sharedBounds } from '../../core/bounds/node-bounds';
import { transformRectBounds } from '../../core/bounds/rects';
import { multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { LiveResult } from '../../core/live/generate-live';
import { imagesMissedBy } from '../../core/render/decoded-images';
import { contextMatrix } from '../../core/render/device-rect';
import { drawItems } from '../../core/render/draw-items';
import { paintNode } from '../../core/render/draw-node';
import type { DrawOptions } from '../../core/render/draw-options';
import { newLayer, type OffscreenLayer } from '../../core/render/offscreen-layers';
import type { SharedArtwork } from './shared-artwork';

/**
 * On screen, small instances of rich artwork are stamped from a picture of it: a map with thousands of them keeps up with
 * the pointer. Files and large instances are always drawn from the outlines.
 */
interface Stamp {
  /** How often it was wanted: a picture is only worth its making for several. */
  uses: number;
  /** The pictures for places between pixels, by column and row. */
  pictures: (OffscreenLayer | undefined)[];
  /** What the artwork covers, in whole pixels around its origin. */
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The side of the largest picture, in pixels. */
const LARGEST = 96;
/** With fewer outlines, drawing them is as quick. */
const FEWEST_NODES = 6;
/** Between two pixels a picture can stand at so many places in each direction. */
const STEPS = 2;
const MOST_STAMPS = 64;

/** The stamps of a piece of artwork, for as long as its texts are set as they are. */
interface Stamps {
  epoch: number;
  byLinear: Map<string, Stamp>;
}

const stamps = new WeakMap<LiveResult, Stamps>();

/** Stamps an instance; answers false where it is to be drawn from the outlines. */
export function drawStamp(
  context: CanvasRenderingContext2D,
  shared: SharedArtwork,
  artwork: LiveResult,
  options: DrawOptions,
): boolean {
  const { strict, outline, overprint, repaint, skip, dimImages } = options;
  if (strict || outline || overprint || repaint || skip?.size || dimImages) return false;
  if (artwork.error || artwork.extra.size < FEWEST_NODES) return false;
  const matrix = multiplyMatrix(contextMatrix(context), shared.matrix);
  const stamp = stampFor(artwork, shared, matrix);
  if (!stamp || ++stamp.uses < 3) return false;
  const [x, y] = [Math.round(matrix[4] * STEPS), Math.round(matrix[5] * STEPS)];
  const [column, row] = [((x % STEPS) + STEPS) % STEPS, ((y % STEPS) + STEPS) % STEPS];
  const place = row * STEPS + column;
  const [a, b, c, d] = matrix;
  const placed: Matrix = [a, b, c, d, column / STEPS - stamp.left, row / STEPS - stamp.top];
  stamp.pictures[place] ??= pictureOf(stamp, shared, artwork, options, placed);
  const picture = stamp.pictures[place];
  if (!picture) return false;
  context.resetTransform();
  context.drawImage(picture.canvas, (x - column) / STEPS + stamp.left, (y - row) / STEPS + stamp.top);
  // Whoever called saved the context.
  return true;
}

function stampFor(artwork: LiveResult, shared: SharedArtwork, matrix: Matrix): Stamp | null {
  const epoch = boundsVersion();
  let all = stamps.get(artwork);
  if (all?.epoch !== epoch) stamps.set(artwork, (all = { epoch, byLinear: new Map() }));
  const known = all.byLinear;
  const [a, b, c, d] = matrix;
  const linear = `${a.toFixed(5)} ${b.toFixed(5)} ${c.toFixed(5)} ${d.toFixed(5)}`;
  const before = known.get(linear);
  if (before) return before.width > LARGEST || before.height > LARGEST ? null : before;
  const bounds = sharedBounds(shared.doc, shared.standIn, 'painted');
  if (!bounds) return null;
  const box = transformRectBounds(bounds, [a, b, c, d, 0, 0]);
  const [left, top] = [Math.floor(box.x) - 1, Math.floor(box.y) - 1];
  const width = Math.ceil(box.x + box.w) + 2 - left;
  const height = Math.ceil(box.y + box.h) + 2 - top;
  const stamp: Stamp = { uses: 0, pictures: [], left, top, width, height };
  if (known.size >= MOST_STAMPS) known.clear();
  known.set(linear, stamp);
  return width > LARGEST || height > LARGEST ? null : stamp;
}

/** Nothing while a picture in the artwork is still on its way. */
function pictureOf(
  { width, height }: Stamp,
  shared: SharedArtwork,
  { items, vdoc }: LiveResult,
  options: DrawOptions,
  matrix: Matrix,
): OffscreenLayer | undefined {
  const layer = newLayer(width, height);
  layer.context.setTransform(...matrix);
  const inside = { ...options, viewRect: undefined };
  const { loading } = imagesMissedBy(() =>
    drawItems(layer.context, vdoc ?? shared.doc, items, inside, paintNode),
  );
  return loading.length ? undefined : layer;
}
