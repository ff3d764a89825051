/**
 * How a JPEG asks to be turned, by its EXIF data: 1 is upright. Browsers turn such pictures when they draw them; other
 * programs that are handed the bytes don't.
 */
export function jpegOrientation(bytes: Uint8Array): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    for (let at = 2; view.getUint8(at) === 0xff; ) {
      const marker = view.getUint8(at + 1);
      // The picture itself begins; nothing about it comes any more.
      if (marker === 0xda || marker === 0xd9) return 1;
      // "Exif" and two zeros.
      if (marker === 0xe1 && view.getUint32(at + 4) === 0x45786966 && view.getUint16(at + 8) === 0)
        return orientationIn(view, at + 10);
      at += 2 + view.getUint16(at + 2);
    }
  } catch {
    // The header is cut off.
  }
  return 1;
}

const ORIENTATION = 0x0112;

function orientationIn(view: DataView, start: number): number {
  const isLittle = view.getUint16(start) === 0x4949;
  const directory = start + view.getUint32(start + 4, isLittle);
  const count = view.getUint16(directory, isLittle);
  for (let i = 0; i < count; i++) {
    const entry = directory + 2 + 12 * i;
    if (view.getUint16(entry, isLittle) !== ORIENTATION) continue;
    const value = view.getUint16(entry + 8, isLittle);
    return value >= 1 && value <= 8 ? value : 1;
  }
  return 1;
}
