import {
  type FilterPrimitive,
  filterNumber,
  filterNumberList,
  inputsOf,
  type ParsedSvgFilter,
} from './svg-filter';

/** Returns the index of the last step that reads each name. Names can be reused by later steps. */
export function lastUsesIn(steps: readonly FilterPrimitive[]): Map<string, number> {
  const uses = new Map<string, number>();
  steps.forEach((step, at) => {
    for (const name of namesReadBy(step)) uses.set(name, at);
  });
  return uses;
}

/** Returns the names whose images are no longer needed after a step. */
export function namesDoneWith(
  step: FilterPrimitive,
  at: number,
  lastUses: ReadonlyMap<string, number>,
): readonly string[] {
  const { result } = step.attrs;
  const names = result ? [...namesReadBy(step), result] : namesReadBy(step);
  return names.filter(name => (lastUses.get(name) ?? -1) <= at);
}

function namesReadBy(step: FilterPrimitive): string[] {
  return inputsOf(step).filter(name => name !== undefined);
}

/**
 * Measured time per pixel in milliseconds: for each step, each octave of noise, and each number of a
 * convolution matrix.
 */
const STEP = 2e-4;
const OCTAVE = 1e-4;
const TABLE_NUMBER = 1e-4;
/**
 * Maximum time of a filter in milliseconds, and maximum number of pixels in all images that it keeps at once.
 */
const LONGEST = 20_000;
const MOST_KEPT = 60_000_000;

/**
 * Returns the maximum size of images for a filter, by the time and memory that it needs. Filters can come
 * from untrusted files, and one that never ends would make a document impossible to open.
 */
export function mostPixelsOf({ steps }: ParsedSvgFilter): number {
  const lastUses = lastUsesIn(steps);
  const named = new Set<string>();
  let perPixel = 0;
  let mostNamed = 0;
  steps.forEach((step, at) => {
    const { type, attrs, children } = step;
    perPixel += STEP * Math.max(1, children.length / 2);
    if (type === 'feTurbulence')
      perPixel += OCTAVE * Math.min(10, Math.max(0, filterNumber(attrs.numOctaves, 1)));
    if (type === 'feConvolveMatrix') perPixel += TABLE_NUMBER * filterNumberList(attrs.kernelMatrix).length;
    if (attrs.result) named.add(attrs.result);
    mostNamed = Math.max(mostNamed, named.size);
    for (const name of namesDoneWith(step, at, lastUses)) named.delete(name);
  });
  // Besides the named images, there are the source, the inputs of a step and its result.
  return Math.min(LONGEST / perPixel, MOST_KEPT / (mostNamed + 4));
}
