import { expect, test } from 'vitest';
import { loadFontFace, whenFontsIdle } from '../../engines/type/fonts/load-fonts';
import { loadTextFonts } from '../../engines/type/fonts/load-text-fonts';
import { cssFont } from '../../engines/type/layout/font-meter';
import { createText } from '../document/create-node';
import { CHAR_DEFAULTS } from '../document/node-defaults';
import { textShapes } from './text-outlines';

test.each(['Pacifico', 'Inter', 'Permanent Marker'])(
  'unseen signs between letters of %s leave the outlines where the canvas draws them',
  async fontFamily => {
    await loadFontFace(fontFamily);
    await whenFontsIdle();
    const char = { ...CHAR_DEFAULTS, fontFamily, fontSize: 100 };
    const context = document.createElement('canvas').getContext('2d')!;
    context.textRendering = 'geometricPrecision';
    context.font = cssFont(char);
    const widths = ['To', 'T\u200bo', 'T\u2060\u200eo', 'T\u200do', 'T\ufeff\ufeffo'].map(async string => {
      const o = (await textShapes(createText(string, 0, 0, { char })))!.at(-1)!;
      return [o.m[4] + 100 * o.advance, context.measureText(string).width];
    });
    for (const [outlined, drawn] of await Promise.all(widths)) expect(outlined).toBeCloseTo(drawn, 1);
  },
);

test('letters that a family has only in part come from the same font in outlines and on the canvas', async () => {
  const char = { ...CHAR_DEFAULTS, fontFamily: 'Lato', fontSize: 100 };
  const node = createText('Čđ₹', 0, 0, { char });
  await loadTextFonts([node]);
  const context = document.createElement('canvas').getContext('2d')!;
  context.font = cssFont(char);
  const shapes = (await textShapes(node))!;
  for (const { text, advance } of shapes)
    expect(100 * advance).toBeCloseTo(context.measureText(text).width, 0);
  expect(shapes).toHaveLength(3);
});
