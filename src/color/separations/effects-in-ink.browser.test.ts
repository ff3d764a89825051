import { expect, test } from 'vitest';
import { canvasPixels, SCALE } from '../../../test/documents/gallery';
import { BLACK, box, group, WIDTH } from '../../../test/documents/parts';
import { drawing, type NestedNodes } from '../../../test/fixtures/drawing';
import type { Document } from '../../core/document/document';
import type { Node, Swatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { registerVectorEffect } from '../../core/live/vector-effect';
import { registerRasterEffect } from '../../core/render/raster-effects';
import type { Press } from '../../engines/color/icc/press';
import { PROCESS_INKS } from '../../engines/color/icc/press-models';
import { inkDocument, spotDocument } from './plate-document';

/** Uses the complement of each color as inks, without black. */
const PRESS: Press = { convert: rgb => [...Array.from(rgb, light => 1 - light), 0] };
const INK: Swatch = {
  id: 'ink',
  name: 'Orange',
  spot: true,
  global: true,
  paint: { type: 'solid', color: '#ff6600' },
};
const ORANGE: Paint = { type: 'solid', color: '#ff6600', swatchId: 'ink' };
const FADING: Paint = {
  type: 'linear',
  angle: 0,
  stops: [0, 1].map(offset => ({ offset, color: '#000000' })),
};

/** Returns the amount of cyan, magenta, yellow, black and orange in the middle of the page, in percent. */
const inksOf = (...nodes: (Node | NestedNodes)[]): number[] => inksFor(PRESS, ...nodes);

function inksFor(press: Press, ...nodes: (Node | NestedNodes)[]): number[] {
  const doc = drawing(...nodes);
  doc.transact('Inks', () => doc.updateRoot({ colorMode: 'CMYK', swatches: [INK] }));
  const plates = [...PROCESS_INKS.map(ink => inkDocument(doc, ink, press)), spotDocument(doc, 'ink')];
  return plates.map(plate => {
    const { data } = canvasPixels(plate as Document);
    return Math.round((255 - data[4 * (50 * SCALE * WIDTH * SCALE + 50 * SCALE)]) / 2.55);
  });
}

test('light within an object gives it the color on paper that the canvas shows, whatever it is painted with', () => {
  /** Covers the middle completely with light. */
  const glow = { type: 'innerGlow', color: '#ffff00', mode: 'screen', blur: 2, opacity: 1, source: 'center' };
  const effects = [glow];
  const yellow = [0, 0, 100, 0, 0];
  expect(inksOf(box(20, 20, 60, 60, { fill: BLACK, effects }))).toEqual(yellow);
  expect(inksOf(box(20, 20, 60, 60, { fill: FADING, stroke: ORANGE, effects }))).toEqual(yellow);
  expect(inksOf(group({ effects }, box(20, 20, 60, 60, { fill: BLACK })))).toEqual(yellow);
  expect(inksOf(box(20, 20, 60, 60, { fill: ORANGE, effects }))).toEqual(yellow);
  const ground = box(0, 0, 100, 100, { fill: ORANGE });
  expect(inksOf(ground, box(20, 20, 60, 60, { fill: BLACK, overprintFill: true, effects }))).toEqual(yellow);
  // A glow makes translucent white more opaque.
  const veil: Paint = { type: 'solid', color: '#ffffff', opacity: 0.5 };
  const white = [{ ...glow, color: '#ffffff' }];
  expect(inksOf(ground, box(20, 20, 60, 60, { fill: veil, effects: white }))).toEqual([0, 0, 0, 0, 37]);
  // A glow without any effect on the color keeps the inks.
  const dark = [{ ...glow, color: '#000000' }];
  expect(inksOf(box(20, 20, 60, 60, { fill: BLACK, effects: dark }))).toEqual([0, 0, 0, 100, 0]);
  expect(inksOf(box(20, 20, 60, 60, { fill: ORANGE, effects: dark }))).toEqual([0, 0, 0, 0, 100]);
});

test('through the soft edge of what is blurred and overprints, its shadow is seen', () => {
  const shadow = { type: 'dropShadow', x: 0, y: 0, blur: 0, color: '#000000', mode: 'multiply', opacity: 1 };
  const soft = { fill: ORANGE, overprintFill: true, effects: [{ type: 'blur', radius: 20 }, shadow] };
  const [, , , black, orange] = inksOf(box(50, 0, 120, 120, soft));
  expect(orange).toBeGreaterThan(30);
  expect(black).toBeGreaterThan(15);
  // An invisible shadow doesn't mix with the ink.
  expect(inksOf(box(0, 0, 120, 120, { ...soft, effects: [shadow] }))).toEqual([0, 0, 0, 0, 100]);
  // A feathered, half-transparent object has a shadow of half the strength, and covers half of it.
  const veil = { ...soft, fill: { ...ORANGE, opacity: 0.5 } as Paint };
  const fading = { ...veil, effects: [{ type: 'feather', radius: 4 }, shadow] };
  expect(inksOf(box(0, 0, 120, 120, fading))).toEqual([0, 0, 0, 25, 50]);
});

test('filters repaint an object in its spot ink, too, and what they bring themselves takes that away', () => {
  registerRasterEffect('flooded', ({ canvas, context }) => {
    context.resetTransform();
    context.fillStyle = '#00ffff';
    context.fillRect(0, 0, canvas.width, canvas.height);
    return null;
  });
  const effects = [{ type: 'flooded' }];
  const ground = box(0, 0, 100, 100, { fill: ORANGE });
  expect(inksOf(ground, box(40, 40, 5, 5, { fill: BLACK, effects }))).toEqual([100, 0, 0, 0, 0]);
  expect(inksOf(box(40, 40, 20, 20, { fill: ORANGE, effects }))).toEqual([100, 0, 0, 0, 0]);
  registerRasterEffect('bleached', ({ canvas, context }, { until }, scale, { x }) => {
    context.resetTransform();
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, Number(until) * scale - x, canvas.height);
    return null;
  });
  const bleached = (until: number) =>
    inksOf(ground, box(20, 20, 60, 60, { fill: ORANGE, effects: [{ type: 'bleached', until }] }));
  expect([bleached(40), bleached(60)]).toEqual([
    [0, 0, 0, 0, 100],
    [0, 0, 0, 0, 0],
  ]);
});

test('a shadow in the colors of its object has their inks, and is darkened by black ink alone', () => {
  const shadow = { type: 'dropShadow', x: 40, y: 0, blur: 0, opacity: 1, mode: 'multiply' };
  const effects = [{ ...shadow, shadowFrom: 'darkness', darkness: 0.5 }];
  const beside = (extra: object) => inksOf(box(0, 20, 30, 60, { fill: ORANGE, effects, ...extra }));
  expect(beside({})).toEqual([0, 0, 0, 50, 50]);
  expect(beside({ overprintFill: true })).toEqual([0, 0, 0, 50, 50]);
  expect(beside({ fill: BLACK })).toEqual([0, 0, 0, 100, 0]);
});

test('a shadow within a group covers that of the group, also on plates that have none of its ink', () => {
  const shadow = { type: 'dropShadow', x: 40, y: 0, blur: 0, opacity: 1, mode: 'multiply', color: '#000000' };
  const inner = box(0, 20, 30, 60, { fill: ORANGE, effects: [{ ...shadow, color: '#00ffff' }] });
  expect(inksOf(group({ effects: [shadow] }, inner))).toEqual([100, 0, 0, 0, 0]);
});

test('what is generated within filtered artwork is converted to ink once', () => {
  registerVectorEffect('same', {
    label: 'Same',
    command: '',
    defaults: {},
    apply: paths => paths.map(path => ({ ...path })),
  });
  registerRasterEffect('filtered', () => null);
  const thrifty: Press = { convert: rgb => [...Array.from(rgb, light => (1 - light) / 2), 0] };
  const effects = [{ type: 'filtered' }, { type: 'same' }];
  const cyan: Paint = { type: 'solid', color: '#00ffff' };
  expect(inksFor(thrifty, group({ effects }, box(20, 20, 60, 60, { fill: cyan })))).toEqual([50, 0, 0, 0, 0]);
});
