import { rectCenter } from '../../core/bounds/rects';
import type { Point, Rect } from '../../core/geometry/types';
import type { PrintPageSetup } from './print-settings';

/** A mark around a page, in points of the sheet; y points down. */
export type PrinterMark =
  | { kind: 'line'; x1: number; y1: number; x2: number; y2: number; w: number }
  /**
   * Two circles with the radius `r` and half of it, and a cross that extends 1.5 radii from the center. Lines
   * have the width `w`.
   */
  | { kind: 'registration'; x: number; y: number; r: number; w: number }
  | { kind: 'swatch'; x: number; y: number; w: number; h: number; color: string }
  /** `x` and `y` are the start of the baseline. */
  | { kind: 'text'; x: number; y: number; text: string; size: number };

type MarkSettings = Pick<PrintPageSetup, 'marks' | 'markType' | 'markWeight' | 'markOffset'>;

const LINE = 18;
const TARGET_RADIUS = 6;
/** The distance from the mark box to the center of a registration target. */
const TARGET_DISTANCE = 11;
const PATCH = 8;
const PATCH_COLORS = [
  '#00ffff',
  '#ff00ff',
  '#ffff00',
  '#000000',
  '#ff0000',
  '#00ff00',
  '#0000ff',
  '#808080',
  '#c0c0c0',
  '#404040',
];
const LABEL_SIZE = 6;

/** Returns the space that marks need on each side of the bleed. */
export function marksMargin({ marks, markOffset }: MarkSettings): number {
  if (!Object.values(marks).some(Boolean)) return 0;
  return markOffset + LINE + (marks.pageInfo ? 14 : 4);
}

/** Lays out the marks around a trim box and its bleed. An empty label adds no page information. */
export function printerMarks(settings: MarkSettings, trim: Rect, bleed: Rect, label: string): PrinterMark[] {
  const { marks, markType, markOffset = 0 } = settings;
  const width = settings.markWeight || 0.25;
  const found: PrinterMark[] = [];
  if (marks.trim) {
    const lines = markType === 'japanese' ? japaneseTrimMarks : romanTrimMarks;
    for (const [x1, y1, x2, y2] of lines(trim, bleed, markOffset))
      found.push({ kind: 'line', x1, y1, x2, y2, w: width });
  }
  const box = grow(bleed, markOffset);
  const center = rectCenter(trim);
  if (marks.registration) found.push(...registrationTargets(center, box, width));
  if (marks.colorBars) {
    const y = box.y - 14;
    PATCH_COLORS.forEach((color, i) => {
      const x = trim.x + 12 + i * PATCH;
      // Leaves space for the registration target in the center.
      if (x + PATCH <= center.x - 14) found.push({ kind: 'swatch', x, y, w: PATCH, h: PATCH, color });
    });
  }
  if (marks.pageInfo && label) {
    // On small pages, the label must be below the other marks.
    const y = box.y + box.h + (marks.trim || marks.registration ? 27 : 15);
    found.push({ kind: 'text', x: trim.x, y, text: label, size: LABEL_SIZE });
  }
  return found;
}

type Line = readonly [x1: number, y1: number, x2: number, y2: number];

/** Returns one line for each edge at each corner. Lines start outside the bleed. */
function romanTrimMarks(trim: Rect, bleed: Rect, offset: number): Line[] {
  return corners(trim, bleed).flatMap(({ x, y, outer, dx, dy }): Line[] => {
    const gapX = Math.max(offset, (outer.x - x) * dx);
    const gapY = Math.max(offset, (outer.y - y) * dy);
    return [
      [x + dx * gapX, y, x + dx * (gapX + LINE), y],
      [x, y + dy * gapY, x, y + dy * (gapY + LINE)],
    ];
  });
}

/** Returns double lines for trim and bleed at the corners, and crosses at the center of each side. */
function japaneseTrimMarks(trim: Rect, bleed: Rect, offset: number): Line[] {
  const outer = union(bleed, grow(trim, 3));
  const atCorners = corners(trim, outer).flatMap(({ x, y, outer: { x: ox, y: oy }, dx, dy }): Line[] => {
    const startX = ox + dx * offset;
    const startY = oy + dy * offset;
    return [
      ...[x, ox].map((at): Line => [at, startY, at, startY + dy * LINE]),
      ...[y, oy].map((at): Line => [startX, at, startX + dx * LINE, at]),
    ];
  });
  const cx = trim.x + trim.w / 2;
  const cy = trim.y + trim.h / 2;
  const half = LINE / 2;
  const atSides = ([-1, 1] as const).flatMap((way): Line[] => {
    const x = (way < 0 ? outer.x : outer.x + outer.w) + way * offset;
    const y = (way < 0 ? outer.y : outer.y + outer.h) + way * offset;
    return [
      [cx, y, cx, y + way * LINE],
      [cx - half, y + way * half, cx + half, y + way * half],
      [x, cy, x + way * LINE, cy],
      [x + way * half, cy - half, x + way * half, cy + half],
    ];
  });
  return [...atCorners, ...atSides];
}

function registrationTargets({ x, y }: Point, box: Rect, w: number): PrinterMark[] {
  const places = [
    [x, box.y - TARGET_DISTANCE],
    [x, box.y + box.h + TARGET_DISTANCE],
    [box.x - TARGET_DISTANCE, y],
    [box.x + box.w + TARGET_DISTANCE, y],
  ];
  return places.map(([x, y]) => ({ kind: 'registration', x, y, r: TARGET_RADIUS, w }));
}

/** Returns the corners of a box with those of the outer box and the outward directions. */
function corners(inner: Rect, outer: Rect): { x: number; y: number; outer: Point; dx: number; dy: number }[] {
  return [-1, 1].flatMap(dy =>
    [-1, 1].map(dx => ({
      x: dx < 0 ? inner.x : inner.x + inner.w,
      y: dy < 0 ? inner.y : inner.y + inner.h,
      outer: { x: dx < 0 ? outer.x : outer.x + outer.w, y: dy < 0 ? outer.y : outer.y + outer.h },
      dx,
      dy,
    })),
  );
}

function grow({ x, y, w, h }: Rect, by: number): Rect {
  return { x: x - by, y: y - by, w: w + 2 * by, h: h + 2 * by };
}

function union(a: Rect, b: Rect): Rect {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return { x, y, w: Math.max(a.x + a.w, b.x + b.w) - x, h: Math.max(a.y + a.h, b.y + b.h) - y };
}
