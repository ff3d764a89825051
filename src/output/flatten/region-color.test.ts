import { expect, test } from 'vitest';
import type { BlendMode } from '../../core/document/node';
import { type Color, compositeColor, type Rgb } from '../../engines/paint/composite-color';
import { type FlatShape, regionColor } from './blend-tree';
import { flattenPieceLimit } from './flatten-transparency';

const solid = (rgb: Rgb, alpha = 1): Color => ({ rgb, alpha });
const RED: Rgb = [1, 0, 0];
const BLUE: Rgb = [0, 0, 1];

function shape(paint: Color, layers: FlatShape['layers'] = [], mode: BlendMode = 'normal'): FlatShape {
  return { subpaths: [], paint, mode, layers };
}

test.each([
  ['multiply', [0.1, 0.25, 0]],
  ['overlay', [0.2, 0.5, 0]],
  ['softLight', [0.2, 0.5, 0.25]],
  ['colorDodge', [0.4, 1, 0.5]],
  ['difference', [0.3, 0, 0.5]],
  ['luminosity', [0.235, 0.535, 0.535]],
  ['saturation', [0.06, 0.56, 0.56]],
  ['hue', [0.443, 0.443, 0.143]],
  ['color', [0.461, 0.461, 0]],
] as [BlendMode, number[]][])('%s', (mode, expected) => {
  const { rgb } = compositeColor(solid([0.2, 0.5, 0.5]), solid([0.5, 0.5, 0]), mode);
  expect([...rgb]).toEqual(expected.map(value => expect.closeTo(value, 2)));
});

test('overlapping areas show what the artwork does on white', () => {
  const apart = [{ opacity: 0.5, mode: 'normal' as const }];
  const color = (...shapes: FlatShape[]) => regionColor(shapes, [...shapes.keys()].reverse());
  expect(color(shape(solid(RED, 0.5)), shape(solid(BLUE, 0.5)))).toEqual([0.5, 0.25, 0.75]);
  // In a group, the upper shape hides the lower one before the group becomes translucent.
  expect(color(shape(solid(RED), apart), shape(solid(BLUE), apart))).toEqual([0.5, 0.5, 1]);
  // Shapes in an isolated group only blend with each other.
  const inner = [...apart, { opacity: 1, mode: 'multiply' as const }];
  expect(color(shape(solid(RED)), shape(solid(BLUE), inner, 'multiply'))).toEqual([0.5, 0, 0.5]);
  expect(regionColor([shape(solid(RED)), shape(solid(BLUE), apart)], [0])).toEqual(RED);
});

test('a higher balance allows more pieces', () => {
  expect([0, 25, 50, 75, 100].map(flattenPieceLimit)).toEqual([0, 80, 320, 1280, Infinity]);
});
