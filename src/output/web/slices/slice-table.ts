import { intersectRect, pointInRect, unionRect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { Editor } from '../../../core/editor/editor';
import { artworkBounds } from '../../../core/editor/export-region';
import type { Rect } from '../../../core/geometry/types';
import { docSlices, pixelRect, type Slice, sliceRect, slicesClipToArtboards } from './slices';

/** An image of the exported page: a slice, or an automatic slice that fills a gap. */
export interface SliceRow {
  /** The slice id, or `auto:` and two numbers for an automatic slice. */
  id: string;
  kind: Slice['kind'] | 'auto';
  rect: Rect;
  slice: Slice | null;
  /** The index of its export area, or -1. */
  area: number;
  /** Starts at 1 and counts in reading order through all areas. */
  number: number;
}

/** An area that is exported as one page: an artboard, or all artwork if the index is -1. */
export interface ExportArea extends Rect {
  artboard: number;
}

/** Tolerances for rounding errors. */
const [SAME, THIN] = [1e-6, 1e-9];

export function sliceExportAreas(doc: DocumentView, clips = slicesClipToArtboards(doc)): ExportArea[] {
  if (clips) return doc.artboards.map(({ x, y, w, h }, artboard) => ({ x, y, w, h, artboard }));
  const all = docSlices(doc).reduce<Rect | null>(
    (union, slice) => unionRect(union, sliceRect(doc, slice)),
    artworkBounds(doc),
  );
  return all ? [{ ...pixelRect(all), artboard: -1 }] : [];
}

/**
 * Returns all slices, including automatic ones, numbered in reading order. A slice that crosses two artboards
 * appears twice.
 */
export function sliceRows(doc: DocumentView, clips = slicesClipToArtboards(doc)): SliceRow[] {
  const placed = docSlices(doc).flatMap(slice => {
    const rect = sliceRect(doc, slice);
    return rect ? { slice, rect } : [];
  });
  const rowOf = (slice: Slice, rect: Rect, area: number): SliceRow => {
    return { id: slice.id, kind: slice.kind, rect, slice, area, number: 0 };
  };
  const areas = sliceExportAreas(doc, clips);
  const rows = areas.length
    ? areas.flatMap((area, i) => {
        const own = placed.flatMap(({ slice, rect }) => {
          const shown = clips ? intersectRect(rect, area) : rect;
          return shown ? rowOf(slice, shown, i) : [];
        });
        const between = autoSlices(
          area,
          own.map(({ rect }) => rect),
        );
        return [
          ...own,
          ...between.map((rect, n): SliceRow => {
            return { id: `auto:${i}:${n}`, kind: 'auto', rect, slice: null, area: i, number: 0 };
          }),
        ];
      })
    : placed.map(({ slice, rect }) => rowOf(slice, rect, -1));
  return rows.sort(byReadingOrder).map((row, i) => ({ ...row, number: i + 1 }));
}

function byReadingOrder(a: SliceRow, b: SliceRow): number {
  if (a.area !== b.area) return a.area - b.area;
  return Math.abs(a.rect.y - b.rect.y) > SAME ? a.rect.y - b.rect.y : a.rect.x - b.rect.x;
}

/** Fills the gaps between rectangles with strips that extend down as far as possible. */
function autoSlices(area: Rect, rects: readonly Rect[]): Rect[] {
  const inside = rects.flatMap(rect => intersectRect(rect, area) ?? []).sort((a, b) => a.x - b.x);
  const edges = [area, ...inside].flatMap(({ y, h }) => [y, y + h]);
  const levels = [...new Set(edges)].sort((a, b) => a - b);
  const strips: Rect[] = [];
  let above: Rect[] = [];
  for (const [i, top] of levels.slice(0, -1).entries()) {
    const bottom = levels[i + 1];
    if (bottom - top < THIN) continue;
    const inBand = inside.filter(({ y, h }) => y < bottom - THIN && y + h > top + THIN);
    above = gapsBetween(area, inBand).map(({ x, w }) => {
      const same = above.find(
        strip => strip.x === x && strip.w === w && Math.abs(strip.y + strip.h - top) < THIN,
      );
      if (same) {
        same.h = bottom - same.y;
        return same;
      }
      const strip = { x, y: top, w, h: bottom - top };
      strips.push(strip);
      return strip;
    });
  }
  return strips;
}

/** Returns the gaps across an area. Expects rectangles sorted by their left edges. */
function gapsBetween(area: Rect, rects: readonly Rect[]): Pick<Rect, 'x' | 'w'>[] {
  const gaps: Pick<Rect, 'x' | 'w'>[] = [];
  let at = area.x;
  for (const { x, w } of rects) {
    if (x - at > THIN) gaps.push({ x: at, w: x - at });
    at = Math.max(at, x + w);
  }
  const rest = area.x + area.w - at;
  if (rest > THIN) gaps.push({ x: at, w: rest });
  return gaps;
}

/** Returns the slice table of a document. Cached until the document changes. */
export function sliceTable(editor: Editor): readonly SliceRow[] {
  return editor.memo('slice-table', () => sliceRows(editor.doc));
}

/** Returns the row at a point: the topmost slice, or else an automatic one. */
export function hitSlice(rows: readonly SliceRow[], x: number, y: number): SliceRow | null {
  const holds = ({ rect }: SliceRow) => pointInRect({ x, y }, rect);
  return (
    rows.findLast(row => row.kind !== 'auto' && holds(row)) ??
    rows.find(row => row.kind === 'auto' && holds(row)) ??
    null
  );
}
