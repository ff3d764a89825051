/*
 * Shows gallery filters and SVG filters on single objects, groups and texts, alone and together
 * with shadows or warps. Two helpers turn the names of filters into effects, which go into the
 * `effects` lists of the nodes. The middle entry is about the order of these lists and the level
 * they stand on.
 */
import { makeEffect } from '../../src/core/live/effect-types';
import { makeGalleryEntry } from '../../src/engines/filters/gallery/gallery-stack';
import { BUILTIN_SVG_FILTERS } from '../../src/engines/filters/svg/builtin-filters';
import type { Gallery } from './gallery';
import { BLACK, BLUE, box, disc, GREEN, gradient, group, RED, words, YELLOW } from './parts';

/**
 * Several names make one effect with a stack of filters in the order given, not several effects.
 * The seed is fixed so that filters with chance in them repeat their result.
 */
const filtered = (...names: string[]) =>
  makeEffect('gallery', { stack: names.map(name => makeGalleryEntry(name)), seed: 3 })!;

const svgFilter = (name: string) => {
  // An unknown name makes `find` answer undefined, and taking `markup` from it throws. Renaming a
  // built-in filter therefore breaks the entries that ask for it.
  const { markup } = BUILTIN_SVG_FILTERS.find(each => each.name === name)!;
  return makeEffect('svgFilter', { name, markup })!;
};

/** Objects that are seen through filters. */
export const documents: Gallery = {
  'gallery-filters': () => [
    disc(35, 30, 20, { fill: gradient('radial'), effects: [filtered('stainedGlass')] }),
    box(70, 10, 40, 40, { fill: YELLOW, opacity: 0.6, effects: [filtered('spatter', 'posterEdges')] }),
    group(
      { effects: [filtered('oceanRipple'), makeEffect('dropShadow')!] },
      disc(135, 30, 15, { fill: RED }),
      disc(145, 35, 15, { fill: BLUE }),
    ),
    words('Chrome', 20, 100, { fill: BLACK, effects: [filtered('chrome')] }, { fontSize: 30 }),
  ],
  'filters-on-bent-outlines': () => {
    const bent = makeEffect('warp', { style: 'flag', bend: 0.8 })!;
    const ring = svgFilter('Outline Ring');
    // The same two kinds of effect in different arrangements: warp before filter, filter before
    // warp, and the warp on the disc with the filter on the group around it.
    return [
      disc(35, 35, 20, { fill: GREEN, effects: [bent, svgFilter('Ink Duotone')] }),
      group({ effects: [ring, bent] }, disc(85, 30, 15, { fill: BLUE }), disc(100, 35, 15, { fill: RED })),
      group({ effects: [ring] }, disc(150, 35, 18, { fill: YELLOW, effects: [bent] })),
      words('Flag', 20, 100, { fill: BLUE, effects: [bent, ring] }, { fontSize: 30 }),
    ];
  },
  'svg-filters': () => [
    disc(35, 30, 20, { fill: GREEN, effects: [svgFilter('Ink Duotone')] }),
    box(75, 12, 35, 35, { fill: RED, opacity: 0.7, effects: [svgFilter('Streak Blur')] }),
    disc(140, 30, 18, {
      fill: YELLOW,
      effects: [makeEffect('dropShadow', { x: 4, y: 4, blur: 3 })!, svgFilter('Invert Colors')],
    }),
    group(
      { effects: [svgFilter('Outline Ring')] },
      disc(40, 90, 15, { fill: BLUE }),
      disc(55, 95, 15, { fill: RED }),
    ),
    words('Glow', 90, 100, { fill: BLUE, effects: [svgFilter('Warm Glow')] }, { fontSize: 28 }),
  ],
};
