/*
 * Checks how paints are matched to swatches: by a working link first, then by look. One test runs
 * a table of paints against the swatches of a document, and the other compares match keys
 * directly.
 */
import { expect, it } from 'vitest';
import { Document } from '../../core/document/document';
import type { Swatch } from '../../core/document/node';
import type { LinearPaint, Paint } from '../../core/document/paint-types';
import { matchingSwatchId, swatchMatchKey } from './paint';

const fade: LinearPaint = {
  type: 'linear',
  angle: 30,
  stops: [
    { offset: 0, color: '#ff0000' },
    { offset: 1, color: '#0000ff', opacity: 0.5 },
  ],
};

it('finds the swatch that a paint shows', () => {
  const doc = Document.create();
  // The order matters. `red` and `alsoRed` differ only in letter case, so a search by look stops
  // at `red`, and only a link can give `alsoRed`.
  const paints: Record<string, Paint> = {
    red: { type: 'solid', color: '#ff0000' },
    alsoRed: { type: 'solid', color: '#FF0000' },
    dots: { type: 'pattern', id: 'p1' },
    fade,
  };
  const swatches: Swatch[] = Object.entries(paints).map(([id, paint]) => ({ id, name: id, paint }));
  doc.transact('Swatches', () => doc.updateRoot({ swatches }));

  // The green paint linked to a red swatch shows that a link wins over the look, while a link to a
  // missing swatch falls back to it. Pattern transforms, gradient positions and the order of keys
  // don't count, but angle and type do.
  const cases: [Paint | null, string | null][] = [
    [null, null],
    [{ type: 'solid', color: '#00ff00', swatchId: 'alsoRed' }, 'alsoRed'],
    [{ type: 'solid', color: '#FF0000', swatchId: 'deleted' }, 'red'],
    [{ type: 'solid', color: '#ff0001' }, null],
    [{ type: 'pattern', id: 'p1', transform: [2, 0, 0, 2, 0, 0] }, 'dots'],
    [{ type: 'pattern', id: 'p2' }, null],
    [{ ...fade, x1: 1, y1: 2, x2: 3, y2: 4 }, 'fade'],
    [
      { stops: fade.stops.map(({ color, ...stop }) => ({ ...stop, color })), angle: 30, type: 'linear' },
      'fade',
    ],
    [{ ...fade, angle: 31 }, null],
    [{ ...fade, type: 'radial' }, null],
  ];
  // The paint is on both sides so that a failure shows which case it was.
  for (const [paint, id] of cases) expect([paint, matchingSwatchId(doc, paint)]).toEqual([paint, id]);
});

it('the place of a freeform color point is part of its look', () => {
  const at = (x: number): Paint => ({
    type: 'freeform',
    mode: 'points',
    points: [{ x, y: 0, color: '#000000' }],
  });
  expect(swatchMatchKey(at(0))).not.toBe(swatchMatchKey(at(1)));
});
