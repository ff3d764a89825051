import { expect, test, vi } from 'vitest';
import { type Press, showInk } from './press';

test('all plates of a picture are made of one conversion, which no other picture gets', () => {
  const press: Press = { convert: vi.fn(([r, g, b]) => [1 - r, 1 - g, 1 - b, 0]) as Press['convert'] };
  const picture = (odd: number) => {
    const pixels = new Uint8ClampedArray(4 * 1000).fill(255);
    for (let i = 0; i < pixels.length; i += 4) pixels[i] = 51;
    pixels.set([255, 0, 102, 255], 4 * odd);
    return pixels;
  };
  const shown = (odd: number, ink: number) => {
    const pixels = picture(odd);
    showInk(pixels, press, ink);
    return [3, 5].map(at => [...pixels.subarray(4 * at, 4 * at + 4)]);
  };
  const [cyan, none, part] = [51, 255, 102].map(gray => [gray, gray, gray, 255]);
  expect([shown(3, 0), shown(3, 2)]).toEqual([
    [none, cyan],
    [part, none],
  ]);
  expect(press.convert).toHaveBeenCalledTimes(2);
  expect(shown(5, 2)).toEqual([none, part]);
});
