import { keepLatest } from '../../base/keep-latest';
import { inflateRect, transformRectBounds } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import { invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import { recordsBelow, sameValues } from '../../core/live/generate-live';
import { decodedImage, imagesMissedBy, missImages } from '../../core/render/decoded-images';
import { drawNode } from '../../core/render/draw-node';
import type { DrawOptions } from '../../core/render/draw-options';
import { type NodePicture, picturesNode, pictureWithEffects } from '../../core/render/node-pictures';
import { newLayer } from '../../core/render/offscreen-layers';
import { activeRasterEffects } from '../../core/render/raster-effects';
import { type FilterJob, runFilterJob } from '../../engines/filters/filter-job';
import type { PixelProcesses } from '../../engines/filters/processes';
import type { FilterStep } from '../../engines/filters/svg/svg-filter';
import { artworkIdentity } from './artwork-identity';
import { beforeEffect } from './before-effect';
import { documentRasterSettings } from './document-raster-settings';
import { beginSoon, type Finish, finishLater, wasGivenUp } from './finish-pictures';
import { inkedBounds } from './inked-bounds';
import {
  hasRoomFor,
  holdPicture,
  type KeptPicture,
  keepPicture,
  keptPicture,
  sizeToShow,
} from './kept-pictures';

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
  cost?: FilterCost;
}

export interface FilterCost {
  /** The estimated time per pixel, in milliseconds. */
  perPixel: number;
  /** The maximum image size for this filter, in pixels. */
  mostPixels: number;
}

/** The maximum size of filtered images. Larger objects get a lower resolution. */
const MOST_PIXELS = 4_000_000;
const MOST_SIDE = 4096;
/** If new images take longer than this in one view, some are first rendered as drafts. In milliseconds. */
const QUICK = 45;
/** Below this time, a draft isn't worthwhile. In milliseconds. */
const NOTHING = 2;
/** The assumed time per pixel until it has been measured, in milliseconds. */
const USUAL_COST = 4e-4;
/** The minimum number of pixels for a reliable measurement. */
const ENOUGH = 100_000;
/** The minimum scale of drafts, unless they would still take longer than `LONGEST_DRAFT` milliseconds. */
const ROUGHEST = 0.25;
const LONGEST_DRAFT = 250;

/**
 * The pixel grid of an object. It starts at the object's top left corner, so that the result doesn't depend
 * on its position.
 */
interface Area {
  k: number;
  ox: number;
  oy: number;
  w: number;
  h: number;
}

/** A filtered image and the artwork that it was made from. */
interface Made {
  effect: Effect;
  identity: readonly unknown[];
  /** Null while a worker creates the first image. */
  picture: KeptPicture | null;
  area: Area;
  isDraft: boolean;
  /** Creates the first draft in a worker while an older image is shown. */
  begin?: Finish;
  /** Replaces a draft with the final image. Also used for images that contain this one. */
  finish?: Finish;
}

const made = new WeakMap<Node, Made[]>();
/** The last image shown for each effect, by object id. It stays visible until a newer one is ready. */
const latest = new Map<string, Pick<Made, 'picture' | 'area'>>();
const MOST_LATEST = 500;
/** The result becomes part of another object's image, which can have its own filters. */
const PART = 'part';
/** Nothing is drawn. Only finds the filters that would take long. */
const AHEAD = 'ahead';
/** Like `PART`, for exported files: slow filters are skipped until they are finished. */
const PART_AHEAD = 'part ahead';
/** The unfinished drafts of the current drawing. */
let roughParts: Finish[] = [];
const costs = new Map<string, number>();

/** The time spent on new images in the current frame, in milliseconds. */
let spent = 0;

/**
 * Returns the image of a node after one of its effects. It is rendered from the node itself, not from the
 * visible part, and cached as long as the artwork is unchanged.
 */
export function filteredPicture(
  doc: DocumentView,
  node: Node,
  effect: Effect,
  task: FilterTask,
  options: DrawOptions,
): NodePicture | null {
  const identity = artworkIdentity(doc, node, options);
  const known = made.get(node)?.find(each => each.effect === effect && sameValues(each.identity, identity));
  const { scale = 1 } = options;
  const isOnCanvas = options.drafts === 'canvas';
  const title = `${options.drafts} ${node.id} ${node.effects!.indexOf(effect)}`;
  if (isOnCanvas && wasGivenUp(known?.begin)) beginSoon(title, known.begin);
  if (isOnCanvas && wasGivenUp(known?.finish)) finishLater(title, known.finish);
  const shown = known && placed(known, task, scale, options);
  if (shown) {
    if (known.finish && options.drafts === PART) roughParts.push(known.finish);
    return shown;
  }
  if (known && !known.picture && isOnCanvas) return null;
  const earlier = latest.get(title);
  const stays = earlier && placed({ ...earlier, effect, identity, isDraft: true }, task, scale, options);
  // The view is redrawn when the photo has loaded.
  if (isOnCanvas && awaitsPhoto(doc, node)) return stays ?? null;
  const source = beforeEffect(node, node.effects!.indexOf(effect));
  const area = areaOf(doc, source, task);
  if (!area) return null;
  const cost = (costs.get(costName(task)) ?? usualCost(task)) * area.w * area.h;
  const finish: Finish = async run => {
    let whole = jobFor(doc, source, task, area, area.k, options);
    if (whole.parts.length) {
      for (const finishPart of whole.parts) await finishPart(run);
      whole = jobFor(doc, source, task, area, area.k, { ...options, drafts: PART });
    }
    const { job, name, isComplete, parts } = whole;
    // The artwork may have changed since the image was requested.
    const drawn = isComplete ? artworkIdentity(doc, node, options) : [{}];
    const picture = await pictureBeside(job, name, run);
    if (options.strict) holdPicture(picture);
    remember(node, { effect, identity: drawn, picture, area, isDraft: parts.length > 0 });
  };
  const isAhead = options.drafts === AHEAD;
  if ((isAhead || options.drafts === PART_AHEAD) && cost > QUICK) {
    if (hasRoomFor(area.w * area.h, !!options.strict)) roughParts.push(finish);
    return null;
  }
  if (isAhead) return null;
  const roughest = Math.min(ROUGHEST, Math.sqrt(LONGEST_DRAFT / cost));
  // If many objects become visible at once, or a filter runs for the first time, objects are shown without it
  // until a worker has created drafts. Otherwise the frame would be delayed.
  if (isOnCanvas && (spent > QUICK || (cost > NOTHING && !costs.has(costName(task))))) {
    const roughArea = areaOf(doc, source, task, area.k * (cost > QUICK ? roughest : 1))!;
    const begin: Finish = async run => {
      const { job, name } = jobFor(doc, source, task, roughArea, area.k, options);
      const drawn = artworkIdentity(doc, node, options);
      const picture = await pictureBeside(job, name, run);
      if (made.get(node)?.includes(pending))
        remember(node, { effect, identity: drawn, picture, area: roughArea, isDraft: true, finish });
    };
    const pending: Made = {
      ...(stays ? earlier! : { picture: null, area }),
      ...{ effect, identity, isDraft: true, begin, finish },
    };
    remember(node, pending);
    beginSoon(title, begin);
    finishLater(title, finish);
    return stays ?? null;
  }
  const left = options.drafts ? Math.max(NOTHING, QUICK - spent) : QUICK;
  // Callers that draw only once, such as thumbnails, get at least the displayed resolution.
  const least = Math.max(roughest, Math.sqrt(left / cost), options.drafts ? 0 : scale / area.k);
  const isSmaller = !options.strict && cost > left && least < 1;
  const shownArea = isSmaller ? areaOf(doc, source, task, area.k * least)! : area;
  const start = performance.now();
  const { picture, isComplete, parts } = makePicture(doc, source, task, shownArea, area.k, options);
  spend(performance.now() - start);
  const isDraft = isSmaller || parts.length > 0;
  const result: Made = {
    ...{ effect, identity: isComplete ? identity : [{}], picture, area: shownArea, isDraft },
    finish: isDraft ? finish : undefined,
  };
  remember(node, result);
  if (isDraft && options.drafts === PART) roughParts.push(finish);
  else if (isDraft && options.drafts) finishLater(title, finish);
  return placed(result, task, scale, options);
}

/** Whether a photo within a node is still being decoded. */
function awaitsPhoto(doc: DocumentView, node: Node): boolean {
  const { loading } = imagesMissedBy(() => {
    for (const record of [node, ...recordsBelow(doc, node)])
      if (record.type === 'image' && !record.hidden) decodedImage(doc, record.asset);
  });
  return loading.length > 0;
}

/** Images being created by workers, by name. */
const inWork = new Map<string, Promise<KeptPicture>>();

/** Creates an image in a worker. Concurrent requests for the same image share one job. */
async function pictureBeside(
  job: FilterJob,
  name: string,
  run: (job: FilterJob) => Promise<FilterJob['bytes']>,
): Promise<KeptPicture> {
  // The running job may have been canceled, in which case it starts again.
  while (inWork.has(name)) await inWork.get(name)!.catch(() => {});
  const kept = keptPicture(name);
  if (kept) return kept;
  const work = run(job).then(bytes => keepPicture(name, pictureOf(job, bytes)));
  inWork.set(name, work);
  try {
    return await work;
  } finally {
    inWork.delete(name);
  }
}

/** Returns the slow filters of a node as jobs for workers. Doesn't draw the node. */
export function slowPictures(doc: DocumentView, node: Node, options: DrawOptions): readonly Finish[] {
  const effects = activeRasterEffects(node);
  if (!effects?.some(picturesNode)) return [];
  return collectParts(() => pictureWithEffects(doc, node, effects, { ...options, drafts: AHEAD })).parts;
}

/** Runs a drawing function and returns the unfinished drafts along with its result. */
function collectParts<T>(draw: () => T): { result: T; parts: readonly Finish[] } {
  const around = roughParts;
  const parts: Finish[] = [];
  roughParts = parts;
  try {
    return { result: draw(), parts };
  } finally {
    roughParts = around;
  }
}

/** A view is drawn synchronously, so the count is reset in the next microtask. */
function spend(time: number): void {
  if (!spent) queueMicrotask(() => void (spent = 0));
  spent += time;
}

function remember(node: Node, result: Made): void {
  const others = (made.get(node) ?? []).filter(({ effect }) => effect !== result.effect);
  made.set(node, [...others, result]);
  if (!result.picture) return;
  const title = `canvas ${node.id} ${node.effects!.indexOf(result.effect)}`;
  keepLatest(latest, title, { picture: result.picture, area: result.area }, MOST_LATEST);
}

/** Returns the image with its position, or null if its quality is too low for the current drawing. */
function placed(
  { picture, area: { k, ox, oy }, isDraft }: Made,
  { bounds, axes }: FilterTask,
  scale: number,
  { strict, drafts }: DrawOptions,
): NodePicture | null {
  if (!picture || (isDraft && (strict || (!drafts && k < scale)))) return null;
  const size = sizeToShow(picture, strict ? 1 : scale / k);
  if (size === undefined) return null;
  const point = 2 ** size / k;
  const matrix: Matrix = [point, 0, 0, point, bounds.x + ox / k, bounds.y + oy / k];
  return { image: picture.sizes[size]!, matrix: axes ? multiplyMatrix(axes, matrix) : matrix };
}

/** Returns the pixel grid for everything that an object paints, including the margin of the filter. */
function areaOf(
  doc: DocumentView,
  source: Node,
  { bounds, axes, outset, cost }: FilterTask,
  wanted?: number,
): Area | null {
  const painted = inkedBounds(doc, source);
  if (!painted) return null;
  const most = documentRasterSettings(doc).resolution / 72;
  // Adds two pixels, so that every filter finds an edge.
  const along = axes ? transformRectBounds(painted, invertMatrix(axes)) : painted;
  const rect = inflateRect(along, outset + 2 / most);
  const pixels = Math.min(MOST_PIXELS, cost?.mostPixels ?? Infinity);
  const k =
    wanted ?? Math.min(most, Math.sqrt(pixels / (rect.w * rect.h)), MOST_SIDE / rect.w, MOST_SIDE / rect.h);
  const ox = Math.floor((rect.x - bounds.x) * k);
  const oy = Math.floor((rect.y - bounds.y) * k);
  const w = Math.ceil((rect.x + rect.w - bounds.x) * k) - ox;
  const h = Math.ceil((rect.y + rect.h - bounds.y) * k) - oy;
  return w > 0 && h > 0 ? { k, ox, oy, w, h } : null;
}

function makePicture(
  doc: DocumentView,
  source: Node,
  task: FilterTask,
  area: Area,
  finalK: number,
  options: DrawOptions,
): { picture: KeptPicture; isComplete: boolean; parts: readonly Finish[] } {
  const { job, name, ...state } = jobFor(doc, source, task, area, finalK, options);
  const kept = keptPicture(name);
  if (kept) return { picture: kept, ...state };
  const start = performance.now();
  const bytes = runFilterJob(job);
  learnCost(task, area, performance.now() - start);
  return { picture: keepPicture(name, pictureOf(job, bytes)), ...state };
}

function learnCost(task: FilterTask, { w, h }: Area, time: number): void {
  const name = costName(task);
  const usual = costs.get(name);
  const cost = time / (w * h);
  // The first run is slower, since the code isn't compiled yet.
  if (usual === undefined) costs.set(name, Math.min(cost, 2 * usualCost(task)));
  // Small images are unreliable for measurements, unless they were faster than expected.
  else if (w * h > ENOUGH || cost < usual) costs.set(name, (usual + cost) / 2);
}

/** Draws the object and creates the job for its filter. */
function jobFor(
  doc: DocumentView,
  source: Node,
  { type, settings, seed, bounds, axes }: FilterTask,
  { k, ox, oy, w, h }: Area,
  finalK: number,
  { dimImages, overprint, repaint, strict, drafts }: DrawOptions,
): { job: FilterJob; name: string; isComplete: boolean; parts: readonly Finish[] } {
  const { context } = newLayer(w, h, { willReadFrequently: true });
  context.setTransform(k, 0, 0, k, -bounds.x * k - ox, -bounds.y * k - oy);
  if (axes) context.transform(...invertMatrix(axes));
  const look = { dimImages, overprint, repaint, strict, scale: k, hairline: 1 / k, textHints: true };
  const inner = { ...look, drafts: strict && drafts === AHEAD ? PART_AHEAD : PART };
  const { result: missed, parts } = collectParts(() =>
    imagesMissedBy(() => drawNode(context, doc, source, inner)),
  );
  missImages(missed);
  const bytes = context.getImageData(0, 0, w, h).data;
  const object = { x: -ox, y: -oy, w: bounds.w * k, h: bounds.h * k };
  const job: FilterJob = {
    ...{ type, settings, bytes, w, h },
    context: { k, finalK, ox, oy, seed, bounds: object, isPhoto: source.type === 'image' },
  };
  const place = [k, finalK, ox, oy, w, h, seed, job.context.isPhoto, object.w, object.h];
  const name = [type, JSON.stringify(settings), ...place, hashPixels(bytes)].join('|');
  return { job, name, isComplete: !missed.loading.length, parts };
}

function pictureOf({ w, h }: FilterJob, bytes: FilterJob['bytes']): HTMLCanvasElement {
  const { canvas, context } = newLayer(w, h);
  context.putImageData(new ImageData(bytes, w, h), 0, 0);
  return canvas;
}

/** Returns a key for filters with a similar time per pixel, regardless of their settings. */
function costName({ type, settings }: FilterTask): string {
  const { stack, filter } = settings as { stack?: { filter: string }[]; filter?: { steps: FilterStep[] } };
  const steps = filter?.steps.map(step => step.type) ?? [];
  return [type, ...(stack ?? []).map(entry => entry.filter), ...steps].join();
}

function usualCost({ cost }: FilterTask): number {
  return cost?.perPixel ?? USUAL_COST;
}

/** Two hashes are combined, since collisions would show the wrong image. */
function hashPixels({ buffer }: Uint8ClampedArray): string {
  let first = 2166136261;
  let second = 2654435769;
  for (const pixel of new Uint32Array(buffer)) {
    first = Math.imul(first ^ pixel, 16777619);
    second = Math.imul(second ^ pixel, 2246822507) ^ (second >>> 13);
  }
  return `${first >>> 0}:${second >>> 0}`;
}
