/** Joins all parts in one array. Returns a single part unchanged. */
export function joinBytes(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  if (parts.length === 1) return parts[0] as Uint8Array<ArrayBuffer>;
  const joined = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    joined.set(part, at);
    at += part.length;
  }
  return joined;
}

/** Returns a whole number as four bytes, the highest first. */
export function bigEndian(value: number): Uint8Array {
  return Uint8Array.of(value >>> 24, value >>> 16, value >>> 8, value);
}

/** Encodes bytes as standard base64 with padding (RFC 4648). */
export function bytesToBase64(bytes: Uint8Array): string {
  // A multiple of three, so that no padding is needed between the pieces.
  const step = 3 * 4096;
  let text = '';
  for (let at = 0; at < bytes.length; at += step) {
    text += btoa(String.fromCharCode(...bytes.subarray(at, at + step)));
  }
  return text;
}

/** Decodes standard base64. Throws if the text is invalid. */
export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let k = 0; k < binary.length; k++) bytes[k] = binary.charCodeAt(k);
  return bytes;
}

let crcTables: Uint32Array | undefined;

/** Returns the checksum table for each byte, and for the byte followed by one, two or three more. */
function makeCrcTables(): Uint32Array {
  const tables = new Uint32Array(1024);
  for (let n = 0; n < 256; n++) {
    let crc = n;
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1;
    tables[n] = crc;
  }
  for (let n = 256; n < 1024; n++) tables[n] = (tables[n - 256] >>> 8) ^ tables[tables[n - 256] & 0xff];
  return tables;
}

/**
 * Returns the CRC-32 of ZIP, gzip and PNG as an unsigned number. Processes four bytes at a time, since
 * archives can be large.
 */
export function crc32(bytes: Uint8Array): number {
  crcTables ??= makeCrcTables();
  const tables = crcTables;
  const { length } = bytes;
  let crc = -1;
  let i = 0;
  for (; i + 4 <= length; i += 4) {
    crc ^= bytes[i] | (bytes[i + 1] << 8) | (bytes[i + 2] << 16) | (bytes[i + 3] << 24);
    crc =
      tables[768 + (crc & 0xff)] ^
      tables[512 + ((crc >>> 8) & 0xff)] ^
      tables[256 + ((crc >>> 16) & 0xff)] ^
      tables[crc >>> 24];
  }
  for (; i < length; i++) crc = (crc >>> 8) ^ tables[(crc ^ bytes[i]) & 0xff];
  return ~crc >>> 0;
}
