/** Maximum nesting. Valid documents stay below it, and writing them is recursive. */
const MAX_DEPTH = 1000;

/** Maximum number of arrays and objects in a file. Even the largest documents have far fewer. */
export const MAX_CONTAINERS = 8_000_000;

const [QUOTE, BACKSLASH] = [0x22, 0x5c];

/**
 * Whether JSON can be parsed without running out of memory, which would crash the page. A small compressed
 * file can unpack to a hundred million opening brackets.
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
    // Square and curly brackets differ only in this bit.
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
