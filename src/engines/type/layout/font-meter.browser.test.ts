/*
 * Checks glyph choice and hit testing with real fonts, which load only after a layout has asked
 * for them. Each test therefore sets the `ensureFont` hook first and lays its text out again once
 * the fonts can be there.
 */
import { expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import { announceNow, loadStyleFace, whenFontsIdle } from '../fonts/load-fonts';
import { hitTestText } from './caret';
import { TextEngineHooks } from './hooks';
import { layoutText } from './layout';

it('capitals of the sharp s are drawn where the font has one', async () => {
  TextEngineHooks.ensureFont = loadStyleFace;
  const shown = (fontFamily: string, caps: 'all' | 'small') =>
    layoutText(createText('Straße', 0, 0, { char: { ...CHAR_DEFAULTS, fontFamily, caps } })).chars.disp[4];
  const all = () => [shown('Inter', 'all'), shown('Inter', 'small'), shown('Lato', 'all')];
  // This round only requests the fonts, so its result is dropped.
  all();
  await whenFontsIdle();
  announceNow();
  expect(all()).toEqual(['ẞ', 'ẞ', 'ß']);
});

it('a click finds letters that paint beside their place, as clefs of music fonts do', async () => {
  TextEngineHooks.ensureFont = loadStyleFace;
  const char = { ...CHAR_DEFAULTS, fontSize: 100, fontStyle: 'italic' as const };
  const letter = () => layoutText(createText('f', 0, 0, { char }));
  const touched = () => [20, 48, 70].map(x => hitTestText(letter(), x, -70, 2));
  // The text is less than 45 wide, so the hit at 48 has to come from the ink.
  expect(letter().bounds.w).toBeLessThan(45);
  await expect.poll(touched).toEqual([true, true, false]);
});
