/** Planes are cut from blocks of so many values; a larger one has a block of its own. */
const BLOCK = 2 ** 22;
/** So many values are kept for the next job, at most, and for so many milliseconds. */
const MOST = 2 ** 25;
const REST = 3000;

let blocks: Float32Array<ArrayBuffer>[] = [];
let isInJob = false;
/** How many values the job has, the block that they are being cut from, and how much of that is in use. */
let taken = 0;
let current = 0;
let used = 0;
/** Planes that the job has done with. */
let free: Float32Array<ArrayBuffer>[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;

/** A channel of zeros, like `new Float32Array`. What a job asks for is gone when that ends. */
export function newPlane(length: number): Float32Array<ArrayBuffer> {
  return unwrittenPlane(length).fill(0);
}

/** The same for who writes every value before reading it: there may be anything. */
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

/** Lets the rest of a job have planes that nobody reads any more. */
export function donePlanes(...planes: Float32Array[]): void {
  if (isInJob) free.push(...(planes as Float32Array<ArrayBuffer>[]));
}

/** A channel with the same values. */
export function copyPlane(plane: Float32Array): Float32Array<ArrayBuffer> {
  const copy = unwrittenPlane(plane.length);
  copy.set(plane);
  return copy;
}

/**
 * Does a job in memory that earlier ones have used: to get as much anew takes longer than most filters do. Neither what it
 * answers nor anything else may hold a plane afterwards.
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

/** Browsers that can are told at once: a worker that rests collects no garbage. */
function giveBack(): void {
  for (const { buffer } of blocks) (buffer as { transfer?(length: number): unknown }).transfer?.(0);
  blocks = [];
}
