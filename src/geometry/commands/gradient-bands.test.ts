import { expect, test } from 'vitest';
import type { GradientPaint } from '../../core/document/paint-types';
import { subpathBounds } from '../../core/geometry/curves';
import { gradientBands } from './gradient-bands';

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
  gradientBands(gradient, bounds, steps).map(({ outlines }) =>
    outlines.map(anchors => {
      const { x, w } = subpathBounds(anchors, true)!;
      return [x < 0 ? '<' : Math.round(x), x + w > 100 ? '>' : Math.round(x + w)].join(' ');
    }),
  );

test('bands run from the first colour to the last', () => {
  const colors = gradientBands(paint('linear'), bounds, 255).map(band => band.paint.color);
  expect([colors.length, colors[0], colors[254]]).toEqual([255, '#ff0000', '#0000ff']);
  expect(gradientBands(paint('radial'), bounds, 1).map(band => band.paint)).toEqual([
    { type: 'solid', color: '#0000ff' },
    { type: 'solid', color: '#800080' },
  ]);
  expect(gradientBands(paint('linear', 0.5), bounds, 1)[0].paint).toMatchObject({ opacity: 0.5 });
});

test('bands lie on each other, so that no gap shows, but never where they let light through', () => {
  expect(boxes(paint('linear'), 4)).toEqual([['< >'], ['25 >'], ['50 >'], ['75 >']]);
  expect(boxes(paint('linear', 0.5), 4)).toEqual([['< 25'], ['25 50'], ['50 75'], ['75 >']]);
  expect(boxes(paint('radial'), 2)).toEqual([['< >'], ['0 100'], ['25 75']]);
  expect(boxes(paint('radial', 0.5), 2)).toEqual([['< >', '0 100'], ['0 100', '25 75'], ['25 75']]);
  const wide = { ...paint('linear'), x1: -300, y1: 0, x2: 400, y2: 0 };
  expect(boxes(wide, 7)).toEqual([['< >'], ['0 >'], ['100 >']]);
});
