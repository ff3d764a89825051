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
 * Answers of the geometry engine for artwork that is being drawn, which can't wait for them. What takes too long for that
 * is computed in the background, and the artwork is drawn again when the answer is there.
 */

/** Larger shapes are never computed while drawing. */
const MOST_ANCHORS = 4000;
/** An object with more anchors than this whose last answer took so many milliseconds gets the next in the background. */
const FEW_ANCHORS = 100;
const SLOW = 8;
/** How many answers from the background are kept, and of how many objects the last ones. */
const MOST_KEPT = 200;
const MOST_PER_OWNER = 4;

export interface CachedGeometryOptions {
  /** In points. */
  tol?: number;
  /** Called when the final answer is still to come. */
  pending?(): void;
  /**
   * Names the object that the shapes belong to. Its last answers move along with it without being computed again, and
   * stand in for those that are still to come.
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

/** Answers from the background by their keys. */
const answers = new Map<string, Results>();
/** The newest first, by owner. */
const lastAnswers = new Map<string, Answer[]>();
/** The keys and the owners whose answers are being computed. */
const underWay = new Set<string>();

/** What the engine makes of the shapes: null when it fails, nothing as long as there is no answer. */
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
  // An object that changes all the time is asked about again when its last answer has come.
  if (!underWay.has(key) && !underWay.has(owner)) {
    // What needs more answers at once than are kept would else never have the last without losing the first.
    if (!underWay.size) dropOldest(answers);
    const names = owner ? [key, owner] : [key];
    for (const name of names) underWay.add(name);
    const settle = (results: Results): void => {
      for (const name of names) underWay.delete(name);
      makeNewest(answers, key, results);
      remember(owner, { op, tol, input, results, ms: Number.POSITIVE_INFINITY });
    };
    const options = { tol, ...(isSlow && { worker: true }) };
    const answered = runGeometry(op, shapes, params, options).then(settle, () => settle(null));
    awaitForArtwork(answered, renewProvisionalArtwork);
  }
  return last?.results ?? undefined;
}

/** The same for effects, which must not pass for done when the engine has failed. */
export function geometryForEffect(
  ...question: Parameters<typeof cachedGeometry>
): readonly GeomResult[] | undefined {
  const results = cachedGeometry(...question);
  if (results === null) throw new Error('The geometry engine has no answer');
  return results;
}

/** Names an input by two hashes over its bits, so that equal shapes share one answer. */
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

/** An earlier answer for the same shapes, wherever they were. */
function movedAnswer(before: readonly Answer[], op: number, tol: number, input: Float64Array): Results {
  for (const answer of before) {
    const move = answer.op === op && answer.tol === tol && moveBetween(answer.input, input);
    if (!move || !answer.results) continue;
    return move.x || move.y ? moveResults(answer.results, move) : answer.results;
  }
  return null;
}

/** The parameters stand first in the input, after their number. */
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
