/*
 * Joins the filter tables of the categories into one ordered list and derives from it the lookup
 * by key that the stack code uses to resolve its entries.
 */
import { ARTISTIC } from './artistic';
import { BLUR } from './blur';
import { DISTORT } from './distort';
import type { GalleryFilter } from './gallery-filter';
import { PIXELATE } from './pixelate';
import { SKETCH } from './sketch';
import { STROKES } from './strokes';
import { STYLIZE } from './stylize';
import { TEXTURE } from './texture';

/** The filters of the gallery by category, in display order. Documents store their keys. */
export const GALLERY_CATEGORIES: readonly {
  id: string;
  label: string;
  filters: Readonly<Record<string, GalleryFilter>>;
}[] = [
  { id: 'artistic', label: 'Artistic', filters: ARTISTIC },
  { id: 'blur', label: 'Blur', filters: BLUR },
  { id: 'strokes', label: 'Brush Strokes', filters: STROKES },
  { id: 'distort', label: 'Distort', filters: DISTORT },
  { id: 'pixelate', label: 'Pixelate', filters: PIXELATE },
  { id: 'sketch', label: 'Sketch', filters: SKETCH },
  { id: 'stylize', label: 'Stylize', filters: STYLIZE },
  { id: 'texture', label: 'Texture', filters: TEXTURE },
];

/**
 * Drops the categories, so a key must be unique across all of them: of two equal keys, the later
 * one would win here. Entries whose key is no longer in this map are discarded by `soundStack` and
 * skipped by `visibleGalleryEntries`.
 */
export const GALLERY_FILTERS: ReadonlyMap<string, GalleryFilter> = new Map(
  GALLERY_CATEGORIES.flatMap(({ filters }) => Object.entries(filters)),
);
