/*
 * Checks how `detectForeignFormat` weighs first bytes against the file name, with rows for the
 * edges of the PDF search and for starts too short to test.
 */
import { expect, test } from 'vitest';
import { detectForeignFormat } from './detect-format';

/**
 * One byte per character, so `\x89` stays the single byte 0x89; UTF-8 encoding would make two of
 * it.
 */
const ascii = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0));

test.each([
  ['report.pdf', '%!PS-Adobe-3.0', 'eps'],
  ['mail', `${' '.repeat(700)}%PDF-1.4 and more`, 'pdf'],
  ['mail', `${' '.repeat(1020)}%PDF`, null],
  ['drawing.ai', `${' '.repeat(1020)}%PDF`, 'pdf'],
  ['photo.bmp', 'BM and more', 'raster'],
  ['data.bin', 'BM and more', null],
  ['scan', 'MM?* and more', 'raster'],
  ['photo.PNG', '\x89PNG and more', 'raster'],
  ['photo', 'RIFF____WEBP', 'raster'],
  ['notes.txt', '999\r\ncomment\r\n0\r\nSECTION', 'dxf'],
  ['plan.dxf', 'anything', 'dxf'],
  ['large.psb', '8B', 'raster'],
  ['notes.txt', 'anything', null],
])('%s that begins with %j is %s', (name, start, format) => {
  expect(detectForeignFormat(name, ascii(start))).toBe(format);
});
