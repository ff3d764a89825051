import { expect, test } from 'vitest';
import { pressConversion } from './profile-transforms';

test('from press to press black ink alone stays alone, and all else keeps its look', () => {
  const { convert } = pressConversion('basic', 'newsprint')!;
  expect(convert([0, 0, 0, 0.6])).toEqual([0, 0, 0, 0.6]);
  expect(convert([0, 0.5, 0, 1]).filter(ink => ink > 0).length).toBeGreaterThan(1);
});
