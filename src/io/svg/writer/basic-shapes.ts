import type { Node, PathNode } from '../../../core/document/node';
import { areSameAnchors, areSameLoops } from '../../../core/geometry/curves';
import { isPieShape, liveShapeOutline } from '../../../core/geometry/shapes';
import type { EllipseShape, LiveShape, RectShape } from '../../../core/geometry/types';
import { hasPathEffects } from '../../../core/live/path-effects';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

/** Name and geometry of the basic shape that draws a path exactly, or null when only path data does. */
export function basicShape(writer: SvgFileWriter, node: Node): Markup | null {
  if (node.type !== 'path' || hasPathEffects(node) || !isAsDrawn(node)) return null;
  const shape = uprightShape(node);
  // Renderers begin the dashes of round and of turned shapes at another place than the path does.
  const isDashed = hasDashes(node);
  const n = (value: number) => writer.n(value);
  const { ox, oy } = writer;
  if (shape?.kind === 'line')
    return `line x1="${n(shape.x1 - ox)}" y1="${n(shape.y1 - oy)}" x2="${n(shape.x2 - ox)}" y2="${n(shape.y2 - oy)}"`;
  if (shape?.kind !== 'rect' && shape?.kind !== 'ellipse') return null;
  const { w, h } = shape;
  const [cx, cy] = [shape.cx - ox, shape.cy - oy];
  if (shape.kind === 'ellipse') {
    if (isPieShape(shape) || isDashed) return null;
    if (isCircle(shape)) return `circle cx="${n(cx)}" cy="${n(cy)}" r="${n(w / 2)}"`;
    return `ellipse cx="${n(cx)}" cy="${n(cy)}" rx="${n(w / 2)}" ry="${n(h / 2)}"`;
  }
  const radius = commonRadius(shape);
  const isPlain = !radius && !((shape.angle ?? 0) % 360);
  if (radius === null || (isDashed && !isPlain)) return null;
  const place = { x: shape.cx - w / 2, y: shape.cy - h / 2, w, h };
  const r = Math.min(radius, w / 2, h / 2);
  return `rect${writer.boxAttrs(place)}${r > 0 ? ` rx="${n(r)}"` : ''}`;
}

const isCircle = ({ w, h }: EllipseShape): boolean => Math.abs(w - h) < 1e-9;

/** Files keep four decimals of every place: reopened paths lie a little beside their shapes. */
const ROUNDING = 5e-4;
/** The same as a share of the size, for those that were enlarged since. */
const ENLARGED_ROUNDING = 5e-5;

/** Whether nobody has edited the path away from the shape that it remembers. */
function isAsDrawn(node: PathNode): boolean {
  const { anchors, closed, shape } = node;
  const outline = shape && closed === (shape.kind !== 'line') ? liveShapeOutline(shape) : null;
  if (!outline) return false;
  const size = 'w' in shape! ? Math.max(shape.w, shape.h) : 0;
  const tolerance = Math.max(ROUNDING, ENLARGED_ROUNDING * size);
  // A mirrored outline runs the other way round, which only dashes show.
  const areSame = closed && !hasDashes(node) ? areSameLoops : areSameAnchors;
  return areSame(outline, anchors, tolerance);
}

function hasDashes({ stroke, dash }: PathNode): boolean {
  return !!stroke && dash.some(length => length > 0);
}

/** The shape of a path with its sides along the axes; null where they run aslant. */
function uprightShape({ shape, fill, stroke, strokeAlign = 'center' }: PathNode): LiveShape | null {
  if (shape?.kind !== 'rect' && shape?.kind !== 'ellipse') return shape ?? null;
  // Where fill and stroke are elements of their own, both are known again as one object by the places of their anchors.
  const isOneElement = !fill || !stroke || strokeAlign === 'center';
  if (shape.kind === 'ellipse' && isCircle(shape) && isOneElement) return shape;
  const quarters = (shape.angle ?? 0) / 90;
  const whole = Math.round(quarters);
  if (Math.abs(quarters - whole) > 1e-9) return null;
  return whole % 2 ? { ...shape, w: shape.h, h: shape.w } : shape;
}

/** The radius of all corners; null when they differ or aren't simply round. */
function commonRadius({ radii = 0, cornerTypes }: RectShape): number | null {
  const [first, ...others] = typeof radii === 'number' ? [radii] : radii;
  if (others.some(radius => Math.abs(radius - first) > 1e-9)) return null;
  return first > 0 && cornerTypes?.some(type => type !== 'round') ? null : first;
}
