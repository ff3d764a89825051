/*
 * Times the decoding of a scanned page in two formats against fixed limits, and of a JPEG 2000
 * picture against a compiled library. The codec engine is loaded before the first decoder runs.
 * The scans come from disk, while the picture is computed and then encoded by the same library
 * that serves as the baseline, so both decoders get the same bytes.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { test } from 'vitest';
import { loadCodecEngine } from '../src/engines/codecs/codec-engine';
import { decodeCCITT } from '../src/engines/codecs/fax';
import { decodeJBIG2 } from '../src/engines/codecs/jbig2';
import { decodeJPX } from '../src/engines/codecs/jpeg2000';
import '../test/fixtures/fetch-files';
import { bestTime, onThisMachine, report } from './measure';

/** The measured part of the library to which JPEG 2000 decoding is compared. */
interface Library {
  /**
   * The order of calls matters: getDecodedBuffer takes the picture's format and returns the memory
   * for its pixels, which has to be filled before encode().
   */
  J2KEncoder: new () => {
    getDecodedBuffer(info: Record<string, unknown>): Uint8Array;
    setQuality(isLossless: boolean, ratio: number): void;
    encode(): void;
    getEncodedBuffer(): Uint8Array;
  };
  J2KDecoder: new () => {
    getEncodedBuffer(length: number): Uint8Array;
    decode(): void;
  };
}

const scan = (name: string) => new Uint8Array(readFileSync(new URL(`scans/${name}`, import.meta.url)));

test('scanned pages and photos', async () => {
  await loadCodecEngine();
  const [fax, jbig2] = [scan('page.g4'), scan('page.jb2')];
  // A negative K stands for purely two-dimensional coding, known as Group 4.
  const page = { K: -1, columns: 4958, rows: 7017 };
  report('Scans', [
    {
      name: 'a page of A4 at 600 dpi in fax codes, against 60 ms',
      ms: await bestTime(() => decodeCCITT(fax, page)),
      baseline: onThisMachine(60),
      bound: 1,
    },
    {
      name: 'the same in JBIG2, against 200 ms',
      ms: await bestTime(() => decodeJBIG2(jbig2)),
      baseline: onThisMachine(200),
      bound: 1,
    },
  ]);

  // An ES module has no require of its own, so one is created here to load the library.
  const load = createRequire(import.meta.url)('@cornerstonejs/codec-openjpeg/wasmjs');
  const library: Library = await load();
  for (const isLossless of [true, false]) {
    const bytes = encodePhoto(library, isLossless);
    const decoder = new library.J2KDecoder();
    report(`JPEG 2000, 10 million pixels, ${isLossless ? 'lossless' : 'lossy'}`, [
      {
        name: 'against the compiled library',
        ms: await bestTime(() => decodeJPX(bytes), 3),
        baseline: await bestTime(() => {
          // The decoder reads from its own memory, so copying the input there is part of each run.
          decoder.getEncodedBuffer(bytes.length).set(bytes);
          decoder.decode();
        }, 3),
        bound: 1.5,
      },
    ]);
  }
});

/** Encodes a photo-like picture: soft shapes, edges and grain. */
function encodePhoto(library: Library, isLossless: boolean): Uint8Array {
  const [width, height] = [3872, 2592];
  const encoder = new library.J2KEncoder();
  const size = {
    width,
    height,
    bitsPerSample: 8,
    componentCount: 3,
    isSigned: false,
    isUsingColorTransform: true,
  };
  const pixels = encoder.getDecodedBuffer(size);
  let seed = 1;
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      // The products stay far below 2 ** 53, so the numbers are exact and the grain is the same
      // each time. The first seed is 48,271, which leaves 4 when divided by 9 and gives a grain of
      // 0.
      seed = (seed * 48_271) % 2_147_483_647;
      const grain = (seed % 9) - 4;
      const soft = 90 * Math.sin(x / 310) * Math.cos(y / 230) + 20 * Math.sin((x + y) / 17);
      const edge = (x % 640) + (y % 480) > 600 ? 30 : 0;
      // The soft shapes weigh 1, 0.8 and 0.6 in the three channels. The sum can reach 120 + 110 +
      // 30 + 4 = 264, and a byte array would wrap that around to 8 without the limits.
      for (let c = 0; c < 3; c++)
        pixels[3 * (y * width + x) + c] = Math.max(0, Math.min(255, 120 + soft * (1 - c / 5) + edge + grain));
    }
  encoder.setQuality(isLossless, 0);
  encoder.encode();
  // The copy no longer depends on the encoder's memory.
  return encoder.getEncodedBuffer().slice();
}
