import { expect, test } from 'vitest';
import { inkReflectance, pressCmykOf, pressRgbToCmyk, pressStateOf } from './press-inks';
import { PRESS_MODELS } from './press-models';

const total = ({ c, m, y, k }: ReturnType<typeof pressCmykOf>) => c + m + y + k;

test('white takes no ink, and black stays within the limits of every press', () => {
  for (const [key, { til, kmax }] of Object.entries(PRESS_MODELS)) {
    expect(total(pressCmykOf([1, 1, 1], key)), key).toBeCloseTo(0, 2);
    const black = pressCmykOf([0, 0, 0], key);
    expect(black.k, key).toBeCloseTo(kmax * 100, 5);
    expect(total(black), key).toBeLessThanOrEqual(til + 1e-6);
  }
});

test('a colour within reach is printed as it is', () => {
  for (const key of Object.keys(PRESS_MODELS)) {
    const state = pressStateOf(key);
    const printed = inkReflectance(state, pressRgbToCmyk(state, [0.7, 0.6, 0.5], false));
    for (const [i, channel] of [0.7, 0.6, 0.5].entries()) expect(printed[i], key).toBeCloseTo(channel, 2);
  }
});

test('black generation decides who makes gray', () => {
  const gray = [0.5, 0.5, 0.5];
  expect(pressCmykOf(gray, 'basic')).toMatchObject({ c: 0, m: 0, y: 0 });
  const blackOf = (bg: string, value: number) =>
    pressCmykOf([value, value, value], { ...PRESS_MODELS.coatedWeb, bg }).k;
  expect([blackOf('none', 0), blackOf('none', 0.5)]).toEqual([0, 0]);
  expect([blackOf('light', 0.6) > 0, blackOf('light', 0.5) > 0]).toEqual([false, true]);
  expect(blackOf('heavy', 0.97)).toBeGreaterThan(0);
  expect(pressCmykOf(gray, 'no such press')).toEqual(pressCmykOf(gray, 'coatedWeb'));
});

test('colours beyond every press change as gently as those within, from hue to hue', () => {
  const hue = (t: number) =>
    [0, 4, 2].map(start => Math.min(1, Math.max(0, Math.abs(((t + start) % 6) - 3) - 1)));
  for (const key of Object.keys(PRESS_MODELS)) {
    const inks = Array.from({ length: 361 }, (_, i) => pressRgbToCmyk(pressStateOf(key), hue(i / 60), false));
    const steps = inks
      .slice(1)
      .map((each, i) => Math.max(...each.map((ink, k) => Math.abs(ink - inks[i][k]))));
    expect(Math.max(...steps), key).toBeLessThan(0.3);
  }
});
