import { expect, test } from 'vitest';
import { bytesToDataUrl, dataUrlToBytes, imageSize, jpegInfo, sniffMime, svgImageSize } from './image-bytes';

const ascii = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0));

/** Returns a file of 40 bytes with the given start, filled up with zeros. */
function file(start: string, ...rest: [at: number, bytes: number[]][]): Uint8Array {
  const bytes = new Uint8Array(40);
  bytes.set(ascii(start));
  for (const [at, values] of rest) bytes.set(values, at);
  return bytes;
}

test.each([
  ['image/png', file('\x89PNG\r\n\x1a\n', [16, [0, 0, 1, 2, 0, 0, 0, 3]]), 258, 3],
  ['image/gif', file('GIF89a', [6, [2, 1, 3, 0]]), 258, 3],
  ['image/jpeg', file('\xff\xd8\xff\xe0\0\x04ab\xff\xc2\0\x11\x08\0\x03\x01\x02\x03'), 258, 3],
  ['image/webp', file('RIFF____WEBPVP8 ', [26, [2, 0x41, 3, 0x40]]), 258, 3],
  ['image/webp', file('RIFF____WEBPVP8L', [21, [99, 0x40, 12, 0]]), 100, 50],
  ['image/webp', file('RIFF____WEBPVP8X', [24, [1, 1, 0, 2, 0, 0]]), 258, 3],
])('reads the size of a %s', (mime, bytes, width, height) => {
  expect(sniffMime(bytes)).toBe(mime);
  expect(imageSize(bytes)).toEqual({ width, height });
});

test('photos of a camera that was held upright are high, however they are stored', () => {
  const photo = (orientation: string) => {
    const notes = `Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0${orientation}\0\0`;
    return ascii(`\xff\xd8\xff\xe1\0\x1e${notes}\xff\xc0\0\x11\x08\0\x03\x01\x02\x03\0\0`);
  };
  expect(jpegInfo(photo('\x06'))).toMatchObject({ width: 258, height: 3, orientation: 6 });
  expect(imageSize(photo('\x06'))).toEqual({ width: 3, height: 258 });
  expect(imageSize(photo('\x03'))).toEqual({ width: 258, height: 3 });
});

test('a header that is cut off has no size', () => {
  expect(sniffMime(file('\x89PNG').subarray(0, 10))).toBe(null);
  expect(imageSize(file('\x89PNG').subarray(0, 18))).toBe(null);
  expect(jpegInfo(ascii('\xff\xd8\xff\xe0\0\0\0\0\0\0\0\0\0\0'))).toBe(null);
  expect(jpegInfo(file('\xff\xd8\xff\xc0\0\x11\x08\0\x03\x01\x02\x04'))).toMatchObject({
    components: 4,
    progressive: false,
  });
});

test.each([
  ['<svg width="10cm" height="5cm">', { width: 10, height: 5 }],
  ['<?xml?><SVG width="100%" height="50" viewBox="0 0 40 30">', { width: 40, height: 30 }],
  ["<svg width='100' height='50%' viewBox='0,0 40,30'>", { width: 40, height: 30 }],
  ['<svg data-a="x > y" width="7" height="8">', { width: 7, height: 8 }],
  ['<svg/>', null],
])('%s', (text, size) => expect(svgImageSize(text)).toEqual(size));

test('data addresses are read back, damaged ones not', () => {
  const read = (url: string) => {
    const found = dataUrlToBytes(url);
    return found && [found.mime, new TextDecoder().decode(found.bytes)];
  };
  expect(read('data:,A%20B')).toEqual(['text/plain', 'A B']);
  expect(read('data:Image/PNG;charset=x;base64,YW\n Jj')).toEqual(['image/png', 'abc']);
  expect(read(bytesToDataUrl(ascii('abcd'), 'a/b'))).toEqual(['a/b', 'abcd']);
  expect(read('data:image/png;base64,!!')).toBe(null);
  expect(read('http://a/b,c')).toBe(null);
});
