import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import { svgDocument } from './svg-document';

it('x', () => {
  const doc = drawing(
    rectPath('a', 10, 10, 100, 50, {
      shape: { kind: 'rect', cx: 60, cy: 35, w: 100, h: 50 },
      name: 'Star 1',
      stroke: { type: 'solid', color: '#000000' },
      strokeAlign: 'outside',
      strokeWidth: 3,
    }),
    rectPath('b', 10, 10, 100, 50, {
      name: 'Star 1',
      effects: [{ type: 'dropShadow', x: 1, y: 2, blur: 10 }],
      opacity: 0.5,
    }),
  );
  console.log(svgDocument(doc, { rect: { x: 0, y: 0, w: 200, h: 100 } }));
  console.log(svgDocument(doc, { rect: { x: 0, y: 0, w: 200, h: 100 }, minify: true }));
});
