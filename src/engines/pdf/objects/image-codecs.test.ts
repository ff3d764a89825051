/*
 * Tests how pictures move between `decodeImage` and `decodeAhead`. A picture that needs a codec is
 * first reported as deferred, with the streams to decode; after `decodeAhead`, the next read takes
 * the result. Small streams are built from dictionary text and raw data.
 */
import { expect, test } from 'vitest';
import { decodeImage } from './decode-image';
import { decodeAhead } from './image-codecs';
import { PdfLexer, textBytes } from './lexer';
import { PdfParser } from './parser';
import { type PdfDict, PdfStream } from './values';

const doc = { fetch: (value: unknown) => value ?? null } as Parameters<typeof decodeImage>[0];

function imageOf(entries: string, data: string): PdfStream {
  const dict = new PdfParser(new PdfLexer(textBytes(`<< ${entries} >>`))).getObj() as PdfDict;
  return new PdfStream(dict, textBytes(data));
}

test('scans are decoded ahead, and their pixels handed out once', async () => {
  const image = imageOf(
    '/Width 8 /Height 2 /Filter /CCITTFaxDecode /DecodeParms << /K -1 /Columns 8 >>',
    '\xc0',
  );
  const read = () => decodeImage(doc, image, null);
  expect(read()).toMatchObject({ kind: 'deferred', streams: [image] });
  await decodeAhead([image]);
  // Eight pixels of 1 bit fill one byte per row, so two rows give two bytes.
  expect(read()).toMatchObject({
    kind: 'packed',
    bits: 1,
    width: 8,
    height: 2,
    data: Uint8Array.of(255, 255),
  });
  // The read before removed the stored result, so the picture is deferred again.
  expect(read()).toMatchObject({ kind: 'deferred' });
});

test('what no codec can read is said when its pixels are asked for', async () => {
  const image = imageOf('/Width 8 /Height 2 /Filter /JPXDecode', 'nothing');
  // This doesn't reject: the error is stored and thrown by the next read.
  await decodeAhead([image]);
  expect(() => decodeImage(doc, image, null)).toThrow('No codestream');
});

test('photos stay as they are, unless their soft edges were mixed with a color', () => {
  const photo = '\xff\xd8\xff\xc0\0\x0b\x08\0\x01\0\x01\x01\x01\x11\0\xff\xd9';
  const image = imageOf('/Width 1 /Height 1 /Filter /DCTDecode', photo);
  const mask = imageOf('/Width 1 /Height 1 /BitsPerComponent 8', '\x80');
  image.dict.set('SMask', mask);
  expect(decodeImage(doc, image, null)).toMatchObject({ kind: 'jpeg', alpha: { gray: Uint8Array.of(128) } });
  // Now the pixels themselves are needed, so the JPEG is deferred. The mask has no codec filter
  // and isn't listed.
  mask.dict.set('Matte', [0]);
  expect(decodeImage(doc, image, null)).toEqual({ kind: 'deferred', streams: [image] });
});
