import type { Point, Rect } from '../../core/geometry/types';

/** How the copies of a tile are arranged, and which of them are in front. */
export interface TileLayout {
  tileType: 'grid' | 'brickRow' | 'brickColumn' | 'hexColumn' | 'hexRow';
  /** The shift of brick rows or columns as a fraction of a tile, such as `2/3`. */
  brickOffset: string;
  /** Tile size in points. The artwork may extend beyond it. */
  width: number;
  height: number;
  /** Which of two adjacent tiles is in front. */
  overlapH: 'left' | 'right';
  overlapV: 'top' | 'bottom';
}

/** The offset of a tile copy: `i` and `j` steps along the lattice vectors. */
export interface TileOffset {
  dx: number;
  dy: number;
  i: number;
  j: number;
}

/** The vectors to adjacent tiles, and the smallest rectangle that repeats the whole pattern. */
export interface TileLattice {
  a: Point;
  b: Point;
  cell: Rect;
}

/** Default limit for the number of listed copies. */
const MOST_COPIES = 20000;

/** Parses a fraction below 1 into numerator, denominator, and value. Returns one half for anything else. */
export function parseBrickOffset(text: string | undefined): { p: number; q: number; v: number } {
  const [, p, q] = (/^\s*(\d+)\s*\/\s*(\d+)\s*$/.exec(text ?? '') ?? []).map(Number);
  return p > 0 && p < q ? { p, q, v: p / q } : { p: 1, q: 2, v: 0.5 };
}

export function tileLattice(layout: TileLayout): TileLattice {
  const w = Math.max(layout.width || 1, 0.001);
  const h = Math.max(layout.height || 1, 0.001);
  const { q, v } = parseBrickOffset(layout.brickOffset);
  const lattice = (a: [number, number], b: [number, number], cellW: number, cellH: number): TileLattice => ({
    a: { x: a[0], y: a[1] },
    b: { x: b[0], y: b[1] },
    cell: { x: 0, y: 0, w: cellW, h: cellH },
  });
  switch (layout.tileType) {
    case 'brickRow':
      return lattice([w, 0], [v * w, h], w, q * h);
    case 'brickColumn':
      return lattice([w, v * h], [0, h], q * w, h);
    case 'hexColumn':
      return lattice([0.75 * w, h / 2], [0, h], 1.5 * w, h);
    case 'hexRow':
      return lattice([w, 0], [w / 2, 0.75 * h], w, 1.5 * h);
    default:
      return lattice([w, 0], [0, h], w, h);
  }
}

/** Returns the outline of a tile: a rectangle or a hexagon within it. */
export function tileOutline({ tileType, width, height }: TileLayout): Point[] {
  const [w, h] = [width || 1, height || 1];
  const corners = {
    hexColumn: [0, 1 / 2, 1 / 4, 0, 3 / 4, 0, 1, 1 / 2, 3 / 4, 1, 1 / 4, 1],
    hexRow: [1 / 2, 0, 1, 1 / 4, 1, 3 / 4, 1 / 2, 1, 0, 3 / 4, 0, 1 / 4],
    other: [0, 0, 1, 0, 1, 1, 0, 1],
  }[tileType === 'hexColumn' || tileType === 'hexRow' ? tileType : 'other'];
  const points: Point[] = [];
  for (let k = 0; k < corners.length; k += 2) points.push({ x: corners[k] * w, y: corners[k + 1] * h });
  return points;
}

/** Returns a function that sorts offsets in paint order, the lowest first. Rows count before columns. */
export function tileOverlapOrder({
  overlapH,
  overlapV,
}: Pick<TileLayout, 'overlapH' | 'overlapV'>): (
  e: { dx: number; dy: number },
  f: { dx: number; dy: number },
) => number {
  const down = overlapV === 'bottom' ? 1 : -1;
  const right = overlapH === 'right' ? 1 : -1;
  return (e, f) => (Math.abs(e.dy - f.dy) > 1e-9 ? down * (e.dy - f.dy) : right * (e.dx - f.dx));
}

/**
 * Returns the copies whose artwork is visible in a rectangle, in paint order. `art` is the bounding box of
 * the tile's artwork. There are too many copies if the result has `cap + 1` entries, or none because the
 * estimate exceeds four times `cap`.
 */
export function tileOffsetsCovering(
  layout: TileLayout,
  rect: Rect | null,
  art: Rect | null,
  cap = MOST_COPIES,
): TileOffset[] {
  const range = rect && art && coveringRange(layout, rect, art);
  if (!range || range.count > 4 * cap) return [];
  const { a, b } = tileLattice(layout);
  const offsets: TileOffset[] = [];
  for (let j = range.j0; j <= range.j1 && offsets.length <= cap; j++) {
    for (let i = range.i0; i <= range.i1 && offsets.length <= cap; i++) {
      const dx = i * a.x + j * b.x;
      const dy = i * a.y + j * b.y;
      const shows =
        art.x + dx < rect.x + rect.w &&
        art.x + art.w + dx > rect.x &&
        art.y + dy < rect.y + rect.h &&
        art.y + art.h + dy > rect.y;
      if (shows) offsets.push({ dx, dy, i, j });
    }
  }
  return offsets.sort(tileOverlapOrder(layout));
}

/** Whether `tileOffsetsCovering` returns no copies because there would be too many. */
export function isTilingRefused(layout: TileLayout, rect: Rect, art: Rect, cap = MOST_COPIES): boolean {
  return (coveringRange(layout, rect, art)?.count ?? 0) > 4 * cap;
}

/** Returns the range of lattice steps that contains all copies that may intersect a rectangle. */
function coveringRange(layout: TileLayout, rect: Rect, art: Rect) {
  const { a, b } = tileLattice(layout);
  const det = a.x * b.y - a.y * b.x;
  if (Math.abs(det) < 1e-12) return null;
  const [x0, y0] = [rect.x - (art.x + art.w), rect.y - (art.y + art.h)];
  const [x1, y1] = [rect.x + rect.w - art.x, rect.y + rect.h - art.y];
  const corners = [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ];
  const is = corners.map(([x, y]) => (x * b.y - y * b.x) / det);
  const js = corners.map(([x, y]) => (y * a.x - x * a.y) / det);
  const [i0, i1] = [Math.floor(Math.min(...is)) - 1, Math.ceil(Math.max(...is)) + 1];
  const [j0, j1] = [Math.floor(Math.min(...js)) - 1, Math.ceil(Math.max(...js)) + 1];
  return { i0, i1, j0, j1, count: (i1 - i0 + 1) * (j1 - j0 + 1) };
}

/**
 * Returns the block of copies shown while a pattern is edited, as columns x rows in paint order. Shifted rows
 * and columns wrap by whole tiles, so that the block stays rectangular.
 */
export function tilePreviewOffsets(
  layout: TileLayout,
  copies = '5x5',
): { dx: number; dy: number; center: boolean }[] {
  const [, columns, rows] = (/^(\d+)x(\d+)$/.exec(copies) ?? ['', 5, 5]).map(Number);
  const { a, b } = tileLattice(layout);
  const { v } = parseBrickOffset(layout.brickOffset);
  const [right, down] = [Math.floor(columns / 2), Math.floor(rows / 2)];
  const offsets: { dx: number; dy: number; center: boolean }[] = [];
  for (let r = -down; r <= down; r++) {
    for (let c = -right; c <= right; c++) {
      let [i, j] = [c, r];
      if (layout.tileType === 'brickRow') i -= Math.round(r * v);
      if (layout.tileType === 'hexRow') i -= Math.floor(r / 2);
      if (layout.tileType === 'brickColumn') j -= Math.round(c * v);
      if (layout.tileType === 'hexColumn') j -= Math.floor(c / 2);
      offsets.push({ dx: i * a.x + j * b.x, dy: i * a.y + j * b.y, center: c === 0 && r === 0 });
    }
  }
  return offsets.sort(tileOverlapOrder(layout));
}
