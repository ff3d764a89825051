import type { TextNode } from '../../../core/document/node';
import { nearestShare } from '../../../core/geometry/cubic';
import { flattenSubpath, reverseAnchors } from '../../../core/geometry/curves';
import type { Anchor, Matrix, Point } from '../../../core/geometry/types';
import { glyphStart, lineOrder } from './bidi-levels';
import { lineOffsets } from './compose-line';
import type { CharMetrics, PathMeasure, TextLayout, TextLine } from './layout-types';
import {
  baselineShiftOf,
  defaultLineMetrics,
  heightScale,
  lineMetrics,
  scaledFontMetrics,
  trackingBehind,
  widthScale,
} from './measure-text';
import { paraAttrsAt, sideOf } from './paragraphs';

/**
 * Tolerance for flattening the path, in points. With a larger one, small letters on small circles would tilt
 * in visible steps.
 */
const NEAR = 0.001;
/** Tolerance for the points that determine the path's center. Changing it would move existing text. */
const COARSE = 0.2;

/** Returns the path of a text, in the direction of the text. */
export function pathMeasure(node: TextNode): PathMeasure {
  const anchors = node.pathAnchors ?? [];
  const closed = !!node.pathClosed;
  const { flip, effect } = node.pathOptions ?? {};
  const run = flip ? turnedRound(anchors, closed) : anchors;
  const pts = flattenSubpath(run, closed, NEAR);
  const lengths = new Float64Array(pts.length);
  for (let i = 1; i < pts.length; i++) {
    lengths[i] = lengths[i - 1] + Math.hypot(pts[i].x - pts[i - 1].x, pts[i].y - pts[i - 1].y);
  }
  const length = pts.length ? lengths[pts.length - 1] : 0;
  return {
    pts,
    length,
    closed,
    center: effect === 'gravity' ? meanPoint(flattenSubpath(run, closed, COARSE)) : null,
    // Text continues across the start of a closed path.
    at: distance =>
      pointAt(pts, lengths, closed && length ? ((distance % length) + length) % length : distance),
    project: (x, y) => nearestPlace(pts, lengths, x, y),
  };
}

/** Reverses a path. A closed one keeps its start. */
function turnedRound(anchors: readonly Anchor[], closed: boolean): Anchor[] {
  const reversed = reverseAnchors(anchors);
  return closed && reversed.length ? [reversed.at(-1)!, ...reversed.slice(0, -1)] : reversed;
}

/** Lays out the whole text as one line along the path. */
export function layoutPathText(
  node: TextNode,
  chars: CharMetrics,
  path: PathMeasure,
): { line: TextLine; overflow: boolean; visibleEnd: number } {
  const { text, adv } = chars;
  const n = text.length;
  const metrics = lineMetrics(chars, 0, n) ?? defaultLineMetrics(node);
  const options = node.pathOptions ?? {};
  const from = options.start ?? 0;
  const xs = lineOffsets(chars, 0, n, { stops: [], origin: 0 });
  if (options.spacing && n > 1) correctSpacing(xs, adv, path, from, options.spacing);

  const width = xs[n];
  const end = path.closed ? from + path.length : path.length;
  const starts = { left: from, center: (from + end - width) / 2, right: end - width };
  const start = starts[sideOf(paraAttrsAt(node, 0).align)];
  for (let i = 0; i <= n; i++) xs[i] += start;

  let visibleEnd = 0;
  while (visibleEnd < n) {
    const continues = chars.joined?.[visibleEnd];
    if (!continues && xs[visibleEnd] + adv[visibleEnd] / 2 > end + 0.01) break;
    visibleEnd++;
  }
  const line: TextLine = {
    start: 0,
    end: n,
    contentEnd: n,
    xs,
    ...lineOrder(chars, { start: 0, contentEnd: visibleEnd, end: n, xs }),
    x: xs[0],
    width,
    y: chars.vertical ? 0 : baselineOffset(options.align, metrics.asc, metrics.desc),
    asc: metrics.asc,
    desc: metrics.desc,
    lead: metrics.lead,
    para: 0,
    justified: false,
    stretched: 0,
    spread: false,
    widening: 0,
    gscale: 1,
    hyphen: false,
    text,
    visibleEnd,
  };
  return { line, overflow: visibleEnd < n, visibleEnd };
}

/** Returns the transform of a glyph on a path. */
export function pathGlyphMatrix(layout: TextLayout, line: TextLine, i: number): Matrix {
  const { chars, node } = layout;
  const path = layout.path!;
  const style = chars.sty[i];
  const advance = chars.adv[i] - trackingBehind(chars, i);
  const h = widthScale(style);
  const s = heightScale(style);
  const shift = baselineShiftOf(style, chars.tm);
  const p = path.at(glyphStart(chars, line, i) + advance / 2);
  const { tx, ty } = p;
  if (layout.vertical && chars.rot?.[i]) {
    const { ascent, descent } = scaledFontMetrics(style);
    const middle = (s * (chars.size[i] / style.fontSize) * (ascent - descent)) / 2;
    const [along, across] = [advance / 2, shift - middle];
    return [tx * h, ty * h, -ty * s, tx * s, p.x - tx * along + ty * across, p.y - ty * along - tx * across];
  }
  if (layout.vertical) {
    const along = 0.82 * style.fontSize * s - advance / 2;
    const across = chars.gw[i] / 2 - shift;
    return [ty * h, -tx * h, tx * s, ty * s, p.x + tx * along - ty * across, p.y + ty * along + tx * across];
  }
  const [ax, ay, nx, ny] = glyphAxes(node.pathOptions?.effect, p, path.center);
  const lift = line.y - shift;
  const half = advance / 2;
  return [ax * h, ay * h, nx * s, ny * s, p.x - ax * half + nx * lift, p.y - ay * half + ny * lift];
}

/** Returns the directions of a glyph's width and height. The height points down. */
function glyphAxes(
  effect: string | undefined,
  { x, y, tx, ty }: { x: number; y: number; tx: number; ty: number },
  center: Point | null,
): [number, number, number, number] {
  const ahead = Math.sign(tx) || 1;
  switch (effect) {
    case 'skew':
      return [tx, ty, 0, ahead];
    case 'ribbon':
      return [ahead, 0, -ty, tx];
    case 'stair':
      return [1, 0, 0, 1];
    case 'gravity': {
      if (!center) break;
      const distance = Math.hypot(center.x - x, center.y - y) || 1;
      const dx = (center.x - x) / distance;
      const dy = (center.y - y) / distance;
      const side = dy * tx - dx * ty >= 0 ? 1 : -1;
      return [dy * side, -dx * side, dx * side, dy * side];
    }
  }
  return [tx, ty, -ty, tx];
}

function baselineOffset(align: string | undefined, asc: number, desc: number): number {
  if (align === 'ascender') return asc;
  if (align === 'descender') return -desc;
  return align === 'center' ? (asc - desc) / 2 : 0;
}

/** Adjusts the spacing of letters to the curvature of the path. */
function correctSpacing(
  xs: Float64Array,
  adv: Float64Array,
  path: PathMeasure,
  start: number,
  spacing: number,
): void {
  const n = xs.length - 1;
  let correction = 0;
  let before = { tx: 1, ty: 0 };
  let previous = 0;
  for (let i = 0; i < n; i++) {
    const position = xs[i];
    const tangent = path.at(start + position + correction + adv[i] / 2);
    if (i > 0) {
      const bend = before.tx * tangent.ty - before.ty * tangent.tx;
      correction = Math.max(correction - 0.9 * (position - previous), correction - spacing * bend);
    }
    xs[i] = position + correction;
    previous = position;
    before = tangent;
  }
  xs[n] += correction;
}

function meanPoint(pts: readonly Point[]): Point | null {
  if (!pts.length) return null;
  let x = 0;
  let y = 0;
  for (const p of pts) {
    x += p.x;
    y += p.y;
  }
  return { x: x / pts.length, y: y / pts.length };
}

function pointAt(pts: readonly Point[], lengths: Float64Array, distance: number) {
  if (pts.length < 2) return { x: pts[0]?.x ?? 0, y: pts[0]?.y ?? 0, tx: 1, ty: 0 };
  const total = lengths[pts.length - 1];
  const inside = Math.max(0, Math.min(distance, total));
  let low = 0;
  let high = pts.length - 2;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (lengths[middle + 1] < inside) low = middle + 1;
    else high = middle;
  }
  const a = pts[low];
  const b = pts[low + 1];
  const step = lengths[low + 1] - lengths[low] || 1;
  const t = (inside - lengths[low]) / step;
  const [tx, ty] = [(b.x - a.x) / step, (b.y - a.y) / step];
  const beyond = distance - inside;
  return { x: a.x + (b.x - a.x) * t + tx * beyond, y: a.y + (b.y - a.y) * t + ty * beyond, tx, ty };
}

function nearestPlace(pts: readonly Point[], lengths: Float64Array, x: number, y: number) {
  let best = { u: 0, d: Number.POSITIVE_INFINITY, v: 0 };
  for (let i = 1; i < pts.length; i++) {
    const a = pts[i - 1];
    const dx = pts[i].x - a.x;
    const dy = pts[i].y - a.y;
    const length = Math.hypot(dx, dy);
    if (!length) continue;
    const t = nearestShare(a.x, a.y, pts[i].x, pts[i].y, x, y);
    const d = Math.hypot(a.x + dx * t - x, a.y + dy * t - y);
    if (d < best.d) {
      best = { u: lengths[i - 1] + t * length, d, v: (dx * (y - a.y) - dy * (x - a.x)) / length };
    }
  }
  return best;
}
