import { applyMatrix, invertMatrix } from '../../../core/geometry/matrix';
import type { Point } from '../../../core/geometry/types';
import { coveredStretches } from './bidi-levels';
import { COVERED, type TextLayout, type TextLine } from './layout-types';
import { placedGlyphs } from './placed-glyphs';

/** The caret in the node's own coordinates: its position on the baseline, and its upper and lower end. */
export interface CaretGeometry extends Point {
  /** Position along the line. */
  u: number;
  /** Line index. */
  line: number;
  top: Point;
  bottom: Point;
}

/**
 * Returns the line that shows the caret at an offset. If two lines meet there, such as within a hyphenated
 * word, this is the second one, or the first one with `ends`.
 */
export function lineIndexOfChar(layout: TextLayout, offset: number, ends = false): number {
  const { lines } = layout;
  let low = 0;
  let high = lines.length - 1;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if (lines[middle].start <= offset) low = middle;
    else high = middle - 1;
  }
  if (high < 0) return -1;
  return ends && lines[low].start === offset && lines[low - 1]?.end === offset ? low - 1 : low;
}

export function caretGeometry(layout: TextLayout, offset: number, ends = false): CaretGeometry {
  const index = lineIndexOfChar(layout, offset, ends);
  if (index < 0) return caretWithoutLine(layout);
  const line = layout.lines[index];
  const u = caretPlace(layout, line, Math.max(line.start, Math.min(line.end, offset)));
  const toLocal = line.toLocal ?? layout.toLocal;
  return {
    ...toLocal(u, line.y),
    u,
    line: index,
    top: toLocal(u, line.y - line.asc),
    bottom: toLocal(u, line.y + line.desc),
  };
}

/**
 * Returns the position of the caret along its line. Between letters of different directions there are two
 * positions. The caret is shown at the letter in the paragraph's direction, since most typing continues
 * there.
 */
function caretPlace({ chars }: TextLayout, line: TextLine, offset: number): number {
  const { start, contentEnd, end, xs, lefts, rtl } = line;
  if (!lefts) return xs[offset - start];
  const base = rtl ? 1 : 0;
  if (offset === start) return rtl ? xs[contentEnd - start] : xs[0];
  if (offset === end) return rtl ? (end > contentEnd ? lefts[end - 1 - start] : xs[0]) : xs[end - start];
  const levelAt = (i: number) => (i < contentEnd ? (chars.levels?.[i] ?? 0) : base);
  const strangeness = (level: number) => level + (level % 2 === base ? 0 : 1000);
  const [before, after] = [levelAt(offset - 1), levelAt(offset)];
  const isBefore = strangeness(before) < strangeness(after);
  const i = (isBefore ? offset - 1 : offset) - start;
  const isRightEdge = isBefore === ((isBefore ? before : after) % 2 === 0);
  return lefts[i] + (isRightEdge ? xs[i + 1] - xs[i] : 0);
}

/** Returns the offset whose caret is nearest to a position along a line. */
export function charIndexAtX(layout: TextLayout, lineIndex: number, u: number): number {
  const line = layout.lines[lineIndex];
  if (!line) return 0;
  const last = lastCaretOffset(line, layout.lines[lineIndex + 1]);
  const nearest = nearestCaret(layout, line, last, u);
  const edge = line.lefts && nearestEdge(layout, line, u);
  if (!edge) return nearest;
  // Where both directions meet, prefers an offset whose caret is shown there.
  const isShown = (offset: number) => Math.abs(caretPlace(layout, line, offset) - edge.place) < 0.01;
  const other = isShown(edge.offset) ? edge.offset : nearestCaret(layout, line, last, edge.place);
  return Math.min(last, isShown(other) ? other : edge.offset);
}

function nearestCaret(layout: TextLayout, line: TextLine, last: number, u: number): number {
  let nearest = line.start;
  let distance = Number.POSITIVE_INFINITY;
  for (let offset = line.start; offset <= last; offset++) {
    if (offset > line.start && isWithinLetter(layout, offset)) continue;
    const d = Math.abs(caretPlace(layout, line, offset) - u);
    if (d < distance) {
      nearest = offset;
      distance = d;
    }
  }
  return nearest;
}

/** Returns the nearer edge of the letter at a position, with the offset on that side. */
function nearestEdge(
  layout: TextLayout,
  { start, end, xs, lefts }: TextLine,
  u: number,
): { place: number; offset: number } | null {
  for (let i = start; i < end; i++) {
    const from = lefts![i - start];
    const to = from + xs[i + 1 - start] - xs[i - start];
    if (u < from || u >= to) continue;
    const isRight = u - from > to - u;
    let offset = i;
    if (isRight === (layout.chars.levels![i] % 2 === 0))
      do offset++;
      while (offset < end && isWithinLetter(layout, offset));
    return { place: isRight ? to : from, offset };
  }
  return null;
}

/** Whether an offset is inside an emoji or a ligature, where the caret can't be. */
function isWithinLetter({ chars: { joined, glyph } }: TextLayout, offset: number): boolean {
  return !!joined?.[offset] || glyph?.[offset] === COVERED;
}

/** Returns the offset whose caret is nearest to a point in the node's own coordinates. */
export function charIndexAtPoint(layout: TextLayout, x: number, y: number): number {
  return caretAtPoint(layout, x, y).offset;
}

/** Returns the caret nearest to a point in the node's own coordinates. See `lineIndexOfChar` for `ends`. */
export function caretAtPoint(layout: TextLayout, x: number, y: number): { offset: number; ends: boolean } {
  const { lines } = layout;
  if (!lines.length) return { offset: 0, ends: false };
  if (layout.kind === 'path')
    return { offset: charIndexAtX(layout, 0, layout.fromLocal(x, y).u), ends: false };
  let best = { index: 0, u: 0, score: Number.POSITIVE_INFINITY };
  lines.forEach((line, index) => {
    const { u, v } = (line.fromLocal ?? layout.fromLocal)(x, y);
    const across = outside(v, line.y - line.asc, line.y + line.desc);
    const along = outside(u, line.xs[0], line.xs[line.xs.length - 1]);
    const score = across * 1000 + along;
    if (score < best.score) best = { index, u, score };
  });
  const offset = charIndexAtX(layout, best.index, best.u);
  return { offset, ends: offset > lines[best.index].start };
}

/** Returns the polygons that highlight [start, end), in the node's own coordinates. */
export function selectionRects(layout: TextLayout, start: number, end: number): Point[][] {
  if (end <= start) return [];
  const polygons: Point[][] = [];
  const { lines } = layout;
  let first = Math.max(0, lineIndexOfChar(layout, start));
  while (lines[first - 1]?.end >= start) first--;
  for (let i = first; i < lines.length && lines[i].start <= end; i++) {
    const line = lines[i];
    const from = Math.max(start, line.start);
    const to = Math.min(end, line.end);
    const runsOn = end > line.end && line.end >= start && layout.text[line.end] === '\n';
    if (to < from || (to === from && !runsOn)) continue;
    const at = caretPlace(layout, line, to);
    const stretches = to > from ? coveredStretches(line, from, to) : [[at, at]];
    const beyond = runsOn ? 0.3 * (line.asc + line.desc) : 0;
    if (line.rtl) stretches[0][0] -= beyond;
    else stretches.at(-1)![1] += beyond;
    for (const [u0, u1] of stretches) polygons.push(stripe(layout, line, u0, u1));
  }
  return polygons;
}

/**
 * Whether a point in the node's own coordinates hits the text: its bounding box, or for type on a path the
 * path or the letters.
 */
export function hitTestText(layout: TextLayout, x: number, y: number, tolerance: number): boolean {
  const { bounds, path } = layout;
  if (outside(x, bounds.x, bounds.x + bounds.w) > tolerance) return false;
  if (outside(y, bounds.y, bounds.y + bounds.h) > tolerance) return false;
  return !path || path.project(x, y).d <= tolerance + 1 || hitLetters(layout, x, y, tolerance);
}

/** Whether a point in the node's own coordinates is on a letter or between two letters of a line. */
export function hitLetters(layout: TextLayout, x: number, y: number, tolerance: number): boolean {
  const { lines, chars, path } = layout;
  const place = path?.project(x, y);
  // Beyond the ends of a path and around its corners, there is no line.
  const isBeside = !place || place.d <= Math.abs(place.v) + tolerance;
  const isOnLine = lines.some(line => {
    const { u, v } = place ?? (line.fromLocal ?? layout.fromLocal)(x, y);
    if (!isBeside || outside(v, line.y - line.asc, line.y + line.desc) > tolerance) return false;
    const start = line.xs[0];
    const width = line.xs[(line.visibleEnd ?? line.contentEnd) - line.start] - start;
    if (!path?.closed) return width > 0 && outside(u, start, start + width) <= tolerance;
    // The line may continue across the start of the path.
    const along = (((u - start) % path.length) + path.length) % path.length;
    return width > 0 && (along <= width + tolerance || path.length - along <= tolerance);
  });
  if (isOnLine || !path) return isOnLine;
  return placedGlyphs(layout).some(({ i, m, w }) => {
    const p = applyMatrix(invertMatrix(m), x, y);
    return outside(p.x, 0, w) <= tolerance && outside(p.y, -chars.asc[i], chars.desc[i]) <= tolerance;
  });
}

/** Returns how far `value` is outside [low, high]. */
const outside = (value: number, low: number, high: number) => Math.max(low - value, value - high, 0);

/**
 * Returns the last caret offset of a line. On a wrapped line this is before its final space, so that a click
 * beyond the line stays on it.
 */
function lastCaretOffset(line: TextLine, next: TextLine | undefined): number {
  return line.end > line.contentEnd && next?.start === line.end ? line.end - 1 : line.end;
}

function stripe(layout: TextLayout, line: TextLine, u0: number, u1: number): Point[] {
  const toLocal = line.toLocal ?? layout.toLocal;
  const steps = layout.kind === 'path' ? Math.max(1, Math.ceil(Math.abs(u1 - u0) / 4)) : 1;
  const upper: Point[] = [];
  const lower: Point[] = [];
  for (let k = 0; k <= steps; k++) {
    const u = u0 + ((u1 - u0) * k) / steps;
    upper.push(toLocal(u, line.y - line.asc));
    lower.push(toLocal(u, line.y + line.desc));
  }
  return [...upper, ...lower.reverse()];
}

/** Returns the caret of an empty frame that is too low for a line. It is in the frame's upper corner. */
function caretWithoutLine(layout: TextLayout): CaretGeometry {
  const { node, kind, vertical, ascent, descent } = layout;
  const inFrame = kind === 'area' && !vertical;
  const x = node.x + layout.inset;
  const p = inFrame ? { x, y: node.y + layout.inset + ascent } : layout.toLocal(0, 0);
  const at = kind === 'point' && !vertical ? { x: node.x, y: node.y } : p;
  return {
    ...at,
    u: 0,
    line: 0,
    top: { x: at.x, y: at.y - ascent },
    bottom: { x: at.x, y: at.y + descent },
  };
}
