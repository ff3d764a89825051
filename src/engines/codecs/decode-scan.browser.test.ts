/*
 * Decodes a valid scan before and after a broken one, so a failed job must pass on its message and
 * leave the decoder usable for the next.
 */
import { expect, test } from 'vitest';
import { decodeScan } from './decode-scan';

test('a worker decodes scanned pictures, and says what is wrong with them', async () => {
  const white = {
    filter: 'CCITTFaxDecode',
    bytes: Uint8Array.of(0xc0),
    options: { K: -1, columns: 8 },
  } as const;
  expect(await decodeScan(white)).toMatchObject({ rows: 2, columns: 8, data: Uint8Array.of(255, 255) });
  const nothing = { filter: 'JPXDecode', bytes: new Uint8Array(40) } as const;
  await expect(decodeScan(nothing)).rejects.toThrow('No codestream');
  expect(await decodeScan(white)).toMatchObject({ rows: 2 });
});
