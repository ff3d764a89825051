import { expect, test } from 'vitest';
import { checkFlare } from './check-flare';
import { createFlare } from './create-flare';
import { flareGeometry, transformFlare } from './flare-artwork';
import { FLARE_PAINTS } from './flare-paints';
import type { FlareNode } from './flare-record';

const flare = (extra: Partial<FlareNode> = {}) =>
  createFlare(100, 100, {}, { ex: 300, ey: 100, seed: 5, ...extra });
const roles = (node: FlareNode) => flareGeometry(node).map(({ role }) => role);
const middle = ({ fill: { x1, y1 } }: ReturnType<typeof flareGeometry>[number]) => [x1, y1];
const radius = ({ fill: { x1, x2 } }: ReturnType<typeof flareGeometry>[number]) => x2! - x1!;

test('a flare is a halo, rays, a center and rings, always the same for its seed', () => {
  expect(roles(flare()).join(' ')).toBe(`halo ${'ray '.repeat(15)}center${' ring'.repeat(10)}`);
  expect(flareGeometry(flare())).toEqual(flareGeometry(flare({ id: 'other' })));
  expect(flareGeometry(flare())).not.toEqual(flareGeometry(flare({ seed: 6 })));
  expect(flareGeometry(flare({ seed: 0 }))).toEqual(flareGeometry(flare({ seed: 1 })));
  const { rays, rings } = flare();
  expect(roles(flare({ rays: { ...rays, on: false }, rings: { ...rings, number: 0 } }))).toEqual([
    'halo',
    'center',
  ]);
});

test('rings lead to the end point, the largest of them as large as asked for', () => {
  const rings = flareGeometry(flare()).filter(({ role }) => role === 'ring');
  expect(rings.map(middle)).toContainEqual([300, 100]);
  expect(radius(rings[0])).toBeCloseTo(25);
  expect(rings.map(radius)).toEqual(rings.map(radius).sort((a, b) => b - a));
});

test('numbers of a file beyond all reason neither hang nor vanish from its record', () => {
  const { rays, rings } = flare();
  const wild = flare({ rays: { ...rays, number: 1e9 }, rings: { ...rings, number: 1e9 } });
  expect(flareGeometry(wild)).toHaveLength(102);
  expect(checkFlare({ ...wild })).toEqual(wild);
  expect(checkFlare({ ...flare(), cx: 'left' })).toBeNull();
  const mended = checkFlare({ ...flare(), rays: 3, halo: { growth: 'much' }, color: 'url(x)', seed: null });
  expect(mended).toMatchObject({ rays, halo: { growth: 20 }, color: '#ffffff', seed: 1 });
});

test('a flare stays round when it is squeezed', () => {
  expect(transformFlare(flare(), [2, 0, 0, 0.5, 0, 0])).toMatchObject({
    cx: 200,
    cy: 50,
    ex: 600,
    center: { diameter: 100 },
  });
  expect(transformFlare(flare(), [0, 2, -2, 0, 0, 0])).toMatchObject({
    cx: -200,
    cy: 200,
    center: { diameter: 200 },
    rings: { path: 600 },
  });
});

test('the color keeps its inks, and follows its swatch', () => {
  const cmyk = { c: 0, m: 20, y: 100, k: 0 };
  const inked = flare({ color: '#ffcc00', colorFields: { color: '#ffcc00', mode: 'cmyk', cmyk } });
  const inks = flareGeometry(inked).flatMap(({ fill }) => fill.stops.map(stop => stop.cmyk!));
  expect(inks[0]).toEqual(cmyk);
  // The shade is darkened by black ink alone.
  expect(inks.every(({ c, k }) => c === 0 && k <= 13)).toBe(true);
  const linked = flare({ color: '#ff0000', colorFields: { color: '#ff0000', swatchId: 's' } });
  expect(FLARE_PAINTS.change(linked, paint => ({ ...paint, color: '#00ff00' }) as typeof paint)).toEqual({
    color: '#00ff00',
    colorFields: { color: '#00ff00', swatchId: 's' },
  });
});
