/** Number of values in a memory block. Larger planes have their own block. */
const BLOCK = 2 ** 22;
/** Maximum number of values that are kept for the next job, and how long, in milliseconds. */
const MOST = 2 ** 25;
const REST = 3000;

let blocks: Float32Array<ArrayBuffer>[] = [];
let isInJob = false;
/**
 * The number of values used by the job, the index of the current block, and the number of values used in it.
 */
let taken = 0;
let current = 0;
let used = 0;
/** Planes that the job no longer needs. */
let free: Float32Array<ArrayBuffer>[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;

/** Returns a channel filled with zeros. During a job, it is only valid until the job ends. */
export function newPlane(length: number): Float32Array<ArrayBuffer> {
  return unwrittenPlane(length).fill(0);
}

/** Returns a channel with undefined contents, for callers that write all values before reading them. */
export function unwrittenPlane(length: number): Float32Array<ArrayBuffer> {
  const again = free.findIndex(plane => plane.length === length);
  if (again >= 0) return free.splice(again, 1)[0];
  if (!isInJob || taken + length > MOST) return new Float32Array(length);
  taken += length;
  while (current < blocks.length && used + length > blocks[current].length) {
    current++;
    used = 0;
  }
  if (current === blocks.length) blocks.push(new Float32Array(Math.max(BLOCK, length)));
  used += length;
  return blocks[current].subarray(used - length, used);
}

/** Lets the current job reuse planes that are no longer needed. */
export function donePlanes(...planes: Float32Array[]): void {
  if (isInJob) free.push(...(planes as Float32Array<ArrayBuffer>[]));
}

/** Copies a channel. */
export function copyPlane(plane: Float32Array): Float32Array<ArrayBuffer> {
  const copy = unwrittenPlane(plane.length);
  copy.set(plane);
  return copy;
}

/**
 * Runs a job that reuses memory from earlier jobs, as allocating it would take longer than most filters. No
 * planes may be used after the job, not even in its result.
 */
export function reusingPlanes<T>(job: () => T): T {
  if (isInJob) return job();
  clearTimeout(timer);
  isInJob = true;
  taken = current = used = 0;
  try {
    return job();
  } finally {
    isInJob = false;
    free = [];
    timer = setTimeout(giveBack, REST);
  }
}

/** Frees memory immediately if the browser supports it, as idle workers don't collect garbage. */
function giveBack(): void {
  for (const { buffer } of blocks) (buffer as { transfer?(length: number): unknown }).transfer?.(0);
  blocks = [];
}
