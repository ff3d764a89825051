/** The median time of one call in milliseconds, after one call that is not counted. */
export async function medianTime(run: () => unknown, repeats = 9): Promise<number> {
  const times = await sortedTimes(run, repeats);
  return times[times.length >> 1];
}

/** The shortest time of one call: what the call itself takes, whatever else the machine has to do. */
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

/** What the known loop takes on the machine for which fixed bounds are set. */
const USUAL_LOOP = 5;

/**
 * So many milliseconds of the machine for which bounds are set, as they are on this one now: a slow or busy machine is
 * allowed more, by what a known loop takes on it. A fast one isn't allowed less, since people see milliseconds.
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

/** Short-lived records, a sort and some arithmetic, as most of the program's work is. */
function knownLoop(): number {
  const points = Array.from({ length: 20_000 }, (_, i) => ({ x: (i * 7919) % 20_011, y: i }));
  points.sort((a, b) => a.x - b.x);
  return points.reduce((sum, { x, y }) => sum + Math.sqrt(x * x + y * y), 0);
}

/** One measured thing beside its baseline; `bound` is the ratio that it should stay below. */
export interface Ratio {
  name: string;
  ms: number;
  baseline: number;
  bound?: number;
}

/** The shortest time that a page can measure, in milliseconds: a baseline of 0 is something below that. */
const CLOCK_STEP = 0.1;

/** Prints a table of ratios. Nothing is asserted: the figures are for people to judge. */
export function report(title: string, rows: Ratio[]): void {
  const lines = rows.map(row => {
    const ratio = row.ms / (row.baseline || CLOCK_STEP);
    const bound =
      row.bound === undefined ? '' : ` (bound ${row.bound}${ratio <= row.bound ? '' : ', MISSED'})`;
    return `  ${row.name}: ${row.ms.toFixed(2)} ms, baseline ${row.baseline.toFixed(2)} ms, ratio ${ratio.toFixed(2)}${bound}`;
  });
  console.log([`# ${title}`, ...lines].join('\n'));
}
