/*
 * Registers the lighting effect with its ranges, dialog and drawing, which is passed to a
 * separately loaded module.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { isFiniteNumber } from '../../base/numbers';
import { registerPixelEffect } from '../../effects/pixel-effect';
import { type Lighting, MOCKUP_LIGHTING_DEFAULTS } from './lighting-options';

const lighting = artworkModule(() => import('./draw-lighting'));

/* The effect that applies the light of a photo to artwork. Importing this module registers it. */

registerPixelEffect<Lighting>('mockupLighting', {
  label: 'Mockup Lighting',
  command: 'effect.mockupLighting',
  defaults: MOCKUP_LIGHTING_DEFAULTS,
  ranges: { strength: [0, 1], displace: [0, 50] },
  lengths: ['displace'],
  isOnly: true,
  // The level divides the brightness when pixels are lit, so 0 must not get through. A level of 0
  // or 1.2 is dropped, and the brightness is measured instead.
  normalize: (clean, { level }) =>
    isFiniteNumber(level) && level > 0 && level <= 1 ? { ...clean, level } : clean,
  describe: ({ strength }) => `Mockup Lighting: ${Math.round(100 * Number(strength))}%`,
  openDialog(app) {
    app.openPanel('mockup');
    return false;
  },
  // Brightness differs from the level by at most 1, so no pixel shifts further than displace along
  // either axis.
  outset: ({ displace }) => displace,
  draw: (...drawing) => now(lighting)?.drawMockupLighting(...drawing),
});
