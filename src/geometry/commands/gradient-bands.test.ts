import { expect, test } from 'vitest';
import type { GradientPaint } from '../../core/document/paint-types';
import { subpathBounds } from '../../core/geometry/curves';
import { gradientBands, gradientOpacityMask } from './gradient-bands';

const bounds = { x: 0, y: 0, w: 100, h: 50 };
const paint = (type: 'linear' | 'radial', opacity?: number): GradientPaint => ({
  type,
  angle: 0,
  stops: [
    { offset: 0, color: '#ff0000', opacity },
    { offset: 1, color: '#0000ff', opacity },
  ],
});
const boxes = (gradient: GradientPaint, steps: number) =>
  gradientBands(gradient, bounds, steps).map(({ outline }) => {
    const { x, w } = subpathBounds(outline, true)!;
    return [x < 0 ? '<' : Math.round(x), x + w > 100 ? '>' : Math.round(x + w)].join(' ');
  });

test('bands run from the first color to the last', () => {
  const colors = gradientBands(paint('linear'), bounds, 255).map(band => band.paint.color);
  expect([colors.length, colors[0], colors[254]]).toEqual([255, '#ff0000', '#0000ff']);
  expect(gradientBands(paint('radial'), bounds, 1).map(band => band.paint)).toEqual([
    { type: 'solid', color: '#0000ff' },
    { type: 'solid', color: '#800080' },
  ]);
  expect(gradientOpacityMask(paint('linear'), bounds)).toBeUndefined();
  expect(gradientOpacityMask(paint('linear', 0.5), bounds)!.art.nodes[0].fill).toMatchObject({
    x1: 0,
    x2: 100,
    stops: [{ color: '#808080' }, { color: '#808080' }],
  });
});

test('bands lie on each other, so that no gap shows', () => {
  for (const opacity of [1, 0.5]) {
    expect(boxes(paint('linear', opacity), 4)).toEqual(['< >', '25 >', '50 >', '75 >']);
    expect(boxes(paint('radial', opacity), 2)).toEqual(['< >', '0 100', '25 75']);
  }
  const wide = { ...paint('linear'), x1: -300, y1: 0, x2: 400, y2: 0 };
  expect(boxes(wide, 7)).toEqual(['< >', '0 >', '100 >']);
});
