/*
 * Registers the effect that runs a stack of gallery filters with a shared seed and scale. Stored
 * values are put in order by `normalize`, and `settings` picks out what there is to run.
 */
import { registerFilterEffect } from '../effects/pixel-effect';
import { withEffectSeed } from '../engines/distortion/noise';
import {
  type GalleryStack,
  galleryGrow,
  galleryLabel,
  soundStack,
  visibleGalleryEntries,
} from '../engines/filters/gallery/gallery-stack';

/* The effect that applies filters from the gallery. Importing this module registers it. */

registerFilterEffect<GalleryStack & { seed: number }>('gallery', {
  label: 'Effect Gallery',
  command: 'effect.gallery',
  defaults: { stack: [], seed: 0, scale: 1 },
  ranges: { seed: [0, 2 ** 31 - 1], scale: [1e-3, 1e3] },
  lengths: ['scale'],
  init: withEffectSeed,
  normalize: effect => ({
    ...effect,
    stack: soundStack(effect.stack),
    seed: Math.round(Number(effect.seed)),
  }),
  describe: ({ stack }) => galleryLabel(stack as GalleryStack['stack']),
  outset: galleryGrow,
  // Hidden entries stay in the stored stack but are left out here. If none is visible, the result
  // is null.
  settings({ stack, scale }) {
    const visible = visibleGalleryEntries(stack).map(({ entry }) => entry);
    return visible.length ? { stack: visible, scale } : null;
  },
});
