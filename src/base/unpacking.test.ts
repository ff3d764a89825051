/*
 * Packs a few inputs with Node's zlib or the LZW encoder and compares what `inflateBytes` and
 * `lzwDecode` make of them. Besides whole round trips, it covers input that ends early and output
 * that is capped.
 */
import { deflateRawSync, deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { inflateBytes } from './inflate';
import { lzwDecode, lzwEncode } from './lzw';

const text = new TextEncoder().encode('One path, two paths, three paths. '.repeat(2000));
/**
 * At 70,000 bytes this is longer than the 65,535 that one stored deflate block can hold, so level
 * 0 needs several blocks.
 */
const noise = Uint8Array.from({ length: 70_000 }, (_, i) => (Math.imul(i, 2654435761) >>> 13) & 255);
const none = new Uint8Array();

test.each([
  ['text', text],
  ['noise', noise],
  ['equal bytes', new Uint8Array(300)],
  ['nothing', none],
])('what was packed comes back: %s', (_, bytes) => {
  expect(Buffer.compare(lzwDecode(lzwEncode(bytes)), bytes)).toBe(0);
  // `deflateSync` adds a zlib header and `deflateRawSync` doesn't, so `inflateBytes` must accept
  // both.
  for (const level of [0, 1, 9])
    for (const packed of [deflateSync(bytes, { level }), deflateRawSync(bytes, { level })])
      expect(Buffer.compare(inflateBytes(packed), bytes)).toBe(0);
});

test('cut and damaged data gives what stands before', () => {
  const packed = deflateSync(text);
  const part = inflateBytes(packed.subarray(0, packed.length >> 1));
  expect(part.length).toBeGreaterThan(100);
  expect(Buffer.compare(part, text.subarray(0, part.length))).toBe(0);
  expect(lzwDecode(lzwEncode(text).subarray(0, 500)).length).toBeGreaterThan(500);
  // The low three bits of 7 announce a last block of type 3, which deflate reserves.
  expect(() => inflateBytes(Uint8Array.of(7, 7, 7))).toThrow('Bad block type');
});

test('unpacking stops at the limit', () => {
  const zeros = new Uint8Array(5_000_000);
  expect(inflateBytes(deflateSync(zeros), 1000).length).toBe(1000);
  expect(lzwDecode(lzwEncode(zeros), 1, 1000).length).toBe(1000);
});
