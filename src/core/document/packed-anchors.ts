import type { Anchor } from '../geometry/types';

/**
 * The anchors of a path as numbers in a buffer shared by many paths. Takes less than half the memory of
 * records.
 */
export interface PackedAnchors {
  page: Float64Array;
  start: number;
  end: number;
}

const NUMBERS_OF_ANCHOR = 6;
const PAGE_LENGTH = 8192;

let page = new Float64Array(0);
let used = 0;

/** Packed anchors by their list, so that two consecutive steps share them and recognize it. */
const known = new WeakMap<readonly Anchor[], PackedAnchors>();

/**
 * Packs a list of plain anchors. Returns everything else unchanged, including anchors with rounded corners.
 */
export function packAnchors(anchors: unknown): unknown {
  if (!Array.isArray(anchors) || anchors.some((anchor: Anchor) => anchor.corner)) return anchors;
  const packed = known.get(anchors) ?? pack(anchors);
  known.set(anchors, packed);
  return packed;
}

export function unpackAnchors(packed: unknown): unknown {
  if (!isPacked(packed)) return packed;
  const anchors: Anchor[] = [];
  for (let i = packed.start; i < packed.end; i += NUMBERS_OF_ANCHOR) {
    const { page } = packed;
    anchors.push({
      x: page[i],
      y: page[i + 1],
      ix: page[i + 2],
      iy: page[i + 3],
      ox: page[i + 4],
      oy: page[i + 5],
    });
  }
  known.set(anchors, packed);
  return anchors;
}

export const isPacked = (value: unknown): value is PackedAnchors =>
  (value as PackedAnchors | undefined)?.page instanceof Float64Array;

function pack(anchors: readonly Anchor[]): PackedAnchors {
  const length = anchors.length * NUMBERS_OF_ANCHOR;
  if (used + length > page.length) {
    page = new Float64Array(Math.max(PAGE_LENGTH, length));
    used = 0;
  }
  const start = used;
  for (const { x, y, ix, iy, ox, oy } of anchors) {
    page[used++] = x;
    page[used++] = y;
    page[used++] = ix;
    page[used++] = iy;
    page[used++] = ox;
    page[used++] = oy;
  }
  return { page, start, end: used };
}
