import { renewProvisionalArtwork } from '../../core/live/path-effects';
import { awaitForArtwork } from '../../core/live/settled-artwork';
import {
  countShapeAnchors,
  decodeGeomOutput,
  encodeGeomInput,
  type GeomOpCode,
  type GeomResult,
  type GeomShape,
  moveBetween,
  moveResults,
} from '../../engines/geometry/geometry-codec';
import { loadedGeometryEngine, runGeometry } from '../../engines/geometry/run-geometry';

/**
 * Results of the geometry engine for drawing, which can't wait. Slow results are computed in the background,
 * then the artwork is drawn again.
 */

/** Larger shapes are always computed in the background. */
const MOST_ANCHORS = 4000;
/**
 * An object with more than `FEW_ANCHORS` is computed in the background if its last result took more than
 * `SLOW` milliseconds.
 */
const FEW_ANCHORS = 100;
const SLOW = 8;
/** While results are computed, drawing rests for this many times as long as the last redraw took. */
const REST = 4;
/** Milliseconds within which the browser begins to draw a change. */
const FRAME = 20;
/** The maximum number of cached background results and of owners, and of results per owner. */
const MOST_KEPT = 200;
const MOST_PER_OWNER = 4;

export interface CachedGeometryOptions {
  /** In points. */
  tol?: number;
  /** Called if the final result is not available yet. */
  pending?(): void;
  /**
   * The id of the object that the shapes belong to. If the object moves, its last results are moved too
   * instead of being recomputed. They are also used until new ones are available.
   */
  owner?: string;
}

type Results = readonly GeomResult[] | null;

interface Answer {
  op: number;
  tol: number;
  input: Float64Array;
  results: Results;
  ms: number;
}

/** Background results by cache key. */
const answers = new Map<string, Results>();
/** The latest results of each owner, newest first. */
const lastAnswers = new Map<string, Answer[]>();
/** The cache keys of running computations. */
const underWay = new Set<string>();
/** Whether more computations can still start together with the running ones. */
let isStarting = false;
/** Whether new results aren't drawn before all are there. */
let isDrawingResting = false;
/** Some results aren't drawn yet. */
let hasNewResults = false;

/** Returns the engine's results, null if it failed, or undefined while there is no result. */
export function cachedGeometry(
  op: GeomOpCode,
  shapes: readonly GeomShape[],
  params: readonly number[] = [],
  { tol = 0.02, pending, owner = '' }: CachedGeometryOptions = {},
): Results | undefined {
  const input = encodeGeomInput(shapes, params);
  const before = lastAnswers.get(owner) ?? [];
  const moved = movedAnswer(before, op, tol, input);
  if (moved) return moved;

  const alike = before.filter(answer => answer.op === op);
  const last = alike.find(answer => hasSameParams(answer.input, input)) ?? alike[0];
  const count = countShapeAnchors(shapes);
  const engine = loadedGeometryEngine();
  const isSlow = !!last && last.ms > SLOW && count > FEW_ANCHORS;
  if (engine && count <= MOST_ANCHORS && !isSlow) {
    const start = performance.now();
    const results = orNull(() => decodeGeomOutput(engine.runRaw(op, input, tol)));
    remember(owner, { op, tol, input, results, ms: performance.now() - start });
    return results;
  }

  const key = geometryCacheKey(op, input, tol);
  const answer = answers.get(key);
  if (answer !== undefined) {
    makeNewest(answers, key, answer);
    return answer;
  }
  pending?.();
  if (!underWay.size) {
    // Don't drop results while others are computed. Otherwise, artwork that needs more results than the limit
    // would never be complete.
    dropOldest(answers);
    isStarting = true;
    letDrawingRest();
    queueMicrotask(() => {
      isStarting = false;
    });
  }
  // All results requested in one task are computed together. Later requests are repeated after that, so that an
  // object that changes constantly doesn't pile up computations.
  if (isStarting && !underWay.has(key)) {
    underWay.add(key);
    const settle = (results: Results): void => {
      underWay.delete(key);
      makeNewest(answers, key, results);
      remember(owner, { op, tol, input, results, ms: Number.POSITIVE_INFINITY });
    };
    const options = { tol, ...(isSlow && { worker: true }) };
    const answered = runGeometry(op, shapes, params, options).then(settle, () => settle(null));
    awaitForArtwork(answered, showResults);
  }
  return last?.results ?? undefined;
}

/**
 * Draws the artwork again when all results are there, and now and then before. A redraw for each of a hundred
 * copies would take far longer than computing them.
 */
function showResults(): void {
  hasNewResults = true;
  if (underWay.size && isDrawingResting) return;
  hasNewResults = false;
  letDrawingRest();
  renewProvisionalArtwork();
}

/** Measures the drawing that begins now, and lets the next one wait accordingly. */
function letDrawingRest(): void {
  if (isDrawingResting) return;
  isDrawingResting = true;
  const start = performance.now();
  const end = () => {
    isDrawingResting = false;
    if (hasNewResults) showResults();
  };
  setTimeout(() => setTimeout(end, REST * (performance.now() - start)), FRAME);
}

/**
 * Like `cachedGeometry`, but throws an error if the engine has failed, so that the effect isn't treated as
 * applied.
 */
export function geometryForEffect(
  ...question: Parameters<typeof cachedGeometry>
): readonly GeomResult[] | undefined {
  const results = cachedGeometry(...question);
  if (results === null) throw new Error('The geometry engine has no answer');
  return results;
}

/** Returns a cache key from two hashes of the input. */
export function geometryCacheKey(op: number, input: Float64Array, tol: number): string {
  const words = new Uint32Array(input.buffer, input.byteOffset, 2 * input.length);
  let first = 2166136261 ^ op;
  let second = 2654435769 ^ Math.round(tol * 1e6);
  for (const word of words) {
    first = Math.imul(first ^ word, 16777619);
    second = Math.imul(second ^ word, 2246822507) ^ (second >>> 13);
  }
  return [op, words.length, (first >>> 0).toString(36), (second >>> 0).toString(36)].join(':');
}

/** Returns an earlier result for the same shapes, moved to their current position. */
function movedAnswer(before: readonly Answer[], op: number, tol: number, input: Float64Array): Results {
  for (const answer of before) {
    const move = answer.op === op && answer.tol === tol && moveBetween(answer.input, input);
    if (!move || !answer.results) continue;
    return move.x || move.y ? moveResults(answer.results, move) : answer.results;
  }
  return null;
}

/** The input starts with the number of parameters, followed by the parameters. */
function hasSameParams(a: Float64Array, b: Float64Array): boolean {
  return a.subarray(0, a[0] + 1).every((value, i) => value === b[i]);
}

function remember(owner: string, answer: Answer): void {
  if (!owner) return;
  const before = lastAnswers.get(owner) ?? [];
  makeNewest(lastAnswers, owner, [answer, ...before.slice(0, MOST_PER_OWNER - 1)]);
  dropOldest(lastAnswers);
}

function makeNewest<T>(map: Map<string, T>, key: string, value: T): void {
  map.delete(key);
  map.set(key, value);
}

function dropOldest(map: Map<string, unknown>): void {
  for (const oldest of map.keys()) {
    if (map.size <= MOST_KEPT) return;
    map.delete(oldest);
  }
}

function orNull<T>(run: () => T): T | null {
  try {
    return run();
  } catch {
    return null;
  }
}
