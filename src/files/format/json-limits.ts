/** Nothing that a document holds lies deeper, and whoever writes it again walks down by calls. */
const MAX_DEPTH = 1000;

/** Lists and records in a file; the largest document has a fraction of them. */
export const MAX_CONTAINERS = 8_000_000;

const [QUOTE, BACKSLASH] = [0x22, 0x5c];

/**
 * Whether JSON text can be parsed without exhausting the browser's memory, which ends the page at once. A small
 * packed file can unpack to a hundred million opening brackets.
 */
export function isBearableJson(bytes: Uint8Array, most = MAX_CONTAINERS): boolean {
  let depth = 0;
  let containers = 0;
  for (let i = 0; i < bytes.length; i++) {
    const byte = bytes[i];
    if (byte === QUOTE) {
      i = endOfString(bytes, i);
      continue;
    }
    // Square and curly brackets differ in this one bit.
    const bracket = byte | 0x20;
    if (bracket === 0x7d) depth--;
    else if (bracket === 0x7b && (++depth > MAX_DEPTH || ++containers > most)) return false;
  }
  return true;
}

function endOfString(bytes: Uint8Array, start: number): number {
  for (let end = start + 1; end < bytes.length; end++) {
    if (bytes[end] === QUOTE) return end;
    if (bytes[end] === BACKSLASH) end++;
  }
  return bytes.length;
}
