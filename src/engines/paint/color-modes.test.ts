/*
 * Checks the color models, from the text and sliders of single channels to the colors that a
 * PickerColor hands out. Values pass through COLOR_MODES to hex text, while inks travel beside the
 * hex, because hex alone can't restore them. The later tests run a sequence on one PickerColor, so
 * each step depends on the state that the steps before left.
 */
import { expect, it } from 'vitest';
import { wrap } from '../../base/plug';
import { colorConverter } from './color';
import {
  COLOR_MODES,
  colorOfValues,
  formatChannel,
  parseChannel,
  sliderRamp,
  spectrumColor,
} from './color-modes';
import { mixInks } from './mix-inks';
import { PickerColor } from './picker-color';

const [webRed] = COLOR_MODES.web.channels;
const [hue] = COLOR_MODES.hsb.channels;
const [cyan] = COLOR_MODES.cmyk.channels;

// Hex 34 is 52, which snaps to the nearest step of 51. Ink has a step of 1, so 12.5 stays
// unrounded. Empty text counts as 0, not as an error.
it.each([
  [webRed, '34', 51],
  [webRed, 'ZZ', null],
  [webRed, '', 0],
  [hue, ' 400° ', 360],
  [cyan, '12.5 %', 12.5],
  [cyan, '', 0],
  [cyan, 'a', null],
])('reads %o of a field', (channel, text, value) => {
  expect(parseChannel(channel, text)).toBe(value);
});

it('shows what a color becomes along a channel', () => {
  expect(sliderRamp('rgb', [10, 20, 30], 0)).toEqual([
    { color: '#00141e', at: 0 },
    { color: '#ff141e', at: 100 },
  ]);
  // Hue gets 13 samples, one every 30°, since its colors don't change linearly.
  expect(sliderRamp('hsb', [10, 100, 100], 0)).toHaveLength(13);
  expect(formatChannel(webRed, 204)).toBe('CC');
  expect(COLOR_MODES.hsb.to([360, 100, 100])).toBe('#ff0000');
  expect([spectrumColor(0, 0), spectrumColor(0, 0.5), spectrumColor(0.7, 1)]).toEqual([
    '#ffffff',
    '#ff0000',
    '#000000',
  ]);
});

it('a picked grey remembers the hue that it had, and black the saturation, too', () => {
  const color = new PickerColor({ color: '#3366cc' });
  const { h, s } = color.hsv;
  color.setRgb({ r: 0, g: 0, b: 0 });
  expect([color.hex, color.hsv]).toEqual(['#000000', { h, s, v: 0 }]);
  // #3366cc has a brightness of 80, so restoring only that brings back the color if hue and
  // saturation survived black.
  color.setHsv({ v: 80 });
  expect(color.hex).toBe('#3366cc');
  color.webOnly = true;
  color.setRgb({ ...color.rgb, r: 100 });
  // 100 / 51 rounds to 2, so red becomes 102, or 66 in hex.
  expect(color.hex).toBe('#6666cc');
});

it('a picked color keeps the inks that it was mixed of until another model changes it', () => {
  const rich = { color: '#000000', mode: 'cmyk', cmyk: { c: 60, m: 0, y: 0, k: 100 } } as const;
  const color = new PickerColor({ color: '#ffffff' });
  color.setCmyk({ c: 60 });
  color.setCmyk({ k: 99.6 });
  expect([color.chosen, color.cmyk]).toEqual([rich, rich.cmyk]);
  color.setHsv({ v: 100 });
  expect(color.chosen).toEqual({ color: color.hex });
  color.take(rich);
  color.webOnly = true;
  expect(color.chosen).toEqual({ color: '#000000' });
});

it('a color that is picked as a swatch follows it until another one is picked', () => {
  const color = new PickerColor({ color: '#ffffff' });
  const foil = { color: '#d4af37', swatchId: 'foil' };
  color.take(foil);
  expect(color.chosen).toEqual(foil);
  color.setHsv({ v: 20 });
  expect(color.chosen).toEqual({ color: color.hex });
});

it('all of black ink alone is plain black, however it was mixed', () => {
  // hexOfInks looks up toRgb on the shared converter with each call, so this replacement reaches
  // it. As it never gives #000000, that result must come from the special case for full black.
  const end = wrap(colorConverter, 'toRgb', () => () => ({ r: 19, g: 13, b: 15 }));
  const black = { color: '#000000', mode: 'cmyk', cmyk: { c: 0, m: 0, y: 0, k: 100 } } as const;
  // 99.8 is rounded to 100 before the check for full black. In the last case, 1% cyan is enough to
  // use the converter.
  expect(colorOfValues('cmyk', [0, 0, 0, 99.8])).toEqual(black);
  expect(mixInks(black, { color: '#000000' }, 0.5)).toEqual(black);
  expect(colorOfValues('cmyk', [1, 0, 0, 100]).color).toBe('#130d0f');
  end();
});
