import { roundTo } from '../../base/numbers';
import type { Rect } from '../../core/geometry/types';
import { byteText } from '../../engines/pdf/objects/lexer';
import { startsWith } from '../../engines/pictures/signatures';

/** The first bytes of a DOS EPS file. */
const DOS_MAGIC = '\xc5\xd0\xd3\xc6';
/** How many bytes may precede the first comment. */
const MOST_LEADING = 64;
const LEADING = new Set([4, 10, 13, 32]);

/**
 * How many bytes are searched for descriptive comments. Values that weren't known at the start of a file are
 * at its end.
 */
const HEAD = 65_536;
const TAIL = 16_384;

const isDosEps = (bytes: Uint8Array) => bytes.length > 30 && startsWith(bytes, DOS_MAGIC);

export function isPostScript(bytes: Uint8Array): boolean {
  if (isDosEps(bytes)) return true;
  let at = 0;
  while (at < MOST_LEADING && LEADING.has(bytes[at])) at++;
  return startsWith(bytes, '%!', at);
}

export interface EpsSections {
  ps: Uint8Array;
  /** Preview pictures for programs that can't read PostScript. */
  wmf: Uint8Array | null;
  tiff: Uint8Array | null;
}

/** Splits a file into its program and previews. */
export function dosEpsSections(bytes: Uint8Array): EpsSections {
  if (!isDosEps(bytes)) return { ps: bytes, wmf: null, tiff: null };
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const [ps, wmf, tiff] = [4, 12, 20].map(at => {
    const [offset, length] = [view.getUint32(at, true), view.getUint32(at + 4, true)];
    return offset && length && offset + length <= bytes.length
      ? bytes.subarray(offset, offset + length)
      : null;
  });
  return { ps: ps ?? new Uint8Array(), wmf, tiff };
}

export interface DscInfo {
  bbox: Rect | null;
  /** 0 if the file doesn't state it. */
  pages: number;
}

/** Reads the comments that describe a program. Ignores the comments of embedded files. */
export function epsDscInfo(ps: Uint8Array): DscInfo {
  const parts = [
    byteText(ps, 0, Math.min(ps.length, HEAD)).split('%%BeginDocument')[0],
    byteText(ps, Math.max(0, ps.length - TAIL))
      .split('%%EndDocument')
      .at(-1)!,
  ];
  const valuesOf = (key: string) =>
    parts.flatMap(part =>
      Array.from(part.matchAll(new RegExp(`^%%${key}:([^\\r\\n]*)`, 'gm')), ([, text]) => text),
    );
  const boxes = ['HiResBoundingBox', 'BoundingBox'].flatMap(valuesOf).flatMap(boxOf);
  const pages = valuesOf('Pages').map(text => Number(text.trim().split(/\s+/)[0]));
  return { bbox: boxes[0] ?? null, pages: pages.find(count => count >= 1) ?? 0 };
}

function boxOf(text: string): Rect[] {
  const [x1, y1, x2, y2, ...others] = text.trim().split(/\s+/).map(Number);
  const isBox = !others.length && [x1, y1, x2, y2].every(Number.isFinite) && x2 > x1 && y2 > y1;
  return isBox ? [{ x: x1, y: y1, w: roundTo(x2 - x1, 6), h: roundTo(y2 - y1, 6) }] : [];
}
