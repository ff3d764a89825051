import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import type { SolidPaint } from '../../core/document/paint-types';
import { withStandInsOnTop } from './stand-ins-on-top';

test('of an object with several paints, only those in a spot ink come on top', () => {
  const paint: SolidPaint = { type: 'solid', color: '#ff6600' };
  const stroke: SolidPaint = { type: 'solid', color: '#0000ff' };
  const doc = drawing(
    rectPath('a', 0, 0, 20, 20, {
      fill: { ...paint, swatchId: 'ink' },
      overprintFill: true,
      overprintStroke: true,
      appearance: [
        { type: 'fill', base: true },
        { type: 'stroke', stroke, strokeWidth: 4 },
      ],
    }),
  );
  const swatches = [{ id: 'ink', name: 'Varnish', spot: true, global: true, paint }] as const;
  doc.transact('Inks', () => doc.updateRoot({ swatches: [...swatches] }));
  const { blendMode, appearance } = withStandInsOnTop(doc).get('a')!;
  expect(blendMode ?? 'normal').toBe('normal');
  const modes = appearance!.map(item => [item.type, !!item.base, item.blendMode]);
  expect(modes.filter(([, , mode]) => mode)).toEqual([['fill', true, 'multiply']]);
});
