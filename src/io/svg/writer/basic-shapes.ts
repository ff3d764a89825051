import type { Node, PathNode } from '../../../core/document/node';
import { areSameAnchors, areSameLoops } from '../../../core/geometry/curves';
import { isPieShape, liveShapeOutline } from '../../../core/geometry/shapes';
import type { EllipseShape, LiveShape, RectShape } from '../../../core/geometry/types';
import { hasPathEffects } from '../../../core/live/path-effects';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

/**
 * Returns the element name and attributes of the basic shape that matches a path exactly; null if there is
 * none.
 */
export function basicShape(writer: SvgFileWriter, node: Node): Markup | null {
  if (node.type !== 'path' || hasPathEffects(node) || !isAsDrawn(node)) return null;
  const shape = uprightShape(node);
  // Other programs start the dashes of round and rotated shapes at a different point than the path does.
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

/**
 * Maximum distance between a path and its shape, in points. Reopened paths differ slightly, since files have
 * four decimals.
 */
const ROUNDING = 5e-4;
/** The same as a share of the size, for paths that were enlarged after reopening. */
const ENLARGED_ROUNDING = 5e-5;

/** Returns whether a path still matches its live shape and hasn't been edited. */
function isAsDrawn(node: PathNode): boolean {
  const { anchors, closed, shape } = node;
  const outline = shape && closed === (shape.kind !== 'line') ? liveShapeOutline(shape) : null;
  if (!outline) return false;
  const size = 'w' in shape! ? Math.max(shape.w, shape.h) : 0;
  const tolerance = Math.max(ROUNDING, ENLARGED_ROUNDING * size);
  // A mirrored outline runs in the opposite direction, which only matters for dashes.
  const areSame = closed && !hasDashes(node) ? areSameLoops : areSameAnchors;
  return areSame(outline, anchors, tolerance);
}

function hasDashes({ stroke, dash }: PathNode): boolean {
  return !!stroke && dash.some(length => length > 0);
}

/** Returns a path's live shape if its sides are horizontal and vertical, else null. */
function uprightShape({ shape, fill, stroke, strokeAlign = 'center' }: PathNode): LiveShape | null {
  if (shape?.kind !== 'rect' && shape?.kind !== 'ellipse') return shape ?? null;
  // If fill and stroke are separate elements, the importer merges them by comparing their anchors, so these
  // must stay the same.
  const isOneElement = !fill || !stroke || strokeAlign === 'center';
  if (shape.kind === 'ellipse' && isCircle(shape) && isOneElement) return shape;
  const quarters = (shape.angle ?? 0) / 90;
  const whole = Math.round(quarters);
  if (Math.abs(quarters - whole) > 1e-9) return null;
  return whole % 2 ? { ...shape, w: shape.h, h: shape.w } : shape;
}

/** Returns the radius of all corners; null if they differ or aren't plain round corners. */
function commonRadius({ radii = 0, cornerTypes }: RectShape): number | null {
  const [first, ...others] = typeof radii === 'number' ? [radii] : radii;
  if (others.some(radius => Math.abs(radius - first) > 1e-9)) return null;
  return first > 0 && cornerTypes?.some(type => type !== 'round') ? null : first;
}
