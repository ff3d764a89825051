import { clamp } from '../../base/numbers';
import { makeAnchor, transformAnchors } from './curves';
import { cosDegrees, rotateMatrix, sinDegrees } from './matrix';
import type { Anchor, CornerType, EllipseShape, LiveShape } from './types';

/** The handle length with which a cubic curve approximates a quarter of a circle of radius 1. */
export const KAPPA = 0.5522847498307936;

/** Directions in which the outline of a rectangle reaches its corners, clockwise from the top left. */
const ARRIVING = [
  [0, -1],
  [1, 0],
  [0, 1],
  [-1, 0],
] as const;

/**
 * Returns the outline of a rectangle, clockwise on screen from its top left corner. A rounded corner has two
 * anchors, a sharp one has one. Radii are limited to half the shorter side.
 */
export function roundedRectAnchors(
  x: number,
  y: number,
  w: number,
  h: number,
  radii: number | readonly number[] = 0,
  cornerTypes?: readonly CornerType[] | null,
): Anchor[] {
  const left = Math.min(x, x + w);
  const top = Math.min(y, y + h);
  const right = Math.max(x, x + w);
  const bottom = Math.max(y, y + h);
  const limit = Math.min(Math.abs(w), Math.abs(h)) / 2;
  const anchors: Anchor[] = [];
  for (let corner = 0; corner < 4; corner++) {
    const cx = corner === 1 || corner === 2 ? right : left;
    const cy = corner < 2 ? top : bottom;
    const r = clamp((typeof radii === 'number' ? radii : radii[corner]) || 0, 0, limit);
    if (r === 0) {
      anchors.push(makeAnchor(cx, cy));
      continue;
    }
    const [ax, ay] = ARRIVING[corner];
    const [lx, ly] = ARRIVING[(corner + 1) % 4];
    const first = makeAnchor(cx - ax * r, cy - ay * r);
    const second = makeAnchor(cx + lx * r, cy + ly * r);
    const type = cornerTypes?.[corner] ?? 'round';
    const k = r * KAPPA;
    if (type === 'round') {
      first.ox += ax * k;
      first.oy += ay * k;
      second.ix -= lx * k;
      second.iy -= ly * k;
    } else if (type === 'inverted') {
      first.ox += lx * k;
      first.oy += ly * k;
      second.ix -= ax * k;
      second.iy -= ay * k;
    }
    anchors.push(first, second);
  }
  return anchors;
}

/** Returns the ellipse in a rectangle: its left, top, right and bottom anchor, clockwise on screen. */
export function ellipseAnchors(x: number, y: number, w: number, h: number): Anchor[] {
  const rx = Math.abs(w) / 2;
  const ry = Math.abs(h) / 2;
  const cx = x + w / 2;
  const cy = y + h / 2;
  const kx = rx * KAPPA;
  const ky = ry * KAPPA;
  return [
    makeAnchor(cx - rx, cy, cx - rx, cy + ky, cx - rx, cy - ky),
    makeAnchor(cx, cy - ry, cx - kx, cy - ry, cx + kx, cy - ry),
    makeAnchor(cx + rx, cy, cx + rx, cy - ky, cx + rx, cy + ky),
    makeAnchor(cx, cy + ry, cx + kx, cy + ry, cx - kx, cy + ry),
  ];
}

/** Whether a shape is an ellipse with a gap between `pieStart` and `pieEnd`. */
export function isPieShape(
  shape: LiveShape | null | undefined,
): shape is EllipseShape & { pieStart: number; pieEnd: number } {
  if (shape?.kind !== 'ellipse' || shape.pieStart == null || shape.pieEnd == null) return false;
  const sweep = sweepDegrees(shape.pieStart, shape.pieEnd);
  return sweep > 1e-6 && sweep < 360 - 1e-6;
}

/**
 * Returns the wedge of an ellipse between two angles, counterclockwise on screen. Its last anchor is the
 * center.
 */
export function pieAnchors(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  startDegrees: number,
  endDegrees: number,
): Anchor[] {
  const measured = sweepDegrees(startDegrees, endDegrees);
  const sweep = measured < 1e-6 ? 360 : measured;
  const pieces = Math.max(1, Math.ceil(sweep / 90 - 1e-9));
  const k = (4 / 3) * Math.tan((sweep / pieces / 4) * (Math.PI / 180));
  const anchors: Anchor[] = [];
  for (let i = 0; i <= pieces; i++) {
    const angle = startDegrees + (i * sweep) / pieces;
    const cos = cosDegrees(angle);
    const sin = sinDegrees(angle);
    const anchor = makeAnchor(cx + rx * cos, cy - ry * sin);
    if (i > 0) {
      anchor.ix += k * rx * sin;
      anchor.iy += k * ry * cos;
    }
    if (i < pieces) {
      anchor.ox -= k * rx * sin;
      anchor.oy -= k * ry * cos;
    }
    anchors.push(anchor);
  }
  anchors.push(makeAnchor(cx, cy));
  return anchors;
}

/** Returns a regular polygon whose first vertex is straight above the center. */
export function polygonAnchors(cx: number, cy: number, r: number, sides: number): Anchor[] {
  const count = atLeastThree(sides);
  return Array.from({ length: count }, (_, i) => anchorAround(cx, cy, r, (i * 360) / count));
}

/**
 * Returns a star whose first point is straight above the center. `r1` is the outer radius, `r2` the inner
 * one.
 */
export function starAnchors(cx: number, cy: number, r1: number, r2: number, points = 5): Anchor[] {
  const count = atLeastThree(points);
  return Array.from({ length: 2 * count }, (_, i) =>
    anchorAround(cx, cy, i % 2 ? r2 : r1, (i * 180) / count),
  );
}

/**
 * Returns the inner radius at which opposite edges of a star are in line. With three or four points it is
 * half the outer radius.
 */
export function defaultStarInnerRadius(r: number, points: number): number {
  const count = atLeastThree(points);
  return count < 5 ? 0.5 * r : (r * cosDegrees(360 / count)) / cosDegrees(180 / count);
}

export function lineAnchors(x1: number, y1: number, x2: number, y2: number): Anchor[] {
  return [makeAnchor(x1, y1), makeAnchor(x2, y2)];
}

export interface ArcOptions {
  /**
   * -100 to 100: 50 is a quarter ellipse, 0 a straight line. Negative values bend the arc to the other side.
   */
  slope: number;
  /** The axis along which the arc leaves its start point. */
  base?: 'x' | 'y';
  /** Adds the corner that turns the arc into a closed wedge. */
  closed?: boolean;
}

/** Returns an arc between two points. */
export function arcAnchors(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  { slope, base, closed }: ArcOptions,
): Anchor[] {
  const s = clamp(slope, -100, 100);
  const c = (Math.abs(s) / 50) * KAPPA;
  const alongX = (base !== 'y') === s >= 0;
  const anchors = lineAnchors(x1, y1, x2, y2);
  if (alongX) {
    anchors[0].ox = x1 + (x2 - x1) * c;
    anchors[1].iy = y2 + (y1 - y2) * c;
  } else {
    anchors[0].oy = y1 + (y2 - y1) * c;
    anchors[1].ix = x2 + (x1 - x2) * c;
  }
  if (closed) anchors.push(alongX ? makeAnchor(x1, y2) : makeAnchor(x2, y1));
  return anchors;
}

/**
 * Returns a spiral that runs inward from straight above the center. Each quarter turn multiplies the radius
 * by `decay`.
 */
export function spiralAnchors(
  cx: number,
  cy: number,
  radius: number,
  decay: number,
  segments: number,
  clockwise: boolean,
): Anchor[] {
  const turn = clockwise ? 1 : -1;
  const anchors: Anchor[] = [];
  for (let i = 0; i <= segments; i++) {
    const r = radius * decay ** i;
    const cos = cosDegrees(-90 + turn * i * 90);
    const sin = sinDegrees(-90 + turn * i * 90);
    const anchor = makeAnchor(cx + r * cos, cy + r * sin);
    if (i > 0) {
      const length = (KAPPA * (r + radius * decay ** (i - 1))) / 2;
      anchor.ix += turn * sin * length;
      anchor.iy -= turn * cos * length;
    }
    if (i < segments) {
      const length = (KAPPA * (r + radius * decay ** (i + 1))) / 2;
      anchor.ox -= turn * sin * length;
      anchor.oy += turn * cos * length;
    }
    anchors.push(anchor);
  }
  return anchors;
}

/**
 * Returns a rectangle and the lines that divide it, vertical ones first. Positive skews move the lines toward
 * the far end.
 */
export function rectGridLines(
  x: number,
  y: number,
  w: number,
  h: number,
  rows: number,
  columns: number,
  { rowSkew = 0, colSkew = 0 }: { rowSkew?: number; colSkew?: number } = {},
): { frame: Anchor[]; lines: Anchor[][] } {
  return {
    frame: roundedRectAnchors(x, y, w, h),
    lines: [
      ...divisions(columns, colSkew).map(at => lineAnchors(x + w * at, y, x + w * at, y + h)),
      ...divisions(rows, rowSkew).map(at => lineAnchors(x, y + h * at, x + w, y + h * at)),
    ],
  };
}

/**
 * Returns an ellipse, `rings` smaller ones inside it and `radials` spokes, the first of which points straight
 * up.
 */
export function polarGridLines(
  x: number,
  y: number,
  w: number,
  h: number,
  rings: number,
  radials: number,
  { ringSkew = 0, radialSkew = 0 }: { ringSkew?: number; radialSkew?: number } = {},
): { circles: Anchor[][]; lines: Anchor[][] } {
  const cx = x + w / 2;
  const cy = y + h / 2;
  const spokes = radials > 0 ? [0, ...divisions(radials, radialSkew)] : [];
  return {
    circles: [1, ...divisions(rings + 1, ringSkew).reverse()].map(size =>
      ellipseAnchors(cx - (w / 2) * size, cy - (h / 2) * size, w * size, h * size),
    ),
    lines: spokes.map(at => {
      const angle = -90 + at * 360;
      const rimX = cx + (Math.abs(w) / 2) * cosDegrees(angle);
      const rimY = cy + (Math.abs(h) / 2) * sinDegrees(angle);
      return lineAnchors(cx, cy, rimX, rimY);
    }),
  };
}

/** Returns the anchors of a live shape, or null for an unknown kind. All shapes except lines are closed. */
export function liveShapeOutline(shape: LiveShape): Anchor[] | null {
  if (shape.kind === 'line') return lineAnchors(shape.x1, shape.y1, shape.x2, shape.y2);
  const anchors = uprightOutline(shape);
  if (!anchors || !shape.angle) return anchors;
  return transformAnchors(anchors, rotateMatrix(shape.angle, shape.cx, shape.cy));
}

/**
 * Returns the outline of a changed shape. If all live corners of the path were equal, the new anchors get the
 * same. A rectangle stores its corners in the shape itself.
 */
export function liveShapeOutlineKeepingCorners(
  shape: LiveShape,
  current: readonly Anchor[],
): Anchor[] | null {
  const outline = liveShapeOutline(shape);
  const corner = current[0]?.corner;
  if (!outline || !corner || shape.kind === 'rect') return outline;
  const alike = current.every(a => a.corner && a.corner.r === corner.r && a.corner.type === corner.type);
  return alike ? outline.map(anchor => ({ ...anchor, corner: { ...corner } })) : outline;
}

function uprightOutline(shape: Exclude<LiveShape, { kind: 'line' }>): Anchor[] | null {
  const { cx, cy } = shape;
  switch (shape.kind) {
    case 'rect': {
      const { w, h, radii, cornerTypes } = shape;
      return roundedRectAnchors(cx - w / 2, cy - h / 2, w, h, radii, cornerTypes);
    }
    case 'ellipse': {
      const { w, h } = shape;
      if (isPieShape(shape)) return pieAnchors(cx, cy, w / 2, h / 2, shape.pieStart, shape.pieEnd);
      return ellipseAnchors(cx - w / 2, cy - h / 2, w, h);
    }
    case 'polygon':
      return polygonAnchors(cx, cy, shape.r, shape.sides);
    case 'star':
      return starAnchors(cx, cy, shape.r1, shape.r2, shape.points);
    default:
      return null;
  }
}

/** Returns an anchor at a distance from a center. `degrees` are clockwise on screen from straight up. */
function anchorAround(cx: number, cy: number, r: number, degrees: number): Anchor {
  return makeAnchor(cx + r * cosDegrees(degrees - 90), cy + r * sinDegrees(degrees - 90));
}

function sweepDegrees(start: number, end: number): number {
  return (((end - start) % 360) + 360) % 360;
}

function atLeastThree(count: number): number {
  return Math.max(3, Math.round(count));
}

/**
 * Returns the fractions at which a span is divided into `parts` parts. With a skew of 0 the parts are equal.
 */
function divisions(parts: number, skew: number): number[] {
  const power = 2 ** (-clamp(skew, -100, 100) / 50);
  const fractions: number[] = [];
  for (let i = 1; i < parts; i++) fractions.push((i / parts) ** power);
  return fractions;
}
