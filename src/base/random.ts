/** Returns a generator of repeatable random numbers in [0, 1) for an integer seed (mulberry32). */
export function seededRandom(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let t = state;
    t = Math.imul(t ^ (t >>> 15), t | 1);
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61);
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
}

/** Returns a seed for the random numbers of a new object. */
export function randomSeed(): number {
  return Math.floor(Math.random() * 2147483647);
}

/** Returns six random letters and digits, for ids that only have to be unique on one page. */
export function randomToken(): string {
  return Math.random().toString(36).slice(2, 8).padEnd(6, '0');
}
