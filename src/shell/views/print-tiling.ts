import { rectCorners } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import { declarePreferences } from '../../core/document/preferences';
import { mmToPt } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import type { View } from '../../core/editor/view';
import type { Point, Rect } from '../../core/geometry/types';
import { CANVAS_FONT } from '../../core/render/screen/canvas-marks';
import type { App } from '../app/app';

/** The paper for the print tiling preview. */
export interface PrintTilingSettings {
  paper: string;
  orientation: 'portrait' | 'landscape';
  /** The unprintable margin at each edge, in points. */
  margin: number;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    printTiling: PrintTilingSettings;
  }
}
declarePreferences({ printTiling: { paper: 'letter', orientation: 'portrait', margin: 18 } });
declare module '../../core/document/node' {
  interface RootRecord {
    /** The corner of the first page. Defaults to that of the first artboard. */
    printTiling?: Point | null;
  }
}

export const TILING_PAPER_SIZES: Readonly<Record<string, { label: string; w: number; h: number }>> = {
  letter: { label: 'Letter (8.5 × 11 in)', w: 612, h: 792 },
  legal: { label: 'Legal (8.5 × 14 in)', w: 612, h: 1008 },
  tabloid: { label: 'Tabloid (11 × 17 in)', w: 792, h: 1224 },
  a4: { label: 'A4 (210 × 297 mm)', w: mmToPt(210), h: mmToPt(297) },
  a3: { label: 'A3 (297 × 420 mm)', w: mmToPt(297), h: mmToPt(420) },
};

export interface TilingPage {
  w: number;
  h: number;
  margin: number;
}

/**
 * A printed page. `i` and `j` are its column and row relative to the first page, `n` is its number in reading
 * order.
 */
export interface PrintTile extends Rect {
  i: number;
  j: number;
  n: number;
}

export function printTilingPage({ prefs }: App): TilingPage {
  const { paper, orientation, margin } = prefs.get('printTiling');
  const known = Object.hasOwn(TILING_PAPER_SIZES, paper);
  const { w, h } = TILING_PAPER_SIZES[known ? paper : 'letter'];
  return orientation === 'landscape' ? { w: h, h: w, margin } : { w, h, margin };
}

export function tilingOrigin({ root, artboards }: Document): Point {
  const { x, y } = root.printTiling ?? artboards[0] ?? { x: 0, y: 0 };
  return { x, y };
}

/**
 * Tolerance for artboards that end exactly at a page edge, relative to the page size. Paper sizes are
 * rounded.
 */
const TOLERANCE = 1e-5;

/** Artboards with more pages are skipped, since drawing them would take seconds. */
const MOST_PAGES = 10_000;

/** Returns the pages that cover all artboards. */
export function printTiles(doc: Document, page: TilingPage): PrintTile[] {
  const origin = tilingOrigin(doc);
  const tiles = new Map<string, Omit<PrintTile, 'n'>>();
  for (const board of doc.artboards) {
    const columns = span(board.x - origin.x, board.w, page.w);
    const rows = span(board.y - origin.y, board.h, page.h);
    if (rows.length * columns.length > MOST_PAGES) continue;
    for (const j of rows)
      for (const i of columns)
        tiles.set(`${i},${j}`, {
          i,
          j,
          x: origin.x + i * page.w,
          y: origin.y + j * page.h,
          w: page.w,
          h: page.h,
        });
  }
  return [...tiles.values()]
    .toSorted((a, b) => a.j - b.j || a.i - b.i)
    .map((tile, at) => ({ ...tile, n: at + 1 }));
}

/** Returns the indexes of the pages that cover a distance. */
function span(from: number, length: number, page: number): number[] {
  const first = Math.floor(from / page + TOLERANCE);
  const end = Math.ceil((from + length) / page - TOLERANCE);
  return Array.from({ length: Math.max(0, end - first) }, (_, k) => first + k);
}

/** Draws the pages and their printable areas, in screen pixels. */
export function drawPrintTiling(
  context: CanvasRenderingContext2D,
  { doc, view }: Editor,
  page: TilingPage,
): void {
  context.lineWidth = 1;
  context.font = `10px ${CANVAS_FONT}`;
  for (const { x, y, w, h, n } of printTiles(doc, page)) {
    const { margin } = page;
    context.strokeStyle = context.fillStyle = 'rgba(90, 90, 90, 0.9)';
    context.setLineDash([6, 4]);
    strokeRect(context, view, { x, y, w, h });
    const corner = view.toScreen(x, y);
    context.fillText(String(n), corner.x + 4, corner.y + 12);
    if (2 * margin >= Math.min(w, h)) continue;
    context.strokeStyle = 'rgba(130, 130, 130, 0.7)';
    context.setLineDash([2, 3]);
    strokeRect(context, view, { x: x + margin, y: y + margin, w: w - 2 * margin, h: h - 2 * margin });
  }
}

/** Draws the outline of a document rectangle, which may be rotated by the view. */
export function strokeRect(context: CanvasRenderingContext2D, view: View, rect: Rect): void {
  context.beginPath();
  for (const corner of rectCorners(rect)) {
    const { x, y } = view.toScreen(corner.x, corner.y);
    context.lineTo(x, y);
  }
  context.closePath();
  context.stroke();
}
