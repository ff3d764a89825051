/*
 * Checks the conversions between RGB and press inks through their results, partly for every model
 * in `PRESS_MODELS` and partly against fixed colors. `pressCmykOf` gives percentages and maps
 * black to the darkest neutral of the press, while `pressRgbToCmyk` works from 0 to 1 and can
 * leave that mapping out. Expected values therefore depend on which of the two a test calls.
 */
import { expect, test } from 'vitest';
import { hexToRgb01, rgbToHex } from '../../paint/color';
import { deltaE76, srgbToXyz, xyzToLab } from './color-math';
import { inkReflectance, pressCmykOf, pressCmykToRgb, pressRgbToCmyk, pressStateOf } from './press-inks';
import { PRESS_MODELS, type PressModel } from './press-models';

const labOf = (rgb: number[]) => xyzToLab(srgbToXyz(rgb));
const total = ({ c, m, y, k }: ReturnType<typeof pressCmykOf>) => c + m + y + k;

test('white takes no ink, and black stays within the limits of every press', () => {
  for (const [key, { til, kmax }] of Object.entries(PRESS_MODELS)) {
    expect(total(pressCmykOf([1, 1, 1], key)), key).toBeCloseTo(0, 2);
    const black = pressCmykOf([0, 0, 0], key);
    // Mapped black has lightness 0, so black ink starts at its maximum. This also fails if the
    // loop that trades black for other inks lowers it.
    expect(black.k, key).toBeCloseTo(kmax * 100, 5);
    expect(total(black), key).toBeLessThanOrEqual(til + 1e-6);
  }
});

test('a color within reach is printed as it is', () => {
  for (const key of Object.keys(PRESS_MODELS)) {
    const state = pressStateOf(key);
    // Without `false`, the target would be raised toward the black of the press, and the printed
    // color would come out lighter than the one asked for.
    const printed = inkReflectance(state, pressRgbToCmyk(state, [0.7, 0.6, 0.5], false));
    for (const [i, channel] of [0.7, 0.6, 0.5].entries()) expect(printed[i], key).toBeCloseTo(channel, 2);
  }
});

test('inks over each other are as dark as on a real press, and vivid colors get enough of them', () => {
  const hex = (press: string, ...cmyk: number[]) => {
    // Rounding makes half coverage of an ideal ink 0.5 * 255 = 127.5, then 128, which is 80 in
    // hex.
    const [r, g, b] = pressCmykToRgb(press, cmyk).map(value => Math.round(255 * value));
    return rgbToHex({ r, g, b });
  };
  expect(['coatedWeb', 'coatedSheet'].map(press => hex(press, 1, 1, 0, 0))).toEqual(['#2e3092', '#2e3092']);
  const { c, m } = pressCmykOf(hexToRgb01('#3355dd'), 'coatedWeb');
  expect(c).toBeGreaterThan(80);
  expect(m).toBeGreaterThan(40);
  // Ideal inks absorb exactly one channel each.
  expect(hex('basic', 0, 0.5, 1, 0)).toBe('#ff8000');
});

test('tints look as they were measured on coated paper, and light colors are printed as a measured press prints them', () => {
  for (const [cmyk, measured] of [
    [[0.4, 0, 0, 0], '#a3daf8'],
    [[0.2, 0.1, 0, 0], '#d4def2'],
    [[0.4, 0.27, 0.27, 0], '#a9b0b4'],
    [[0.4, 0.4, 0.4, 0], '#ab9a95'],
    [[0, 0, 0, 0.5], '#9f9f9e'],
  ] as const)
    expect(
      deltaE76(labOf(pressCmykToRgb('coatedSheet', cmyk)), labOf(hexToRgb01(measured))),
      measured,
    ).toBeLessThan(4);
  // The inks are percentages, and the largest difference among the three counts, so a good match
  // in one can't hide a poor one in another.
  for (const [color, c, m, y] of [
    ['#b8bcc0', 27, 21, 20],
    ['#bcd4f5', 23, 10, 0],
    ['#b8e4e4', 26, 0, 11],
  ] as const) {
    const inks = pressCmykOf(hexToRgb01(color), 'coatedWeb');
    expect(Math.max(Math.abs(inks.c - c), Math.abs(inks.m - m), Math.abs(inks.y - y)), color).toBeLessThan(8);
  }
});

test('black generation decides who makes gray', () => {
  const gray = [0.5, 0.5, 0.5];
  expect(pressCmykOf(gray, 'basic')).toMatchObject({ c: 0, m: 0, y: 0 });
  // The copy changes only the black generation and leaves the shared model as it is for other
  // tests.
  const blackOf = (bg: PressModel['bg'], value: number) =>
    pressCmykOf([value, value, value], { ...PRESS_MODELS.coatedWeb, bg }).k;
  expect([blackOf('none', 0), blackOf('none', 0.5)]).toEqual([0, 0]);
  // A gray of 0.6 has a darkness of about 0.4 and one of 0.5 about 0.5, so the start of light
  // black generation must lie between them.
  expect([blackOf('light', 0.6) > 0, blackOf('light', 0.5) > 0]).toEqual([false, true]);
  expect(blackOf('heavy', 0.97)).toBeGreaterThan(0);
  expect(pressCmykOf(gray, 'no such press')).toEqual(pressCmykOf(gray, 'coatedWeb'));
});

test('colors beyond every press change as gently as those within, from hue to hue', () => {
  // Runs once around the fully saturated hues as t goes from 0 to 6: 0 gives red (1, 0, 0), 1
  // gives yellow (1, 1, 0), and 6 is red again.
  const hue = (t: number) =>
    [0, 4, 2].map(start => Math.min(1, Math.max(0, Math.abs(((t + start) % 6) - 3) - 1)));
  for (const key of Object.keys(PRESS_MODELS)) {
    const inks = Array.from({ length: 361 }, (_, i) => pressRgbToCmyk(pressStateOf(key), hue(i / 60), false));
    // `slice(1)` shifts the positions by one, so `inks[i]` is the neighbor before `each`. The
    // result is the largest change of a single ink per degree of hue.
    const steps = inks
      .slice(1)
      .map((each, i) => Math.max(...each.map((ink, k) => Math.abs(ink - inks[i][k]))));
    expect(Math.max(...steps), key).toBeLessThan(0.3);
  }
});
