import { expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import { announceNow, loadStyleFace, whenFontsIdle } from '../fonts/load-fonts';
import { TextEngineHooks } from './hooks';
import { layoutText } from './layout';

it('capitals of the sharp s are drawn where the font has one', async () => {
  TextEngineHooks.ensureFont = loadStyleFace;
  const shown = (fontFamily: string, caps: 'all' | 'small') =>
    layoutText(createText('Straße', 0, 0, { char: { ...CHAR_DEFAULTS, fontFamily, caps } })).chars.disp[4];
  const all = () => [shown('Inter', 'all'), shown('Inter', 'small'), shown('Lato', 'all')];
  all();
  await whenFontsIdle();
  announceNow();
  expect(all()).toEqual(['ẞ', 'ẞ', 'ß']);
});
