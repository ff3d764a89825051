/*
 * Finds the codestream in a JP2 file and collects what the boxes around it say about colors and
 * channels. One walker lists the boxes of the file and then those within `jp2h`, whose contents
 * are read through views limited to their box. Without a codestream it throws, whereas missing
 * color boxes leave null or an empty list, so that the caller can go by the components alone.
 */
import { JpxError } from './codestream';

/** The properties of the components, from the boxes around a codestream. */
export interface Jp2Header {
  /** Null for others, such as profiles. */
  colorSpace: 'rgb' | 'gray' | 'sycc' | 'cmyk' | 'lab' | null;
  /** The colors by index. Each has a value from 0 to 1 for every column. */
  palette: readonly (readonly number[])[] | null;
  /** The component of each channel, and the palette column in which it is looked up. */
  mapping: readonly { component: number; isLookedUp: boolean; column: number }[] | null;
  /** The types of channels: 0 is a color, 1 and 2 are opacity. */
  definitions: readonly { channel: number; type: number; association: number }[];
  /** The position of the codestream. */
  start: number;
  end: number;
}

/** Reads the boxes of a JP2 file. */
export function readJp2Header(bytes: Uint8Array): Jp2Header {
  // The offset matters if `bytes` is only a part of a larger buffer.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const top = readJp2Boxes(bytes, view, 0, bytes.length);
  const stream = top.find(box => box.type === 'jp2c');
  if (!stream) throw new JpxError('No codestream in the JPEG 2000 file');
  const header: Jp2Header = {
    colorSpace: null,
    palette: null,
    mapping: null,
    definitions: [],
    start: stream.start,
    end: stream.end,
  };
  const outer = top.find(box => box.type === 'jp2h');
  const boxes = outer ? readJp2Boxes(bytes, view, outer.start, outer.end) : [];
  const data = (type: string) => {
    const box = boxes.find(each => each.type === type);
    return box ? new DataView(bytes.buffer, bytes.byteOffset + box.start, box.end - box.start) : null;
  };
  const color = data('colr');
  // The number of the color space follows three single bytes, hence the 7. Methods other than 1
  // leave null.
  if (color && color.byteLength >= 7 && color.getUint8(0) === 1)
    header.colorSpace = SPACES.get(color.getUint32(3)) ?? null;
  const palette = data('pclr');
  if (palette) header.palette = readPalette(palette);
  const mapping = data('cmap');
  if (mapping)
    header.mapping = Array.from({ length: mapping.byteLength >> 2 }, (_, i) => ({
      component: mapping.getUint16(4 * i),
      isLookedUp: mapping.getUint8(4 * i + 2) === 1,
      column: mapping.getUint8(4 * i + 3),
    }));
  const definitions = data('cdef');
  if (definitions && definitions.byteLength >= 2)
    header.definitions = Array.from(
      { length: Math.min(definitions.getUint16(0), Math.floor((definitions.byteLength - 2) / 6)) },
      (_, i) => ({
        channel: definitions.getUint16(2 + 6 * i),
        type: definitions.getUint16(4 + 6 * i),
        association: definitions.getUint16(6 + 6 * i),
      }),
    );
  return header;
}

const SPACES = new Map<number, Jp2Header['colorSpace']>([
  [12, 'cmyk'],
  [14, 'lab'],
  [16, 'rgb'],
  [17, 'gray'],
  [18, 'sycc'],
  [20, 'rgb'],
  [21, 'rgb'],
  [22, 'rgb'],
]);

/**
 * `start` is after the head of the box, and `end` is just past its data.
 */
interface Box {
  type: string;
  start: number;
  end: number;
}

function readJp2Boxes(bytes: Uint8Array, view: DataView, from: number, end: number): Box[] {
  const boxes: Box[] = [];
  for (let at = from; at + 8 <= end; ) {
    const short = view.getUint32(at);
    const isLong = short === 1 && at + 16 <= end;
    const head = isLong ? 16 : 8;
    // A short length of 1 announces one of 8 bytes, and 0 means that the box reaches to the end.
    // Shifting would overflow 32 bits, hence the multiplication.
    const length = isLong ? view.getUint32(at + 8) * 2 ** 32 + view.getUint32(at + 12) : short || end - at;
    // A box shorter than its head is damaged, and a length of 0 in the long form would repeat this
    // loop forever.
    if (length < head) break;
    // A box that is cut off keeps what is there, so an incomplete codestream can still be decoded.
    const next = Math.min(at + length, end);
    boxes.push({ type: String.fromCharCode(...bytes.subarray(at + 4, at + 8)), start: at + head, end: next });
    at = next;
  }
  return boxes;
}

function readPalette(view: DataView): number[][] | null {
  if (view.byteLength < 3) return null;
  const columns = view.getUint8(2);
  let at = 3 + columns;
  if (at > view.byteLength) return null;
  // The low 7 bits hold the depth minus one, so 7 means 8 bits. The sign bit is ignored.
  const bits = Array.from({ length: columns }, (_, i) => (view.getUint8(3 + i) & 127) + 1);
  const rowBytes = bits.reduce((sum, each) => sum + Math.ceil(each / 8), 0);
  // Only complete rows count. Depths of 8, 8 and 12 bits take 4 bytes per row, so 30 bytes give 7
  // colors.
  const count = rowBytes ? Math.min(view.getUint16(0), Math.floor((view.byteLength - at) / rowBytes)) : 0;
  return Array.from({ length: count }, () =>
    bits.map(each => {
      let value = 0;
      for (let i = 0; i < Math.ceil(each / 8); i++) value = value * 256 + view.getUint8(at++);
      // Scales to the range from 0 to 1: with 12 bits, 4095 becomes 1.
      return value / (2 ** each - 1);
    }),
  );
}
