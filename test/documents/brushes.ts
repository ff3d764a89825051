/*
 * Builds drawings whose strokes are brushes or vary in width, for tests that go through the
 * gallery. `wave` and `zigzag` supply a smooth and a cornered path, so that strokes meet both
 * curves and sharp turns. The entries are functions, so nodes are made anew at each call.
 */
import { makeAnchor } from '../../src/core/geometry/curves';
import { lineAnchors, starAnchors } from '../../src/core/geometry/shapes';
import type { Anchor } from '../../src/core/geometry/types';
import type { Gallery } from './gallery';
import { BLACK, BLUE, box, disc, GREEN, gradient, RED, shape, solid, YELLOW } from './parts';

/**
 * Three anchors across the width. For `wave(10, 18)` the middle one is at 45, 18, halfway between
 * its handles at 33.3, 33 and 56.7, 3, so the curve passes through it without a corner.
 */
const wave = (x: number, y: number, w = 70): Anchor[] => [
  makeAnchor(x, y, x, y, x + w / 4, y - 20),
  makeAnchor(x + w / 2, y, x + w / 3, y + 15, x + (2 * w) / 3, y - 15),
  makeAnchor(x + w, y, x + (3 * w) / 4, y + 20),
];
/**
 * Four corners, 20 apart: `zigzag(12, 45)` starts at 12, 53 and goes on to 32, 33.
 */
const zigzag = (x: number, y: number) => [0, 1, 2, 3].map(i => makeAnchor(x + 20 * i, y + (i % 2 ? -12 : 8)));
/**
 * `more` comes last, so it can replace the blue stroke. A fill has to be set after spreading the
 * result, which brings `fill: null`.
 */
const brushed = (id: string, more = {}) => ({ fill: null, stroke: BLUE, brush: { id, seed: 3 }, ...more });

/** Strokes that are drawn as artwork of their own. */
export const documents: Gallery = {
  brushes: () => [
    shape(wave(10, 18), brushed('def.basic', { strokeWidth: 3, stroke: gradient('linear') }), false),
    shape(wave(100, 18), brushed('lib.cal.broad-nib', { strokeWidth: 1, opacity: 0.5 }), false),
    shape(zigzag(12, 45), brushed('lib.art.dry-ink', { strokeWidth: 0.7 }), false),
    shape(wave(100, 45), brushed('lib.arrow.fletched', { stroke: RED }), false),
    box(15, 68, 45, 40, { ...brushed('lib.pattern.dot-frame', { strokeWidth: 0.8 }), fill: YELLOW }),
    disc(90, 88, 18, brushed('lib.scatter.leaves', { stroke: GREEN, strokeWidth: 0.6 })),
    shape(wave(120, 75, 50), brushed('lib.bristle.dry-fan', { stroke: BLACK }), false),
    shape(zigzag(115, 105), brushed('lib.art.ribbon', { blendMode: 'multiply', stroke: RED }), false),
  ],
  'varying-widths': () => {
    // The sides are unequal in the middle, 1.6 against 0.4, which shows whether left and right get
    // mixed up.
    const keel = [
      { t: 0, l: 0, r: 0 },
      { t: 0.5, l: 1.6, r: 0.4 },
      { t: 1, l: 0, r: 0 },
    ];
    // Two entries share the position 0.5, so the width drops at once instead of tapering.
    const step = [
      { t: 0, l: 1, r: 1 },
      { t: 0.5, l: 1, r: 1 },
      { t: 0.5, l: 0.3, r: 0.3 },
      { t: 1, l: 0.3, r: 0.3 },
    ];
    const wide = { fill: null, stroke: BLUE, strokeWidth: 10 };
    // What follows `...wide` replaces its values, such as the width of 10 that becomes 4 for the
    // star and the arrow.
    return [
      shape(wave(10, 25), { ...wide, widthProfile: keel, stroke: gradient('linear') }, false),
      shape(zigzag(105, 25), { ...wide, widthProfile: step, strokeJoin: 'round', opacity: 0.5 }, false),
      box(15, 50, 40, 25, { ...wide, widthProfile: keel, strokeAlign: 'outside', fill: YELLOW }),
      shape(starAnchors(90, 65, 20, 9), { ...wide, strokeWidth: 4, widthProfile: step, dash: [6, 3] }),
      shape(
        lineAnchors(125, 65, 165, 65),
        { ...wide, strokeWidth: 4, widthProfile: keel, arrowEnd: { shape: 'triangle' } },
        false,
      ),
      shape(
        wave(15, 100, 150),
        {
          fill: null,
          appearance: [
            { type: 'stroke', stroke: solid('#e03131', 0.6), strokeWidth: 9, widthProfile: keel },
            { type: 'stroke', stroke: BLACK, strokeWidth: 0.5, brush: { id: 'def.dots', seed: 1 } },
          ],
        },
        false,
      ),
    ];
  },
};
