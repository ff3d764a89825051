import { fnv1a } from '../../../base/hash';
import type { Rect } from '../../../core/geometry/types';
import type { FilterContext } from '../filter-context';
import type { PixelPlanes } from '../pixel-planes';
import { clampFilterParams, type GalleryFilter, type WholePicture } from './gallery-filter';
import { GALLERY_FILTERS } from './gallery-filters';

/** A filter in a stack, with the values of its parameters. */
export interface GalleryEntry {
  filter: string;
  hidden?: true;
  [param: string]: string | number | boolean | undefined;
}

/** Filters that are applied to an object one after the other. */
export interface GalleryStack {
  stack: readonly GalleryEntry[];
  /** How much the object has been scaled since the filters were added. All lengths are multiplied by this. */
  scale: number;
}

/** Creates an entry with the given values and defaults for all others. Returns null for an unknown filter. */
export function makeGalleryEntry(
  filter: string,
  values: Readonly<Record<string, unknown>> | null = {},
): GalleryEntry | null {
  const known = GALLERY_FILTERS.get(filter);
  if (!known) return null;
  return { filter, ...(values?.hidden ? { hidden: true } : {}), ...clampFilterParams(known, values ?? {}) };
}

/** Returns the valid entries of a stored stack. */
export function soundStack(stack: unknown): GalleryEntry[] {
  const given = Array.isArray(stack) ? stack : [];
  return given.map(entry => makeGalleryEntry(String(entry?.filter), entry)).filter(entry => !!entry);
}

/** Returns only the parameter values of an entry. */
export function galleryEntryParams({
  filter: _,
  hidden: __,
  ...values
}: GalleryEntry): Record<string, unknown> {
  return values;
}

/** Returns the visible entries with their filters. */
export function visibleGalleryEntries(
  stack: readonly GalleryEntry[],
): { entry: GalleryEntry; filter: GalleryFilter }[] {
  return stack.flatMap(entry => {
    const filter = GALLERY_FILTERS.get(entry.filter);
    return filter && !entry.hidden ? [{ entry, filter }] : [];
  });
}

/** Returns the label of a stack, which is the name of the filter if there is only one. */
export function galleryLabel(stack: readonly GalleryEntry[]): string {
  const visible = visibleGalleryEntries(stack);
  return visible.length === 1 ? visible[0].filter.label : 'Effect Gallery';
}

/**
 * Returns how far the filters extend an object, in points. Each filter is applied to the result of the
 * previous ones.
 */
export function galleryGrow({ stack, scale }: GalleryStack, bounds: Rect | null): number {
  let growth = 0;
  for (const { entry, filter } of visibleGalleryEntries(stack)) {
    const [w, h] = [bounds?.w ?? 0, bounds?.h ?? 0].map(side => side / scale + 2 * growth);
    growth += filter.grow?.(clampFilterParams(filter, entry), bounds && { x: 0, y: 0, w, h }) ?? 0;
  }
  return growth * scale;
}

/** Returns how many rows above and below a pixel affect it, or infinity if a filter needs the whole image. */
export function galleryReach({ stack, scale }: GalleryStack, k: number, picture: WholePicture): number {
  return visibleGalleryEntries(stack).reduce((sum, { entry, filter }) => {
    if (!filter.reach) return Infinity;
    return sum + filter.reach(clampFilterParams(filter, entry), k * scale, picture);
  }, 0);
}

/**
 * Applies a stack to an image. Each entry has its own seed, which doesn't depend on the other filters in the
 * stack.
 */
export function runGalleryStack(
  planes: PixelPlanes,
  { stack, scale }: GalleryStack,
  context: FilterContext,
): PixelPlanes {
  const uses = new Map<string, number>();
  let current = planes;
  const entries = visibleGalleryEntries(stack);
  for (const [at, { entry, filter }] of entries.entries()) {
    const use = uses.get(entry.filter) ?? 0;
    uses.set(entry.filter, use + 1);
    const seed = ((context.seed ^ fnv1a(entry.filter)) + use * 7919) & 0x7fffffff;
    const { k, finalK } = context;
    current = filter.run(current, clampFilterParams(filter, entry), {
      ...context,
      seed,
      k: k * scale,
      finalK: finalK * scale,
    });
    context.onProgress?.((at + 1) / entries.length);
  }
  return current;
}
