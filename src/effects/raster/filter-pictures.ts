import { sameItems } from '../../base/equal';
import { keepLatest } from '../../base/keep-latest';
import type { WorkControls } from '../../base/long-work';
import { sharedBounds } from '../../core/bounds/node-bounds';
import { inflateRect, rectsIntersect, transformRectBounds } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import { invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import type { DrawingAhead } from '../../core/live/settled-artwork';
import { imagesMissedBy, missImages } from '../../core/render/decoded-images';
import { drawNode } from '../../core/render/draw-node';
import type { DrawOptions } from '../../core/render/draw-options';
import { type NodePicture, pictureHook } from '../../core/render/node-pictures';
import { newLayer } from '../../core/render/offscreen-layers';
import { type FilterJob, runFilterJob } from '../../engines/filters/filter-job';
import type { PixelProcesses } from '../../engines/filters/processes';
import { artworkIdentity } from './artwork-identity';
import { beforeEffect, originalOf } from './before-effect';
import { documentRasterSettings } from './document-raster-settings';
import { filterInWorker, runOnRest, runSoon } from './filter-workers';
import { inkedBounds } from './inked-bounds';
import { isFull, type KeptPicture, keepPicture, keptPicture, sizeToShow } from './kept-pictures';

/*
 * A filter works on a picture of its whole object at the document's resolution, wherever the object is and
 * whatever part of it is in view. The canvas never waits for that: workers make the picture, first at the
 * resolution of the view and as soon as the hand rests at the document's. Until then, the last picture of the
 * object is shown. Files wait for all pictures before they are drawn. Everything else that is drawn only
 * once, such as thumbnails, makes its pictures at once, as coarse as it shows them.
 */

/** A filter to apply to an object. */
export interface FilterTask {
  type: keyof PixelProcesses;
  /** The input of the filter function. */
  settings: object;
  /** The bounds of the object without strokes and effects, along the filter's axes. */
  bounds: Rect;
  /** The direction of the axes, or null if they aren't rotated. */
  axes: Matrix | null;
  /** How far the result extends beyond the object, in points. */
  outset: number;
  seed: number;
  /** The maximum number of pixels for this filter, if it is lower than for others. */
  mostPixels?: number;
}

/** The maximum size of filtered images. Larger objects get a lower resolution. */
const MOST_PIXELS = 4_000_000;
const MOST_SIDE = 4096;

/** An image of `node` after `effect`. */
interface Wanted {
  doc: DocumentView;
  node: Node;
  effect: Effect;
  task: FilterTask;
  options: DrawOptions;
}

/**
 * The pixel grid of an object. It starts at the object's top left corner, so that the result doesn't depend
 * on its position.
 */
interface Area {
  /** Pixels per point, in this image and at the document's resolution. */
  k: number;
  finalK: number;
  ox: number;
  oy: number;
  w: number;
  h: number;
}

/** A filtered image and the artwork that it was made from. */
interface Made {
  effect: Effect;
  identity: readonly unknown[];
  picture: KeptPicture;
  area: Area;
  /** The image has the document's resolution, and so have those that it contains. */
  isWhole: boolean;
}

const made = new WeakMap<Node, Made[]>();
/** The last image on the canvas by object and effect. It stays visible until a newer one is ready. */
const latest = new Map<string, Made>();
const MOST_LATEST = 500;
/** Counts the images that the canvas had to show before they were whole. */
let unfinished = 0;

/**
 * Returns the image of a node after one of its effects. It is rendered from the node itself, not from the
 * visible part, and cached as long as the artwork is unchanged.
 */
export function filteredPicture(
  doc: DocumentView,
  shown: Node,
  effect: Effect,
  task: FilterTask,
  options: DrawOptions,
): NodePicture | null {
  const wanted = { doc, node: originalOf(shown), effect, task, options };
  const { scale = 1, strict, drafts } = options;
  const known = madeBefore(wanted);
  const least = strict || drafts ? undefined : scale;
  if (known && isSharp(known, least)) return known.shown;
  if (!drafts) {
    const input = inputOf(wanted, least);
    if (!input) return null;
    const picture = keptPicture(input.name) ?? keepResult(input, runFilterJob(input.job));
    return placed(remember(wanted, input, picture), wanted);
  }
  unfinished++;
  const title = titleOf(wanted);
  if (!known || !isSharp(known, scale)) runSoon(title, () => makeForCanvas(wanted, scale));
  runOnRest(title, () => makeForCanvas(wanted));
  const last = latest.get(title);
  return known?.shown ?? (last ? placed(last, wanted) : null);
}

/** Makes an image for a file, so that drawing it doesn't block the page. */
export async function makeAhead(
  doc: DocumentView,
  node: Node,
  effect: Effect,
  task: FilterTask,
  controls: WorkControls,
): Promise<void> {
  const wanted = { doc, node, effect, task, options: { strict: true } };
  const input = madeBefore(wanted)?.isWhole ? null : inputOf(wanted);
  if (input) remember(wanted, input, await makeBeside(input, controls));
}

/**
 * Has the canvas show an image that is sharp enough for `scale` pixels per point, or has all its pixels. A
 * worker makes it unless it is already there.
 */
async function makeForCanvas(wanted: Wanted, scale?: number): Promise<void> {
  let result: Made | null = madeBefore(wanted);
  if (!result || !isSharp(result, scale)) {
    const input = inputOf(wanted, scale);
    // The view is drawn again when a missing photo or inner image is there.
    if (!input || input.isLoading || !(input.isWhole || scale)) return;
    result = remember(wanted, input, await makeBeside(input));
  }
  const title = titleOf(wanted);
  const before = latest.get(title);
  keepLatest(latest, title, result, MOST_LATEST);
  // An object that was only moved already shows this image.
  if (before?.picture !== result.picture) pictureHook.emit('done');
}

/** The view that was drawn last. */
let lastView: Rect | null = null;

/**
 * Makes the images around a view as soon as the hand rests, as far as there is memory. Otherwise, objects
 * that come into sight would delay panning.
 */
export function lookAround(
  doc: DocumentView,
  view: Rect,
  find: (doc: DocumentView, node: Node) => readonly DrawingAhead[],
): void {
  if (view === lastView) return;
  lastView = view;
  runOnRest('around', async () => {
    const around = inflateRect(view, Math.max(view.w, view.h));
    const works: DrawingAhead[] = [];
    doc.walk(node => {
      if (node.hidden) return false;
      const bounds = node.effects?.length ? sharedBounds(doc, node, 'painted') : null;
      // The canvas itself makes the images in the view.
      if (bounds && rectsIntersect(bounds, around) && !rectsIntersect(bounds, view))
        works.unshift(...find(doc, node));
      return true;
    });
    const next = works.values();
    const makeNext = async () => {
      for (const work of next) {
        if (lastView !== view || isFull()) return;
        await work({});
      }
    };
    await Promise.all([makeNext(), makeNext()]);
  });
}

async function makeBeside(input: Input, controls?: WorkControls): Promise<KeptPicture> {
  const kept = keptPicture(input.name);
  if (kept) return kept;
  const bytes = await filterInWorker(input.job, controls);
  return keptPicture(input.name) ?? keepResult(input, bytes);
}

/** Whether an image is sharp enough for `scale` pixels per point. Without these, it has to be whole. */
function isSharp({ isWhole, area: { k, finalK } }: Made, scale?: number): boolean {
  return isWhole || (scale !== undefined && k >= Math.min(scale, finalK));
}

/** Returns an existing image of the same artwork, unless it was dropped to save memory. */
function madeBefore(wanted: Wanted): (Made & { shown: NodePicture }) | null {
  const { doc, node, effect, options } = wanted;
  const identity = artworkIdentity(doc, node, options);
  const known = made.get(node)?.find(each => each.effect === effect && sameItems(each.identity, identity));
  const shown = known && placed(known, wanted);
  return shown ? { ...known, shown } : null;
}

function remember({ node, effect }: Wanted, input: Input, picture: KeptPicture): Made {
  const { identity, area, isWhole, isLoading } = input;
  const result: Made = { effect, identity, picture, area, isWhole };
  const others = (made.get(node) ?? []).filter(each => each.effect !== effect);
  if (!isLoading) made.set(node, [...others, result]);
  return result;
}

function titleOf({ node, effect, options }: Wanted): string {
  return `${options.drafts} ${node.id} ${node.effects!.indexOf(effect)}`;
}

/** Returns an image with its position, or null if it was dropped to save memory. */
function placed({ picture, area }: Made, { task, options }: Wanted): NodePicture | null {
  const { k, ox, oy } = area;
  const { bounds, axes } = task;
  const size = sizeToShow(picture, options.strict ? 1 : (options.scale ?? 1) / k);
  if (size === undefined) return null;
  const point = 2 ** size / k;
  const matrix: Matrix = [point, 0, 0, point, bounds.x + ox / k, bounds.y + oy / k];
  return { image: picture.sizes[size]!, matrix: axes ? multiplyMatrix(axes, matrix) : matrix };
}

/** The object as its filter gets it. */
interface Input extends Pick<Made, 'identity' | 'area' | 'isWhole'> {
  job: FilterJob;
  /** Equal for equal pixels and settings. */
  name: string;
  /** A photo in it is still being decoded. */
  isLoading: boolean;
}

/** Draws the object and creates the job for its filter, with at most `scale` pixels per point. */
function inputOf({ doc, node, effect, task, options }: Wanted, scale?: number): Input | null {
  const source = beforeEffect(node, node.effects!.indexOf(effect));
  const area = areaOf(doc, source, task, scale);
  if (!area) return null;
  const { type, settings, seed, bounds, axes } = task;
  const { k, finalK, ox, oy, w, h } = area;
  const { context } = newLayer(w, h, { willReadFrequently: true });
  context.setTransform(k, 0, 0, k, -bounds.x * k - ox, -bounds.y * k - oy);
  if (axes) context.transform(...invertMatrix(axes));
  const { dimImages, overprint, repaint, strict, drafts } = options;
  const look = { dimImages, overprint, repaint, strict, drafts, scale: k, hairline: 1 / k, textHints: true };
  const before = unfinished;
  const missed = imagesMissedBy(() => drawNode(context, doc, source, look));
  missImages(missed);
  const bytes = context.getImageData(0, 0, w, h).data;
  const object = { x: -ox, y: -oy, w: bounds.w * k, h: bounds.h * k };
  const job: FilterJob = {
    type,
    settings,
    bytes,
    w,
    h,
    context: { k, finalK, ox, oy, seed, bounds: object, isPhoto: source.type === 'image' },
  };
  const place = [k, finalK, ox, oy, w, h, seed, job.context.isPhoto, object.w, object.h];
  return {
    job,
    name: [type, JSON.stringify(settings), ...place, pixelHash(bytes)].join('|'),
    identity: artworkIdentity(doc, node, options),
    area,
    isWhole: k === finalK && unfinished === before,
    isLoading: missed.loading.length > 0,
  };
}

/** Returns the pixel grid for everything that an object paints, including the margin of the filter. */
function areaOf(
  doc: DocumentView,
  source: Node,
  { bounds, axes, outset, mostPixels = MOST_PIXELS }: FilterTask,
  scale = Infinity,
): Area | null {
  const painted = inkedBounds(doc, source);
  if (!painted) return null;
  const most = documentRasterSettings(doc).resolution / 72;
  // Adds two pixels, so that every filter finds an edge.
  const along = axes ? transformRectBounds(painted, invertMatrix(axes)) : painted;
  const rect = inflateRect(along, outset + 2 / most);
  const pixels = Math.min(MOST_PIXELS, mostPixels);
  const finalK = Math.min(
    most,
    Math.sqrt(pixels / (rect.w * rect.h)),
    MOST_SIDE / rect.w,
    MOST_SIDE / rect.h,
  );
  const k = Math.min(finalK, scale);
  const ox = Math.floor((rect.x - bounds.x) * k);
  const oy = Math.floor((rect.y - bounds.y) * k);
  const w = Math.ceil((rect.x + rect.w - bounds.x) * k) - ox;
  const h = Math.ceil((rect.y + rect.h - bounds.y) * k) - oy;
  return w > 0 && h > 0 ? { k, finalK, ox, oy, w, h } : null;
}

function keepResult({ name, job: { w, h } }: Input, bytes: FilterJob['bytes']): KeptPicture {
  const { canvas, context } = newLayer(w, h);
  context.putImageData(new ImageData(bytes, w, h), 0, 0);
  return keepPicture(name, canvas);
}

/** Two hashes are combined, since collisions would show the wrong image. */
function pixelHash({ buffer }: Uint8ClampedArray): string {
  let first = 2166136261;
  let second = 2654435769;
  for (const pixel of new Uint32Array(buffer)) {
    first = Math.imul(first ^ pixel, 16777619);
    second = Math.imul(second ^ pixel, 2246822507) ^ (second >>> 13);
  }
  return `${first >>> 0}:${second >>> 0}`;
}
