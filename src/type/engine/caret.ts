import { applyMatrix, invertMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { COVERED, type TextLayout, type TextLine } from './layout-types';
import { placedGlyphs } from './placed-glyphs';

/** A caret in the node's own space: its place on the baseline, and its upper and lower end. */
export interface CaretGeometry extends Point {
  /** Offset along the line. */
  u: number;
  /** Line index. */
  line: number;
  top: Point;
  bottom: Point;
}

/**
 * The line that shows the caret at an offset. Where two lines meet, within a hyphenated word for one, that is the later
 * one, or with `ends` the one that ends there.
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
  const u = line.xs[Math.max(0, Math.min(line.end, offset) - line.start)];
  const toLocal = line.toLocal ?? layout.toLocal;
  return {
    ...toLocal(u, line.y),
    u,
    line: index,
    top: toLocal(u, line.y - line.asc),
    bottom: toLocal(u, line.y + line.desc),
  };
}

/** The offset whose caret on a line is nearest to a place along it. */
export function charIndexAtX(layout: TextLayout, lineIndex: number, u: number): number {
  const line = layout.lines[lineIndex];
  if (!line) return 0;
  const { joined, glyph } = layout.chars;
  const last = lastCaretOffset(line, layout.lines[lineIndex + 1]);
  let nearest = line.start;
  let distance = Number.POSITIVE_INFINITY;
  for (let offset = line.start; offset <= last; offset++) {
    // No caret stands inside an emoji or a ligature.
    if (offset > line.start && (joined?.[offset] || glyph?.[offset] === COVERED)) continue;
    const d = Math.abs(line.xs[offset - line.start] - u);
    if (d < distance) {
      nearest = offset;
      distance = d;
    }
  }
  return nearest;
}

/** The offset whose caret is nearest to a point in the node's own space. */
export function charIndexAtPoint(layout: TextLayout, x: number, y: number): number {
  return caretAtPoint(layout, x, y).offset;
}

/** The caret nearest to a point in the node's own space; `ends` as in `lineIndexOfChar`. */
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

/** The polygons that highlight [start, end) in the node's own space. */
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
    const u0 = line.xs[from - line.start];
    const u1 = line.xs[to - line.start] + (runsOn ? 0.3 * (line.asc + line.desc) : 0);
    polygons.push(stripe(layout, line, u0, u1));
  }
  return polygons;
}

/** Whether a point in the node's own space touches the text. */
export function hitTestText(layout: TextLayout, x: number, y: number, tolerance: number): boolean {
  const { bounds, chars, path } = layout;
  if (outside(x, bounds.x, bounds.x + bounds.w) > tolerance) return false;
  if (outside(y, bounds.y, bounds.y + bounds.h) > tolerance) return false;
  if (!path || path.project(x, y).d <= tolerance + 1) return true;
  return placedGlyphs(layout).some(({ i, m, w }) => {
    const p = applyMatrix(invertMatrix(m), x, y);
    return outside(p.x, 0, w) <= tolerance && outside(p.y, -chars.asc[i], chars.desc[i]) <= tolerance;
  });
}

/** How far `value` lies outside [low, high]. */
const outside = (value: number, low: number, high: number) => Math.max(low - value, value - high, 0);

/** A click beyond a wrapped line stays on it: its last caret stands before the space at its end. */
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

/** In an empty frame too low for a line, the caret stands at the frame's upper corner. */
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
