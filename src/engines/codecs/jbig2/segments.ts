import type { Stream } from './reader';

/** A segment of a JBIG2 file. `type` tells what it contains. */
export interface Segment {
  readonly stream: Stream;
  readonly number: number;
  readonly type: number;
  /** The numbers of the segments to which it refers. */
  readonly references: readonly number[];
  /** The position of its data. */
  readonly start: number;
  readonly end: number;
}

export const END_OF_FILE = 51;
const UNKNOWN = 0xffffffff;

/** Returns the segments of a stream from a PDF file, in which data follow each header. */
export function readSegments(stream: Stream): Segment[] {
  const { bytes } = stream;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const segments: Segment[] = [];
  for (let at = 0; at + 11 <= bytes.length; ) {
    const segment = readSegment(stream, view, at);
    if (!segment) break;
    segments.push(segment);
    if (segment.type === END_OF_FILE) break;
    at = segment.end;
  }
  return segments;
}

/** Returns null if the data end within the header. */
function readSegment(stream: Stream, view: DataView, at: number): Segment | null {
  const number = view.getUint32(at);
  const flags = view.getUint8(at + 4);
  let count = view.getUint8(at + 5) >> 5;
  let next = at + 6;
  if (count === 7) {
    count = view.getUint32(at + 5) & 0x1fffffff;
    next = at + 9 + Math.ceil((count + 1) / 8);
  }
  const size = number <= 256 ? 1 : number <= 65_536 ? 2 : 4;
  const afterReferences = next + count * size;
  const start = afterReferences + (flags & 64 ? 4 : 1) + 4;
  if (start > view.byteLength) return null;
  const references = Array.from({ length: count }, (_, i) => {
    const from = next + i * size;
    return size === 1 ? view.getUint8(from) : size === 2 ? view.getUint16(from) : view.getUint32(from);
  });
  const length = view.getUint32(start - 4);
  const end = length === UNKNOWN ? endOfUnknown(stream.bytes, start) : start + length;
  return { stream, number, type: flags & 63, references, start, end: Math.min(end, view.byteLength) };
}

/**
 * Returns the end of a generic region with an unknown length. It is marked, and followed by the number of
 * rows.
 */
function endOfUnknown(bytes: Uint8Array, start: number): number {
  const isFax = bytes[start + 17] & 1;
  const [first, second] = isFax ? [0, 0] : [0xff, 0xac];
  for (let at = start + 18; at + 6 <= bytes.length; at++)
    if (bytes[at] === first && bytes[at + 1] === second) return at + 6;
  return bytes.length;
}
