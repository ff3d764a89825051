/*
 * Checks the conversions between hex text, RGB, HSV, CMYK and Lab, and the two ways to read text.
 * hexToRgb falls back to black for what it can't read, whereas parseCssColor returns null.
 * Channels stay fractional between models and are rounded only by rgbToHex, which many of the
 * expected values rely on.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import {
  cmykToRgb,
  complementColor,
  grayToRgb,
  hexToLab,
  hexToRgb,
  hsvToHex,
  hsvToRgb,
  invertColor,
  isHexColor,
  labDistance,
  mixColors,
  nearestColor,
  parseCssColor,
  rgbToCmyk,
  rgbToGray,
  rgbToHex,
  rgbToHsv,
  webSafeColor,
} from './color';

/**
 * Whole numbers only, as hex text can't hold fractions and the first comparison is exact.
 */
const channel = fc.integer({ min: 0, max: 255 });
const colors = fc.record({ r: channel, g: channel, b: channel });

it('every color survives the way through hex, HSB and CMYK', () => {
  fc.assert(
    fc.property(colors, color => {
      const hex = rgbToHex(color);
      expect(hexToRgb(hex)).toEqual(color);
      // Comparing as hex rounds away the floating-point errors of the way back.
      expect(rgbToHex(hsvToRgb(rgbToHsv(color)))).toBe(hex);
      expect(rgbToHex(cmykToRgb(rgbToCmyk(color)))).toBe(hex);
    }),
  );
});

// Alpha digits are dropped. Color names aren't known here, so red ends up black.
it.each([
  [' #ABC ', '#aabbcc'],
  ['#abcd', '#aabbcc'],
  ['#12345678', '#123456'],
  ['red', '#000000'],
  ['', '#000000'],
])('reads the hex text %j as %s', (text, hex) => {
  expect(rgbToHex(hexToRgb(text))).toBe(hex);
});

it('takes from people only three or six digits', () => {
  expect(['ABC', '#a1b2c3', '#abcd', '#a1b2c3d4', ''].map(isHexColor)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
  // 255.5 rounds to 256 and is then limited to 255, while 127.5 rounds up to 128, or 80 in hex.
  expect(rgbToHex({ r: 255.5, g: -3, b: 127.5 })).toBe('#ff0080');
});

it('converts the corners of each model', () => {
  expect(rgbToHsv({ r: 0, g: 0, b: 255 })).toEqual({ h: 240, s: 100, v: 100 });
  // Here the raw hue is slightly negative, -0.24°, and gets a full turn added.
  expect(rgbToHsv({ r: 255, g: 0, b: 1 }).h).toBeCloseTo(359.76, 1);
  expect(rgbToHsv({ r: 0, g: 0, b: 0 })).toEqual({ h: 0, s: 0, v: 0 });
  expect(rgbToCmyk({ r: 0, g: 0, b: 0 })).toEqual({ c: 0, m: 0, y: 0, k: 100 });
  expect(rgbToCmyk({ r: 255, g: 255, b: 255 })).toEqual({ c: 0, m: 0, y: 0, k: 0 });
  expect(rgbToCmyk({ r: 255, g: 0, b: 0 })).toEqual({ c: 0, m: 100, y: 100, k: 0 });
  expect(rgbToGray({ r: 255, g: 255, b: 255 })).toBeCloseTo(0, 9);
  expect(rgbToHex(grayToRgb(50))).toBe('#808080');
  // -240° wraps to 120°, and the saturation is limited to 100.
  expect(hsvToHex(-240, 150, 100)).toBe('#00ff00');
});

it('derives colors from colors', () => {
  // 1a is 26, just over half of 51, and 19 is 25, just under.
  expect([webSafeColor('#1a1a1a'), webSafeColor('#191919')]).toEqual(['#333333', '#000000']);
  expect([complementColor('#ff0000'), complementColor('#808080')]).toEqual(['#00ffff', '#808080']);
  expect(invertColor('#ff8000')).toBe('#007fff');
  // With t = 20, even the smallest channel reaches 16 * 20 = 320, so all are limited to 255.
  expect([mixColors('#000', '#fff', 0.5), mixColors('#000000', '#102030', 20)]).toEqual([
    '#808080',
    '#ffffff',
  ]);
});

it('compares colors as the eye does', () => {
  const white = hexToLab('#ffffff');
  expect([white.l, white.a, white.b]).toEqual([100, 0, 0].map(n => expect.closeTo(n, 1)));
  expect(labDistance(white, hexToLab('#000000'))).toBeCloseTo(100, 1);
  expect(nearestColor('#0000F0', ['#FFFFFF', '#0000FF', '#000000'])).toBe('#0000ff');
  expect(nearestColor('#ABCDEF', [])).toBe('#ABCDEF');
});

// A single alpha digit is divided by 15, so 8 gives 8 / 15, the same as 136 / 255. Alpha above 1
// is kept as it is.
it.each([
  ['#FF000080', '#ff0000', 128 / 255],
  ['#f008', '#ff0000', 136 / 255],
  [' #0F0 ', '#00ff00', 1],
  ['Grey', '#808080', 1],
  ['rgb(100%, 0%, 0% / 50%)', '#ff0000', 0.5],
  ['rgba(0 0 0 / 2)', '#000000', 2],
  ['rgb( 300, -5, 127.5 )', '#ff0080', 1],
  ['hsl(120, 100%, 25%)', '#008000', 1],
  ['hsl(120, 150%, 25%)', '#008000', 1],
  ['hsla(240deg 100% 50% / 0.25)', '#0000ff', 0.25],
])('reads the CSS color %s', (text, hex, alpha) => {
  expect(parseCssColor(text)).toEqual({ hex, alpha });
});

// The name constructor is inherited by every object, so the lookup must accept only the table's
// own keys. Missing or unreadable components become NaN, which rejects the whole color.
it.each([
  null,
  '',
  'none',
  'Transparent',
  'rebeccapurple',
  'constructor',
  '##fff',
  '#12345',
  'rgb(1, 2)',
  'rgb(a, b, c)',
  'rgb(1 2 3 / x)',
  'hsl(none 10% 10%)',
  'url(#a)',
])('finds no color in %j', text => {
  expect(parseCssColor(text)).toBeNull();
});
