import { ellipseAnchors } from '../../src/core/geometry/shapes';
import { makeEffect } from '../../src/effects/effect-types';
import type { Gallery } from './gallery';
import { BLUE, box, disc, GREEN, group, RED, shape, words, YELLOW } from './parts';

const effect = (type: string, params: object = {}) => ({ effects: [makeEffect(type, { ...params })!] });

/** Effects that make other outlines of the drawn ones. */
export const documents: Gallery = {
  'outline-effects': () => [
    box(10, 10, 35, 35, { fill: YELLOW, stroke: RED, ...effect('puckerBloat') }),
    disc(85, 28, 18, { fill: GREEN, ...effect('zigzag') }),
    box(125, 10, 35, 35, { fill: BLUE, ...effect('roundCorners', { radius: 12 }) }),
    group(effect('twist'), box(10, 65, 20, 40, { fill: RED }), box(32, 65, 20, 40, { fill: BLUE })),
    words('Warped', 70, 100, { fill: RED, ...effect('warp') }, { fontSize: 26, fontWeight: 700 }),
    shape(ellipseAnchors(10, 112, 4, 4), { fill: YELLOW }),
  ],
};
