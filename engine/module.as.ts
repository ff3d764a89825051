/*
 * Passes packed numbers between a host and the geometry engine. The caller fills a block from
 * `geom_alloc`, and `geom_run` copies it into `input`, validates it and picks the operation. The
 * result stays in the shared `output` until the next run resets it.
 */
import { runBoolean, runGroups, runNormalize } from './booleans.as';
import { runCutting, runOutline } from './cutting.as';
import { input, readInput } from './input.as';
import { setDrawn } from './joints.as';
import {
  CROP,
  NORMALIZE,
  OFFSET,
  OUTLINE,
  PLANE,
  SIMPLIFY,
  SLICE_EACH,
  STROKE,
  UNITE,
  UNITE_GROUPS,
} from './operations.as';
import { runPlane } from './plane.as';
import { output, setDirection } from './subpaths.as';
import { runSimplify } from './simplify.as';
import { runOffset, runStroke } from './stroke.as';

/** The interface of the module: packed numbers in, packed numbers out. */

const OK = 0;
const BAD_INPUT = 1;
const NO_ANSWER = 2;

/** Runs an operation on the numbers in `input`, writes the result to `output` and returns a status code. */
export function run(op: i32, tolerance: f64): i32 {
  output.n = 0;
  // The negated comparison also rejects a NaN tolerance.
  if (!(tolerance >= 0) || !readInput()) return BAD_INPUT;
  let done = false;
  if (op < UNITE || op > PLANE) return BAD_INPUT;
  setDirection(0);
  setDrawn(op != STROKE && op != OFFSET);
  // The branches rely on the order of the codes: 0 to 8 go here, 10 to 12 to `runCutting`.
  if (op <= CROP) done = runBoolean(op, tolerance);
  else if (op == OUTLINE) done = runOutline(tolerance);
  else if (op <= SLICE_EACH) done = runCutting(op, tolerance);
  else if (op == STROKE) done = runStroke(tolerance);
  else if (op == OFFSET) done = runOffset(tolerance);
  else if (op == SIMPLIFY) done = runSimplify();
  else if (op == NORMALIZE) done = runNormalize(tolerance);
  else if (op == UNITE_GROUPS) done = runGroups(tolerance);
  else done = runPlane(tolerance);
  return done ? OK : NO_ANSWER;
}

/**
 * Takes a count of numbers, not bytes: 3 gives 24 bytes, 0 still gives 8.
 */
export function geom_alloc(n: i32): usize {
  return heap.alloc((max(n, 1) as usize) << 3);
}

export function geom_run(op: i32, ptr: usize, n: i32, tolerance: f64): i32 {
  __collect();
  // Must precede the copy, since growing replaces `input.a`.
  input.resize(n);
  memory.copy(changetype<usize>(input.a), ptr, (n as usize) << 3);
  return run(op, tolerance);
}

/**
 * Valid only until `output` grows, so fetch it after each run.
 */
export function geom_out_ptr(): usize {
  return changetype<usize>(output.a);
}

export function geom_out_len(): i32 {
  return output.n;
}

export function geom_free(ptr: usize, _n: i32): void {
  heap.free(ptr);
}
