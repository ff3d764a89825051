import { expect, test } from 'vitest';
import { fileFormats, formatOf } from '../files/file-formats';
import { READABLE_FORMATS } from './readable-formats';

fileFormats.push(...READABLE_FORMATS);

const ascii = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0));
const BMP = `BM${'\0'.repeat(12)}\x28\0\0\0${'\0'.repeat(40)}`;

test.each([
  // What a file holds comes before its name.
  ['report.pdf', '%!PS-Adobe-3.0', 'EPS'],
  ['scan.png', '\xff\xd8\xff\xe0\0\x10JFIF\0\x01\x01', 'JPEG'],
  ['logo.tessary', '<svg viewBox="0 0 1 1"/>', 'SVG'],
  ['plan.svg', '\x1f\x8b\x08', 'SVG'],
  ['plan', '\x1f\x8b\x08', 'Tessary'],
  ['mail', `${' '.repeat(700)}%PDF-1.4 and more`, 'PDF'],
  ['mail', `${' '.repeat(1024)}%PDF-1.4 and more`, undefined],
  ['scan', 'MM?* and more', 'TIFF'],
  ['photo', 'RIFF____WEBP', 'WebP'],
  ['photo', BMP, 'BMP'],
  ['notes', 'BM and more, which is longer than any header', undefined],
  ['notes.txt', '999\r\ncomment\r\n0\r\nSECTION', 'DXF'],
  // The name tells where the bytes don't.
  ['drawing.ai', 'anything', 'PDF'],
  ['logo.epsi', 'anything', 'EPS'],
  ['plan.dxf', 'anything', 'DXF'],
  ['large.PSB', '8B', 'PSD'],
  ['IMG_1.HEIC', '\0\0\0\x18ftypheic', 'HEIC'],
  ['notes.txt', 'anything', 'Text'],
  ['notes', 'anything', undefined],
])('%s that begins with %j is %s', (name, start, format) => {
  expect(formatOf({ name }, ascii(start))?.name).toBe(format);
});

test('the type that a file claims comes last', () => {
  expect(formatOf({ name: 'clipboard', type: 'IMAGE/PNG' })?.name).toBe('PNG');
  expect(formatOf({ name: 'a.pdf', type: 'image/png' })?.name).toBe('PDF');
});
