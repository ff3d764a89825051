import { expect, test } from 'vitest';
import { pixelsToPlanes, planesToPixels } from './pixel-planes';
import { deinterlace, limitToNtsc } from './video-filters';

const bytes = (...pixels: number[][]) => new Uint8ClampedArray(pixels.flat());
const column = (...values: number[]) => bytes(...values.map(value => [value, value, value, 255]));

test('NTSC Colors weakens only what no signal can carry', () => {
  const filtered = (...pixels: number[][]) => [
    ...planesToPixels(limitToNtsc(pixelsToPlanes(bytes(...pixels), pixels.length, 1))),
  ];
  expect(filtered([255, 0, 0, 255], [90, 90, 90, 128])).toEqual([203, 22, 22, 255, 90, 90, 90, 128]);
});

test('De-Interlace replaces every other line of an object', () => {
  const lines = (options: Parameters<typeof deinterlace>[1], oy = 0, values = [10, 50, 90, 200]) => {
    const planes = deinterlace(pixelsToPlanes(column(...values), 1, values.length), options, { oy });
    return [...planesToPixels(planes)].filter((_, i) => i % 4 === 0);
  };
  expect(lines({ eliminate: 'odd', create: 'duplication' })).toEqual([10, 10, 90, 90]);
  expect(lines({ eliminate: 'odd', create: 'interpolation' })).toEqual([10, 50, 90, 90]);
  expect(lines({ eliminate: 'even', create: 'interpolation' })).toEqual([50, 50, 125, 200]);
  expect(lines({ eliminate: 'odd', create: 'duplication' }, -3)).toEqual([50, 50, 50, 200]);
  expect(lines({ eliminate: 'even', create: 'duplication' }, 0, [7])).toEqual([7]);
});

test('transparent pixels have the color of what is next to them', () => {
  const { r, g, a } = pixelsToPlanes(bytes([0, 0, 0, 0], [255, 0, 0, 255], [0, 0, 0, 0]), 3, 1);
  expect([...r, ...g, ...a]).toEqual([1, 1, 1, 0, 0, 0, 0, 1, 0]);
});
