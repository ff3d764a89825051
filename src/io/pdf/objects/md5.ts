/** Bits that each step of a round turns by, four steps at a time. */
const TURNS = [
  [7, 12, 17, 22],
  [5, 9, 14, 20],
  [4, 11, 16, 23],
  [6, 10, 15, 21],
];
/**
 * Values of 2 ** 31 and more wrap to negative numbers with the same 32 bits, which is enough
 * because the sums are cut to 32 bits anyway.
 */
const SINES = Int32Array.from({ length: 64 }, (_, i) => Math.floor(Math.abs(Math.sin(i + 1)) * 2 ** 32));

/**
 * The MD5 digest (RFC 1321), 16 bytes. The encryption of PDF files is built on it; nothing else should be.
 */
export function md5Digest(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  // The nine extra bytes are the 0x80 mark and the eight-byte length: 55 bytes still fit one block
  // of 64, while 56 need 128.
  const length = Math.ceil((bytes.length + 9) / 64) * 64;
  const padded = new Uint8Array(length);
  padded.set(bytes);
  padded[bytes.length] = 0x80;
  const view = new DataView(padded.buffer);
  view.setUint32(length - 8, bytes.length * 8, true);
  // The upper half of the bit count, as the line before keeps only its lower 32 bits.
  view.setUint32(length - 4, Math.floor(bytes.length / 2 ** 29), true);

  const state = new Int32Array([0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476]);
  for (let at = 0; at < length; at += 64) {
    let [a, b, c, d] = state;
    for (let i = 0; i < 64; i++) {
      const round = i >> 4;
      let mixed: number;
      let word: number;
      if (round === 0) [mixed, word] = [(b & c) | (~b & d), i];
      else if (round === 1) [mixed, word] = [(d & b) | (~d & c), (5 * i + 1) % 16];
      else if (round === 2) [mixed, word] = [b ^ c ^ d, (3 * i + 5) % 16];
      else [mixed, word] = [c ^ (b | ~d), (7 * i) % 16];
      const sum = (a + mixed + SINES[i] + view.getInt32(at + 4 * word, true)) | 0;
      const turn = TURNS[round][i % 4];
      // This must come before b changes, since c takes the old b and the next line still adds to
      // it.
      [a, d, c] = [d, c, b];
      b = (b + ((sum << turn) | (sum >>> (32 - turn)))) | 0;
    }
    // The typed array wraps these sums to 32 bits.
    state[0] += a;
    state[1] += b;
    state[2] += c;
    state[3] += d;
  }
  const digest = new Uint8Array(16);
  const out = new DataView(digest.buffer);
  state.forEach((value, i) => {
    out.setInt32(4 * i, value, true);
  });
  return digest;
}
