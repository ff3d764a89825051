/** Returns the median time of a call in milliseconds, after one call that isn't counted. */
export async function medianTime(run: () => unknown, repeats = 9): Promise<number> {
  const times = await sortedTimes(run, repeats);
  return times[times.length >> 1];
}

/** Returns the shortest time of a call, which depends least on what else the machine is doing. */
export async function bestTime(run: () => unknown, repeats = 25): Promise<number> {
  const [best] = await sortedTimes(run, repeats);
  return best;
}

async function sortedTimes(run: () => unknown, repeats: number): Promise<number[]> {
  await run();
  const times: number[] = [];
  for (let i = 0; i < repeats; i++) {
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  return times.sort((a, b) => a - b);
}

/** The time of the reference loop on the machine for which the bounds are set, in milliseconds. */
const USUAL_LOOP = 5;

/**
 * Scales a time to this machine's current speed, measured with a reference loop. Slow or busy machines are
 * allowed more time. Fast ones aren't allowed less, since users notice absolute times.
 */
export function onThisMachine(milliseconds: number): number {
  let best = Number.POSITIVE_INFINITY;
  for (let i = 0; i < 9; i++) {
    const start = performance.now();
    knownLoop();
    best = Math.min(best, performance.now() - start);
  }
  return milliseconds * Math.max(1, best / USUAL_LOOP);
}

/** The reference loop: short-lived objects, a sort and some arithmetic, like most of the program's work. */
function knownLoop(): number {
  const points = Array.from({ length: 20_000 }, (_, i) => ({ x: (i * 7919) % 20_011, y: i }));
  points.sort((a, b) => a.x - b.x);
  return points.reduce((sum, { x, y }) => sum + Math.sqrt(x * x + y * y), 0);
}

/** A measured time and its baseline. `bound` is the highest acceptable ratio. */
export interface Ratio {
  name: string;
  ms: number;
  baseline: number;
  bound?: number;
}

/** The shortest time that a page can measure, in milliseconds. Replaces a baseline of 0. */
const CLOCK_STEP = 0.1;

/** Prints a table of ratios. Nothing is asserted, since the results need human judgment. */
export function report(title: string, rows: Ratio[]): void {
  const lines = rows.map(row => {
    const ratio = row.ms / (row.baseline || CLOCK_STEP);
    const bound =
      row.bound === undefined ? '' : ` (bound ${row.bound}${ratio <= row.bound ? '' : ', MISSED'})`;
    return `  ${row.name}: ${row.ms.toFixed(2)} ms, baseline ${row.baseline.toFixed(2)} ms, ratio ${ratio.toFixed(2)}${bound}`;
  });
  console.log([`# ${title}`, ...lines].join('\n'));
}
