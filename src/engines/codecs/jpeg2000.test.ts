/*
 * Checks the JPEG 2000 decoder against pictures that the OpenJPEG encoder makes from computed
 * pixels. Lossless pictures have to return byte for byte under several encoder settings, while
 * lossy and truncated ones only have to stay within an average error. Handmade boxes and packet
 * headers cover what the encoder isn't used for here. The decoder engine and the encoder are
 * loaded once before the tests, as both `decodeJPX` and `encode` depend on that.
 */
import { createRequire } from 'node:module';
import { beforeAll, describe, expect, test } from 'vitest';
import { loadCodecEngine } from './codec-engine';
import { decodeJPX } from './jpeg2000';
import type { Codestream } from './jpeg2000/codestream';
import { packedHeaders } from './jpeg2000/packed-headers';

/** The encoder of another program. */
interface Encoder {
  getDecodedBuffer(info: Record<string, unknown>): Uint8Array;
  getEncodedBuffer(): Uint8Array;
  setQuality(isLossless: boolean, ratio: number): void;
  setDecompositions(levels: number): void;
  setProgressionOrder(order: number): void;
  setTileSize(size: { width: number; height: number }): void;
  setBlockDimensions(size: { width: number; height: number }): void;
  encode(): void;
}

/**
 * Odd sizes make the wavelet halves unequal. With tiles of 37 by 23, there are 3 by 3 tiles, and
 * the last has just 9 by 15 pixels.
 */
const [WIDTH, HEIGHT] = [83, 61];
let newEncoder: () => Encoder;

beforeAll(async () => {
  await loadCodecEngine();
  const load = createRequire(import.meta.url)('@cornerstonejs/codec-openjpeg/wasmjs');
  const { J2KEncoder } = await load({ print() {} });
  newEncoder = () => new J2KEncoder();
});

/** Returns a picture with soft colors, a sharp edge and some noise. */
function picture(components: number): Uint8Array {
  const value = (i: number) => {
    const [x, y, c] = [
      Math.floor(i / components) % WIDTH,
      Math.floor(i / components / WIDTH),
      i % components,
    ];
    // Values stay between 40 and 222, so none wraps around in a byte. The noise is computed from
    // the index, which makes each run the same.
    return 100 + 60 * Math.sin(x / 9 + c) + (x > y ? 40 : 0) + ((i * 7919) % 23);
  };
  return Uint8Array.from({ length: WIDTH * HEIGHT * components }, (_, i) => value(i));
}

function encode(pixels: Uint8Array, isLossless: boolean, adjust: (encoder: Encoder) => void = () => {}) {
  const encoder = newEncoder();
  const componentCount = pixels.length / WIDTH / HEIGHT;
  const info = { width: WIDTH, height: HEIGHT, bitsPerSample: 8, componentCount, isSigned: false };
  // The pixels have to be in the encoder's own buffer before `encode`. Three components also use
  // the color transform, so that its reversal is tested.
  encoder.getDecodedBuffer({ ...info, isUsingColorTransform: componentCount === 3 }).set(pixels);
  encoder.setQuality(isLossless, 0);
  // This comes after the defaults, so that a test can override them.
  adjust(encoder);
  encoder.encode();
  return encoder.getEncodedBuffer().slice();
}

describe('JPEG 2000', () => {
  test.each<[string, (encoder: Encoder) => void]>([
    ['as usual', () => {}],
    ['without a wavelet', encoder => encoder.setDecompositions(0)],
    ['in small blocks', encoder => encoder.setBlockDimensions({ width: 8, height: 32 })],
    ['resolution by resolution', encoder => encoder.setProgressionOrder(1)],
    ['place by place', encoder => encoder.setProgressionOrder(3)],
    ['in tiles of odd sizes', encoder => encoder.setTileSize({ width: 37, height: 23 })],
  ])('lossless pictures come back to the last bit: %s', (_, adjust) => {
    for (const components of [1, 3]) {
      const pixels = picture(components);
      const read = decodeJPX(encode(pixels, true, adjust));
      expect(read).toMatchObject({ width: WIDTH, height: HEIGHT, comps: components, alpha: false });
      expect(read.colorSpace).toBe(components === 3 ? 'rgb' : 'gray');
      // Comparing to a single number keeps a failure short, as there are up to 15,189 bytes.
      expect(Buffer.compare(read.data, pixels)).toBe(0);
    }
  });

  test('a file that claims colors but has only light is gray', () => {
    const box = (type: string, data: ArrayLike<number>) => {
      const head = Buffer.from(`\0\0\0\0${type}`, 'latin1');
      // The length includes the 8 bytes of the head: `colr` with 7 bytes of data gets 15, and
      // `jp2h` around it 23.
      head.writeUInt32BE(8 + data.length);
      return [...head, ...Array.from(data)];
    };
    const pixels = picture(1);
    // Method 1 with color space 16 claims RGB, but the codestream has only one component.
    const header = box('jp2h', box('colr', [1, 0, 0, 0, 0, 0, 16]));
    const read = decodeJPX(Uint8Array.from([...header, ...box('jp2c', encode(pixels, true))]));
    expect([read.colorSpace, read.comps, Buffer.compare(read.data, pixels)]).toEqual(['gray', 1, 0]);
  });

  test('headers of packets that stand apart belong to the parts of tiles in the order of the file', () => {
    const header = (data: number[]) => ({
      coc: new Map(),
      qcc: new Map(),
      rgn: new Map(),
      packed: data.length ? [{ index: 0, data: Uint8Array.from(data) }] : [],
    });
    const tile = (index: number, ...starts: number[]) =>
      [index, { ...header([]), index, parts: starts.map(start => ({ start, end: start + 9 })) }] as const;
    // Each piece follows its length in 4 bytes: 10, then 20 and 21, then 11, then 22. The parts
    // start at 100, 200, 300 and 400, which alternate between tiles 0 and 1, so tile 0 gets 10 and
    // 11.
    const common = [0, 0, 0, 1, 10, 0, 0, 0, 2, 20, 21, 0, 0, 0, 1, 11, 0, 0, 0, 1, 22];
    const tiles = new Map([tile(0, 100, 300), tile(1, 200, 400)]);
    const found = packedHeaders({ header: header(common), tiles } as unknown as Codestream);
    expect([0, 1].map(index => [...found.get(index)!])).toEqual([
      [10, 11],
      [20, 21, 22],
    ]);
  });

  test('lossy ones come close, and cut ones less close', () => {
    const pixels = picture(3);
    const bytes = encode(pixels, false);
    const error = (data: Uint8Array) =>
      data.reduce((sum, v, i) => sum + Math.abs(v - pixels[i]), 0) / data.length;
    expect(error(decodeJPX(bytes).data)).toBeLessThan(2);
    // The wide limit only shows that half of the data still gives a recognizable result instead of
    // an error.
    expect(error(decodeJPX(bytes.subarray(0, bytes.length / 2)).data)).toBeLessThan(60);
  });

  test('what is no picture, or far too large, is refused', () => {
    const bytes = encode(picture(1), true);
    expect(() => decodeJPX(bytes.subarray(0, 20))).toThrow('Missing codestream headers');
    // Zeros don't start like a bare codestream, so they are read as one box of an unknown type
    // that reaches to the end.
    expect(() => decodeJPX(new Uint8Array(40))).toThrow('No codestream');
    const huge = bytes.slice();
    // These bytes are the width and height in the SIZ segment of the bare codestream, which become
    // about 2.1 billion each.
    huge.fill(0x7f, 8, 16);
    expect(() => decodeJPX(huge)).toThrow('too large');
  });
});
