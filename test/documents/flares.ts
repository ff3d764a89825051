/*
 * Draws two lens flares with fixed seeds, so that their generated parts come out alike each time.
 */
import { createFlare } from '../../src/live/flare/create-flare';
import type { Gallery } from './gallery';
import { BLUE, box, YELLOW } from './parts';

/** What lens flares bring. */
export const documents: Gallery = {
  // The second flare has its rays off and runs from (120, 90) on the yellow box to (60, 100) on
  // bare white, so multiply meets both.
  flares: () => [
    box(0, 0, 180, 70, { fill: BLUE }),
    createFlare(
      45,
      45,
      { center: { diameter: 30, opacity: 70, brightness: 40 }, color: '#ffe066' },
      { ex: 160, ey: 20, seed: 7 },
    ),
    box(100, 80, 70, 30, { fill: YELLOW }),
    createFlare(
      120,
      90,
      {
        center: { diameter: 40, opacity: 50, brightness: 30 },
        rays: { on: false, number: 0, longest: 100, fuzziness: 0 },
      },
      { ex: 60, ey: 100, seed: 3, opacity: 0.7, blendMode: 'multiply' },
    ),
  ],
};
