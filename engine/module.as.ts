import { runBoolean, runGroups, runNormalize } from './booleans.as';
import { runCutting, runOutline } from './cutting.as';
import { input, readInput } from './input.as';
import { output } from './outlines.as';
import { runSimplify } from './simplify.as';
import { runOffset, runStroke } from './stroke.as';

/** What the module offers to the page: packed numbers in, packed numbers out. */

const OK = 0;
const BAD_INPUT = 1;
const NO_ANSWER = 2;

/** Runs an operation on the numbers in `input`; the answer is in `output`. */
export function run(op: i32, tolerance: f64): i32 {
  output.n = 0;
  if (!(tolerance >= 0) || !readInput()) return BAD_INPUT;
  let done = false;
  if (op < 0) return BAD_INPUT;
  if (op <= 8) done = runBoolean(op, tolerance);
  else if (op == 9) done = runOutline(tolerance);
  else if (op <= 12) done = runCutting(op, tolerance);
  else if (op == 13) done = runStroke(tolerance);
  else if (op == 14) done = runOffset(tolerance);
  else if (op == 15) done = runSimplify();
  else if (op == 16) done = runNormalize(tolerance);
  else if (op == 17) done = runGroups(tolerance);
  else return BAD_INPUT;
  return done ? OK : NO_ANSWER;
}

export function geom_alloc(n: i32): usize {
  return heap.alloc((max(n, 1) as usize) << 3);
}

export function geom_run(op: i32, ptr: usize, n: i32, tolerance: f64): i32 {
  __collect();
  input.resize(n);
  memory.copy(input.a.dataStart, ptr, (n as usize) << 3);
  return run(op, tolerance);
}

export function geom_out_ptr(): usize {
  return output.a.dataStart;
}

export function geom_out_len(): i32 {
  return output.n;
}

export function geom_free(ptr: usize, _n: i32): void {
  heap.free(ptr);
}
