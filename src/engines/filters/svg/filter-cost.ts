import { type FilterStep, numberIn, numbersIn, type SvgFilter } from './svg-filter';

/** The last step that reads each name. A later step may draw something else under it. */
export function lastUsesIn(steps: readonly FilterStep[]): Map<string, number> {
  const uses = new Map<string, number>();
  steps.forEach((step, at) => {
    for (const name of namesReadBy(step)) uses.set(name, at);
  });
  return uses;
}

/** The names whose images nobody needs any more after a step. */
export function namesDoneWith(
  step: FilterStep,
  at: number,
  lastUses: ReadonlyMap<string, number>,
): readonly string[] {
  const { result } = step.attrs;
  const names = result ? [...namesReadBy(step), result] : namesReadBy(step);
  return names.filter(name => (lastUses.get(name) ?? -1) <= at);
}

function namesReadBy({ attrs, children }: FilterStep): string[] {
  return [attrs.in, attrs.in2, ...children.map(child => child.attrs.in)].filter(name => !!name);
}

/** Milliseconds that a pixel takes, as measured: a step of its own, an octave of noise, a number of a table. */
const STEP = 2e-4;
const OCTAVE = 1e-4;
const TABLE_NUMBER = 1e-4;
/** The longest that a filter may take, in milliseconds, and the most pixels of all the images that it keeps at once. */
const LONGEST = 20_000;
const MOST_KEPT = 60_000_000;

/** What a filter asks of the machine. Its text may come from anybody, and nobody could open a drawing that never ends. */
export function costOfFilter({ steps }: SvgFilter): { perPixel: number; mostPixels: number } {
  const lastUses = lastUsesIn(steps);
  const named = new Set<string>();
  let perPixel = 0;
  let mostNamed = 0;
  steps.forEach((step, at) => {
    const { type, attrs, children } = step;
    perPixel += STEP * Math.max(1, children.length / 2);
    if (type === 'feTurbulence')
      perPixel += OCTAVE * Math.min(10, Math.max(0, numberIn(attrs.numOctaves, 1)));
    if (type === 'feConvolveMatrix') perPixel += TABLE_NUMBER * numbersIn(attrs.kernelMatrix).length;
    if (attrs.result) named.add(attrs.result);
    mostNamed = Math.max(mostNamed, named.size);
    for (const name of namesDoneWith(step, at, lastUses)) named.delete(name);
  });
  // Beside those with names there are the object, what a step reads and what it makes.
  return { perPixel, mostPixels: Math.min(LONGEST / perPixel, MOST_KEPT / (mostNamed + 4)) };
}
