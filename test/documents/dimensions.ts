/*
 * Lays linear, radial and angular dimensions over a box and a disc, as one picture.
 */
import { createDimension } from '../../src/live/dimension/create-dimension';
import type { Gallery } from './gallery';
import { BLUE, box, disc, YELLOW } from './parts';

/** What dimensions bring. */
export const documents: Gallery = {
  // The measured points repeat the numbers of the shapes by hand: the box runs from x 20 to 80
  // with its top at y 40, so the first dimension spans 60. Whoever moves a shape must move its
  // points too.
  dimensions: () => [
    box(20, 40, 60, 30, { fill: YELLOW }),
    disc(130, 45, 20, { fill: BLUE }),
    createDimension('linear', { p1: { x: 20, y: 40 }, p2: { x: 80, y: 40 } }, { at: { x: 50, y: 22 } }),
    createDimension(
      'linear',
      { p1: { x: 80, y: 40 }, p2: { x: 80, y: 70 } },
      { at: { x: 95, y: 55 }, dim: { ends: 'tick', labelOrientation: 'horizontal', precision: 0 } },
    ),
    createDimension(
      'radial',
      { p1: { x: 130, y: 45 }, p2: { x: 150, y: 45 } },
      { orient: 'diameter', dim: { ends: 'dot', precision: 0, lineColor: '#e03131' } },
    ),
    createDimension(
      'angular',
      { vertex: { x: 30, y: 110 }, p1: { x: 100, y: 110 }, p2: { x: 80, y: 80 } },
      { at: { x: 85, y: 100 }, dim: { labelPosition: 'center', ends: 'open', precision: 0 } },
    ),
  ],
};
