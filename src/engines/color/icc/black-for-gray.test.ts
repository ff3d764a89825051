/*
 * Checks the table from gray to black plate against a simulated press: each resulting ink amount
 * is converted back to a screen color and compared with the gray it replaces.
 */
import { expect, test } from 'vitest';
import { cmykToRgb } from '../../paint/color';
import { colorTransform } from '../profiles/profile-transforms';
import { blackForGray } from './black-for-gray';

test('black ink alone looks as the shades of gray do that it stands for', () => {
  const press = colorTransform('coatedWeb', 'srgb', { intent: 'relative', bpc: true })!;
  const look = (k: number) => 255 * press.convert([0, 0, 0, k])[1];
  const levels = blackForGray(({ k }) => ({ r: look(k / 100), g: look(k / 100), b: look(k / 100) }));
  // The bytes are plate brightness, not ink: gray 0 gives 0, full ink, and gray 255 gives 255,
  // bare paper.
  expect([levels[0], levels[255]]).toEqual([0, 255]);
  for (const gray of [64, 128, 192]) expect(Math.abs(look(1 - levels[gray] / 255) - gray)).toBeLessThan(5);
  // Dark shades stay distinguishable.
  expect(new Set(levels).size).toBeGreaterThan(120);
  // Without a press profile, 50% black is middle gray.
  expect(Math.abs(blackForGray(cmykToRgb)[128] - 128)).toBeLessThan(2);
});
