import { fnv1a } from '../../../base/hash';
import type { Rect } from '../../../core/geometry/types';
import type { FilterContext } from '../filter-context';
import type { PixelPlanes } from '../pixel-planes';
import { type GalleryFilter, soundValues, type WholePicture } from './gallery-filter';
import { GALLERY_FILTERS } from './gallery-filters';

/** One use of a filter, with its values beside its name. */
export interface GalleryEntry {
  filter: string;
  hidden?: true;
  [param: string]: string | number | boolean | undefined;
}

/** Filters that an object goes through one after the other. */
export interface GalleryStack {
  stack: readonly GalleryEntry[];
  /** How much larger the object has become since the filters were chosen, and all lengths in them with it. */
  scale: number;
}

/** A filter with those of its values that are given, and the usual ones; null for a name that no filter has. */
export function makeGalleryEntry(
  filter: string,
  values: Readonly<Record<string, unknown>> | null = {},
): GalleryEntry | null {
  const known = GALLERY_FILTERS.get(filter);
  if (!known) return null;
  return { filter, ...(values?.hidden ? { hidden: true } : {}), ...soundValues(known, values ?? {}) };
}

/** Stored entries with all values sound, without those that no filter has written. */
export function soundStack(stack: unknown): GalleryEntry[] {
  const given = Array.isArray(stack) ? stack : [];
  return given.map(entry => makeGalleryEntry(String(entry?.filter), entry)).filter(entry => !!entry);
}

/** What a filter is told, without the entry's own fields. */
export function galleryValues({ filter: _, hidden: __, ...values }: GalleryEntry): Record<string, unknown> {
  return values;
}

/** The entries that do something, with their filters. */
export function visibleEntries(
  stack: readonly GalleryEntry[],
): { entry: GalleryEntry; filter: GalleryFilter }[] {
  return stack.flatMap(entry => {
    const filter = GALLERY_FILTERS.get(entry.filter);
    return filter && !entry.hidden ? [{ entry, filter }] : [];
  });
}

/** What lists call a stack: a single filter by its name. */
export function galleryLabel(stack: readonly GalleryEntry[]): string {
  const visible = visibleEntries(stack);
  return visible.length === 1 ? visible[0].filter.label : 'Effect Gallery';
}

/** How far the filters enlarge an object, in points: each finds what those before it made. */
export function galleryGrowth({ stack, scale }: GalleryStack, bounds: Rect | null): number {
  let growth = 0;
  for (const { entry, filter } of visibleEntries(stack)) {
    const [w, h] = [bounds?.w ?? 0, bounds?.h ?? 0].map(side => side / scale + 2 * growth);
    growth += filter.grow?.(soundValues(filter, entry), bounds && { x: 0, y: 0, w, h }) ?? 0;
  }
  return growth * scale;
}

/** How many rows above and below a pixel the filters look at together; infinitely many if one needs the whole picture. */
export function galleryReach({ stack, scale }: GalleryStack, k: number, picture: WholePicture): number {
  return visibleEntries(stack).reduce((sum, { entry, filter }) => {
    if (!filter.reach) return Infinity;
    return sum + filter.reach(soundValues(filter, entry), k * scale, picture);
  }, 0);
}

/** Every use of a filter has random numbers of its own, which don't depend on what else is in the stack. */
export function runGalleryStack(
  planes: PixelPlanes,
  { stack, scale }: GalleryStack,
  context: FilterContext,
): PixelPlanes {
  const uses = new Map<string, number>();
  let current = planes;
  const entries = visibleEntries(stack);
  for (const [at, { entry, filter }] of entries.entries()) {
    const use = uses.get(entry.filter) ?? 0;
    uses.set(entry.filter, use + 1);
    const seed = ((context.seed ^ fnv1a(entry.filter)) + use * 7919) & 0x7fffffff;
    const { k, finalK } = context;
    current = filter.run(current, soundValues(filter, entry), {
      ...context,
      ...{ seed, k: k * scale, finalK: finalK * scale },
    });
    context.onProgress?.((at + 1) / entries.length);
  }
  return current;
}
