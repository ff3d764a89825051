/** Decodes run-length data to exactly `length` bytes. Missing bytes are 0. */
export function packBitsDecode(data: Uint8Array, length: number): Uint8Array<ArrayBuffer> {
  const output = new Uint8Array(length);
  let to = 0;
  for (let at = 0; to < length && at < data.length; ) {
    const head = data[at++];
    if (head < 128) {
      // 2 copies the next 3 bytes. The run is cut to the space left, since `set` throws if it
      // doesn't fit.
      const run = data.subarray(at, at + Math.min(head + 1, length - to));
      output.set(run, to);
      to += run.length;
      at += head + 1;
    } else if (head > 128) {
      // 254 repeats the next byte 3 times. `fill` stops at the end by itself and writes a missing
      // byte as 0.
      output.fill(data[at++], to, to + 257 - head);
      to += 257 - head;
    }
  }
  return output;
}
