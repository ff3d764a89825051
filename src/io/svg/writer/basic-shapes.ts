import type { Node, PathNode } from '../../../core/document/node';
import { areSameAnchors } from '../../../core/geometry/curves';
import { isPieShape, liveShapeOutline } from '../../../core/geometry/shapes';
import type { EllipseShape, RectShape } from '../../../core/geometry/types';
import { hasPathEffects } from '../../../core/live/path-effects';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

/** Name and geometry of the basic shape that draws a path exactly, or null when only path data does. */
export function basicShape(writer: SvgFileWriter, node: Node): Markup | null {
  if (node.type !== 'path' || !node.shape || hasPathEffects(node) || !isAsDrawn(node)) return null;
  const { shape } = node;
  // Renderers begin the dashes of round shapes at another place than the path does.
  const isDashed = !!node.stroke && node.dash.some(length => length > 0);
  const n = (value: number) => writer.n(value);
  const { ox, oy } = writer;
  if (shape.kind === 'line')
    return `line x1="${n(shape.x1 - ox)}" y1="${n(shape.y1 - oy)}" x2="${n(shape.x2 - ox)}" y2="${n(shape.y2 - oy)}"`;
  if ((shape.kind !== 'rect' && shape.kind !== 'ellipse') || !isUpright(shape.angle)) return null;
  const { w, h } = shape;
  const [cx, cy] = [shape.cx - ox, shape.cy - oy];
  if (shape.kind === 'ellipse') {
    if (isPieShape(shape) || isDashed) return null;
    if (isCircle(shape)) return circle(writer, shape, w / 2);
    return `ellipse cx="${n(cx)}" cy="${n(cy)}" rx="${n(w / 2)}" ry="${n(h / 2)}"`;
  }
  const radius = commonRadius(shape);
  return radius === null || (radius > 0 && isDashed) ? null : rectangle(writer, shape, radius, 0);
}

/**
 * The rectangle or circle in the middle of a border that lies on one side of another one; null where it has another
 * shape. Only small files have outer borders so, which would not come back as such when they are opened.
 */
export function borderShape(writer: SvgFileWriter, node: Node): Markup | null {
  if (node.type !== 'path' || !basicShape(writer, node) || node.dash.some(length => length > 0)) return null;
  const { shape, strokeWidth, strokeAlign, strokeJoin } = node;
  const isOuter = strokeAlign === 'outside';
  if (isOuter && !writer.minify) return null;
  const inset = isOuter ? -strokeWidth / 2 : strokeWidth / 2;
  if (shape?.kind === 'ellipse')
    return isCircle(shape) && inset < shape.w / 2 ? circle(writer, shape, shape.w / 2 - inset) : null;
  if (shape?.kind !== 'rect') return null;
  if (!isOuter && strokeWidth >= Math.min(shape.w, shape.h)) return null;
  const radius = commonRadius(shape)!;
  if (radius) return radius > inset ? rectangle(writer, shape, radius, inset) : null;
  if (!isOuter || strokeJoin === 'round') return rectangle(writer, shape, 0, inset);
  const isSharp = strokeJoin !== 'bevel' && node.miterLimit >= Math.SQRT2;
  return isSharp ? rectangle(writer, shape, inset, inset) : null;
}

const isCircle = ({ w, h }: EllipseShape): boolean => Math.abs(w - h) < 1e-9;

function circle(writer: SvgFileWriter, { cx, cy }: EllipseShape, r: number): Markup {
  return `circle cx="${writer.n(cx - writer.ox)}" cy="${writer.n(cy - writer.oy)}" r="${writer.n(r)}"`;
}

/** `radius` is that of the corners before all sides have moved inwards by `inset`. */
function rectangle(
  writer: SvgFileWriter,
  { cx, cy, w, h }: RectShape,
  radius: number,
  inset: number,
): Markup {
  const place = { x: cx - w / 2 + inset, y: cy - h / 2 + inset, w: w - 2 * inset, h: h - 2 * inset };
  const r = Math.min(radius, w / 2, h / 2) - inset;
  return `rect${writer.boxAttrs(place)}${r > 0 ? ` rx="${writer.n(r)}"` : ''}`;
}

/** Files keep four decimals of every place: reopened paths lie a little beside their shapes. */
const ROUNDING = 5e-4;

/** Whether nobody has edited the path away from the shape that it remembers. */
function isAsDrawn({ anchors, closed, shape }: PathNode): boolean {
  const outline = closed === (shape!.kind !== 'line') ? liveShapeOutline(shape!) : null;
  return !!outline && areSameAnchors(outline, anchors, ROUNDING);
}

function isUpright(angle = 0): boolean {
  const rest = Math.abs(angle % 360);
  return rest < 1e-9 || 360 - rest < 1e-9;
}

/** The radius of all corners; null when they differ or aren't simply round. */
function commonRadius({ radii = 0, cornerTypes }: RectShape): number | null {
  const [first, ...others] = typeof radii === 'number' ? [radii] : radii;
  if (others.some(radius => Math.abs(radius - first) > 1e-9)) return null;
  return first > 0 && cornerTypes?.some(type => type !== 'round') ? null : first;
}
