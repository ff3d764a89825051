import { isDot, subpathLength, subpathsBounds } from '../../../core/geometry/curves';
import { applyMatrix, decomposeMatrix } from '../../../core/geometry/matrix';
import { liveShapeOutline } from '../../../core/geometry/shapes';
import type { LiveShape, Matrix, Subpath } from '../../../core/geometry/types';
import { type ComputedStyle, fillRuleOf } from './computed-style';
import { convertMarkers, markersOf } from './markers';
import { hasStrokeFirst, paintOrderOf, withStrokeBelow } from './paint-order';
import { type PaintStyle, paintStyle, withOwnOpacity } from './paint-styles';
import { type BasicShape, placeOutlines, shapeOutline } from './shape-outlines';
import { Lengths, type Steps, type SvgSource, type WalkContext } from './svg-source';

/** Converts a basic shape to paths, with its markers. */
export function* convertShape(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  const { art } = source;
  const { ctm, style } = context;
  const lengths = new Lengths(context, style);
  const outline = shapeOutline(element, lengths);
  if (!outline) return [];
  const { shape } = outline;
  const mapped = placeOutlines(outline.subpaths, ctm);
  // Only gradients, patterns and markers need the outline in user space, so it is computed on demand.
  let inUserSpace: Subpath[] | undefined;
  const original = () => (inUserSpace ??= shapeOutline(element, lengths)!.subpaths);
  const bounds = () => subpathsBounds(original());
  const isLine = shape?.kind === 'line';
  const look = withStatedLength(element, paintStyle(source, context, bounds, !isLine), original);
  const { stroke, strokeCap } = look;
  if (stroke && strokeCap !== 'butt') for (const subpath of mapped) keepDot(subpath, strokeCap);

  const markers = markersOf(source, context);
  const live = shape && liveShape(shape, ctm);
  if (look.fill && !look.stroke) mapped.forEach(closeOutline);
  // The fill rule of a single unfilled line has no effect.
  const rule = look.fill || mapped.length > 1 ? fillRuleOf(style) : 'nonzero';
  // SVG starts round shapes at a different point, which only matters for dashes.
  const own = live && !look.dash.length ? liveShapeOutline(live) : null;
  const outlines = own ? [{ anchors: own, closed: !isLine }] : mapped;
  const ids = (markers.length ? partsAroundMarkers(look, style) : [look]).map(part => {
    const id = art.path(outlines, rule, withOwnOpacity(part, context), live);
    if (hasStrokeFirst(style)) art.add(withStrokeBelow(art.nodes.get(id)!));
    return id;
  });
  if (markers.length) {
    const inner = { ...context, shown: () => look };
    const isPainted = { fill: !!look.fill, stroke: !!look.stroke, markers: false };
    const order = paintOrderOf(style);
    const below = order.slice(0, order.indexOf('markers')).filter(layer => isPainted[layer]);
    ids.splice(below.length, 0, ...(yield* convertMarkers(source, markers, original(), inner)));
  }
  return ids.length > 1 ? [art.group(ids)] : ids;
}

/** Returns the styles of the objects that a shape needs: two if its markers lie between fill and stroke. */
function partsAroundMarkers(look: PaintStyle, style: ComputedStyle): PaintStyle[] {
  const [first, second] = paintOrderOf(style);
  if (second !== 'markers' || !look.fill || !look.stroke) return [look];
  const parts = [
    { ...look, stroke: null },
    { ...look, fill: null },
  ];
  return first === 'fill' ? parts : parts.reverse();
}

/** Gaps up to this share of the outline's length are invisible. */
const ONCE = 5e-4;

/** Scales dashes by the `pathLength` attribute, in whose units they are measured. */
function withStatedLength(element: Element, look: PaintStyle, outline: () => Subpath[]): PaintStyle {
  const stated = look.dash.length ? Number(element.getAttribute('pathLength')) : 0;
  if (!(stated > 0 && stated < Infinity)) return look;
  const real = outline().reduce((sum, { anchors, closed }) => sum + subpathLength(anchors, closed), 0);
  const factor = real / stated;
  if (!(factor > 0)) return look;
  const dash = look.dash.map(each => each * factor);
  const rest = real - dash.reduce((sum, each) => sum + each, 0);
  // A dash pattern that fills the outline exactly once would start again as a dot at the end after rounding.
  if (Math.abs(rest) < ONCE * real) dash[dash.length - 1] += ONCE * real;
  return { ...look, dash, dashOffset: look.dashOffset * factor };
}

/** Closes an area whose last segment is missing, as in many files. Left open, it would count as a line. */
function closeOutline(subpath: Subpath): void {
  const { anchors, closed } = subpath;
  if (closed || anchors.length < 3) return;
  subpath.closed = true;
  const [first, last] = [anchors[0], anchors.at(-1)!];
  if (Math.hypot(last.x - first.x, last.y - first.y) > 0.001) return;
  [first.ix, first.iy] = [last.ix, last.iy];
  anchors.pop();
}

/**
 * Keeps zero-length lines, which are drawn as dots of the stroke's width. A closed one has a single anchor,
 * which isn't drawn, and many programs draw square dots only if the line has some length.
 */
function keepDot(subpath: Subpath, cap: CanvasLineCap): void {
  const { anchors } = subpath;
  if (!isDot(anchors)) return;
  if (anchors.length === 1) {
    anchors.push({ ...anchors[0] });
    subpath.closed = false;
  }
  const last = anchors.at(-1)!;
  if (cap === 'square') last.x = last.ix = last.ox = last.x + 0.001;
}

/** Returns the live shape for a basic shape; null if the matrix distorts it into something else. */
function liveShape(shape: BasicShape, ctm: Matrix): LiveShape | null {
  if (shape.kind === 'line') {
    const [start, end] = [applyMatrix(ctm, shape.x1, shape.y1), applyMatrix(ctm, shape.x2, shape.y2)];
    return { kind: 'line', x1: start.x, y1: start.y, x2: end.x, y2: end.y };
  }
  const [a, b, c, d] = ctm;
  const isUpright = Math.abs(b) < 1e-9 && Math.abs(c) < 1e-9;
  const { sx, sy, skew, rotation } = decomposeMatrix(ctm);
  if (!(sx > 0 && sy > 0) || (isUpright && !(a > 0 && d > 0))) return null;
  if (!isUpright && (Math.abs(sx - sy) > 1e-6 || Math.abs(skew) > 1e-6)) return null;
  const { x: cx, y: cy } = applyMatrix(ctm, shape.x + shape.w / 2, shape.y + shape.h / 2);
  const angle = isUpright ? 0 : (rotation + 360) % 360;
  const box = { cx, cy, w: shape.w * sx, h: shape.h * sy, angle };
  if (shape.kind === 'ellipse') return { kind: 'ellipse', ...box };
  if (shape.r && Math.abs(sx - sy) > 1e-6) return null;
  const r = shape.r * Math.min(sx, sy);
  return { kind: 'rect', ...box, radii: [r, r, r, r] };
}
