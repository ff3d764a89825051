/** Returns the kerning of two glyphs in font units. */
export type PairKerning = (left: number, right: number) => number;

/** Reads the horizontal pairs in a `kern` table, which older fonts use. */
export function readKernTable(table: Uint8Array): PairKerning {
  const view = new DataView(table.buffer, table.byteOffset, table.byteLength);
  const pairs = new Map<number, number>();
  const count = view.getUint16(0) === 0 ? view.getUint16(2) : 0;
  for (let i = 0, start = 4; i < count; i++) {
    const length = view.getUint16(start + 2);
    // The upper byte is the format, and the lower byte must only have the flag "horizontal".
    if (view.getUint16(start + 4) === 1) {
      const entries = start + 14;
      for (let k = 0; k < view.getUint16(start + 6); k++)
        pairs.set(view.getUint32(entries + 6 * k), view.getInt16(entries + 6 * k + 4));
    }
    start += length;
  }
  return (left, right) => pairs.get(left * 0x10000 + right) ?? 0;
}
