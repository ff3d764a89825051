/*
 * Builds one page on which library patterns fill shapes and text and paint a stroke, some over a
 * yellow band and some half transparent.
 */
import { patternPaint } from '../../src/engines/paint/pattern-definitions';
import type { Gallery } from './gallery';
import { BLACK, box, disc, GREEN, WIDTH, words, YELLOW } from './parts';

/** What is painted with patterns. */
export const documents: Gallery = {
  // The matrix after a name places the pattern inside its shape. [0.5, 0.2, -0.2, 0.5, 3, 4]
  // scales by about 0.54, the root of 0.29, turns by about 22 degrees and moves by (3, 4).
  patterns: () => [
    box(0, 0, WIDTH, 40, { fill: YELLOW }),
    box(5, 5, 50, 45, { fill: patternPaint('patlib-checks'), stroke: BLACK, opacity: 0.6 }),
    disc(90, 30, 24, { fill: patternPaint('patlib-honeycomb', [0.5, 0.2, -0.2, 0.5, 3, 4]) }),
    box(125, 8, 45, 40, { fill: patternPaint('patlib-scales', [0.7, 0, 0, 0.7, 0, 0]), stroke: GREEN }),
    disc(30, 85, 20, {
      fill: YELLOW,
      stroke: patternPaint('patlib-herringbone', [0.4, 0, 0, 0.4, 0, 0]),
      strokeWidth: 8,
    }),
    box(130, 58, 45, 14, { fill: patternPaint('patlib-herringbone', [0.3, 0, 0, 0.3, 0, 0]), opacity: 0.5 }),
    words('Dots', 60, 105, { fill: patternPaint('patlib-dots', [0.3, 0, 0, 0.3, 0, 0]) }, { fontSize: 50 }),
  ],
};
