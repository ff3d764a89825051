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

/** What a filter is to do to an object. */
export interface FilterTask {
  type: keyof PixelProcesses;
  /** All that the function behind the filter has to know. */
  settings: object;
  /** The object without strokes and effects, along the axes of the filter. */
  bounds: Rect;
  /** Where these lead on the page; null for upright ones. */
  axes: Matrix | null;
  /** How far the result reaches beyond the object, in points. */
  outset: number;
  seed: number;
  cost?: FilterCost;
}

export interface FilterCost {
  /** The milliseconds that a pixel probably takes. */
  perPixel: number;
  /** The largest picture that the filter can be let loose on. */
  mostPixels: number;
}

/** The largest picture that a filter works on; for larger objects the resolution drops. */
const MOST_PIXELS = 4_000_000;
const MOST_SIDE = 4096;
/** Where the new pictures of a view take more milliseconds than this together, it first gets some with fewer pixels. */
const QUICK = 45;
/** A draft of what takes less than this would save nothing. */
const NOTHING = 2;
/** How long a pixel takes until that is known, in milliseconds. */
const USUAL_COST = 4e-4;
/** So many pixels show how long each of them takes. */
const ENOUGH = 100_000;
/** The fewest pixels of a draft, as a share of each side, unless even that would take longer than the milliseconds below. */
const ROUGHEST = 0.25;
const LONGEST_DRAFT = 250;

/** The pixels of an object: a grid that starts at its upper left corner, so that it looks the same wherever it lies. */
interface Area {
  k: number;
  ox: number;
  oy: number;
  w: number;
  h: number;
}

/** A picture with the artwork that it was made of. */
interface Made {
  effect: Effect;
  identity: readonly unknown[];
  /** Null while a worker makes the first one. */
  picture: KeptPicture | null;
  area: Area;
  isDraft: boolean;
  /** How to make a first draft beside the page, where what is shown is older. */
  begin?: Finish;
  /** How to finish a draft, also for a picture that it is part of. */
  finish?: Finish;
}

const made = new WeakMap<Node, Made[]>();
/** What the canvas showed last of an effect, by the id of its object: that stays until there is something newer. */
const latest = new Map<string, Pick<Made, 'picture' | 'area'>>();
const MOST_LATEST = 500;
/** Says that what is drawn becomes part of another object's picture, which may have filters of its own. */
const PART = 'part';
/** Says that nothing is to be drawn: it is only to be found out what would take long. */
const AHEAD = 'ahead';
/** The same as `PART` for a picture that a file needs: what takes long is left out until it is finished. */
const PART_AHEAD = 'part ahead';
/** How to finish the drafts in what is being drawn in one of these ways. */
let roughParts: Finish[] = [];
const costs = new Map<string, number>();

/** The milliseconds that new pictures have taken since the view began to be drawn. */
let spent = 0;

/**
 * The picture of a node with an effect of its list, made of the node itself and not of what the view shows of it. It is
 * kept as long as the artwork is the same.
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
  // The view is drawn again when the photo has come.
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
    // Somebody may have gone on drawing since the picture was asked for.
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
  // Many objects that come into sight at once, or a filter that runs for the first time, would hold up the frame: they
  // are shown without it until a worker has made drafts.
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
  // Who asks but once, such as a list of layers, gets as many pixels as it shows.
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

/** Whether a picture in a node is still being decoded. */
function awaitsPhoto(doc: DocumentView, node: Node): boolean {
  const { loading } = imagesMissedBy(() => {
    for (const record of [node, ...recordsBelow(doc, node)])
      if (record.type === 'image' && !record.hidden) decodedImage(doc, record.asset);
  });
  return loading.length > 0;
}

/** The pictures that workers are making, by their names. */
const inWork = new Map<string, Promise<KeptPicture>>();

/** Has a picture made beside the page, once for all who ask for it meanwhile. */
async function pictureBeside(
  job: FilterJob,
  name: string,
  run: (job: FilterJob) => Promise<FilterJob['bytes']>,
): Promise<KeptPicture> {
  // Whoever began it may have given it up.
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

/** Finds out how to work out beside the page what of a node's picture takes long. The node isn't drawn for it. */
export function slowPictures(doc: DocumentView, node: Node, options: DrawOptions): readonly Finish[] {
  const effects = activeRasterEffects(node);
  if (!effects?.some(picturesNode)) return [];
  return collectParts(() => pictureWithEffects(doc, node, effects, { ...options, drafts: AHEAD })).parts;
}

/** Answers how to finish what is only drawn roughly meanwhile. */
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

/** A view is drawn in one go, after which the count starts anew. */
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

/** Where a picture goes; null when it isn't good enough for what is drawn. */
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

/** All that an object paints, with room for what the filter adds. */
function areaOf(
  doc: DocumentView,
  source: Node,
  { bounds, axes, outset, cost }: FilterTask,
  wanted?: number,
): Area | null {
  const painted = inkedBounds(doc, source);
  if (!painted) return null;
  const most = documentRasterSettings(doc).resolution / 72;
  // Two pixels around it, so that every filter finds an edge.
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
  // The first run is slow, since nothing of the filter has been compiled yet.
  if (usual === undefined) costs.set(name, Math.min(cost, 2 * usualCost(task)));
  // A small picture says little of large ones, unless it was quick.
  else if (w * h > ENOUGH || cost < usual) costs.set(name, (usual + cost) / 2);
}

/** Draws the object and describes what is to be done to its pixels. */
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

/** What takes about as long for each pixel, whatever its values are. */
function costName({ type, settings }: FilterTask): string {
  const { stack, filter } = settings as { stack?: { filter: string }[]; filter?: { steps: FilterStep[] } };
  const steps = filter?.steps.map(step => step.type) ?? [];
  return [type, ...(stack ?? []).map(entry => entry.filter), ...steps].join();
}

function usualCost({ cost }: FilterTask): number {
  return cost?.perPixel ?? USUAL_COST;
}

/** Two hashes over the pixels: one alone would now and then show an object as another. */
function hashPixels({ buffer }: Uint8ClampedArray): string {
  let first = 2166136261;
  let second = 2654435769;
  for (const pixel of new Uint32Array(buffer)) {
    first = Math.imul(first ^ pixel, 16777619);
    second = Math.imul(second ^ pixel, 2246822507) ^ (second >>> 13);
  }
  return `${first >>> 0}:${second >>> 0}`;
}
