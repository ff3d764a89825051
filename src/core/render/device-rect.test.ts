/*
 * Checks that a rectangle reaching far past the bitmap is cut to the bitmap plus its margin.
 */
import { expect, test } from 'vitest';
import { devicePixelRect } from './device-rect';

test('what lies partly beyond a bitmap is drawn on whole pixels, however wide its effects reach', () => {
  const canvas = { width: 100, height: 80 };
  const getTransform = () => ({ a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 });
  const context = { canvas, getTransform } as unknown as CanvasRenderingContext2D;
  const large = { x: -500, y: -500, w: 1000, h: 1000 };
  // The margin of 10.3 rounds up to 11, giving 100 + 2 · 11 = 122.
  expect(devicePixelRect(context, large, 10.3)).toEqual({ x: -11, y: -11, w: 122, h: 102 });
});
