import { clamp } from '../../base/numbers';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { normalizeAngle, rectCenter, unionRect } from '../../core/bounds/rects';
import { transformIntoVirtual, visibleChildrenBounds } from '../../core/bounds/virtual-copies';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import {
  applyLinear,
  applyMatrix,
  invertMatrix,
  isIdentityMatrix,
  multiplyMatrix,
  rotateMatrix,
  scaleMatrix,
  translateMatrix,
} from '../../core/geometry/matrix';
import type { Matrix, Point, Rect } from '../../core/geometry/types';
import { VirtualDocument } from '../../core/live/virtual-document';
import {
  type GridOptions,
  isRepeat,
  MAX_GRID_CELLS,
  MAX_REPEAT_COUNT,
  REPEAT_DEFAULTS,
  type RepeatMode,
  type RepeatNode,
  type RepeatOptions,
  type RepeatRecord,
} from './repeat-options';

/**
 * The position of a radial repeat's sources relative to its center. It is computed from the artwork, not
 * stored. If the circle was stretched to an ellipse, radius and angle still refer to the circle.
 */
export interface RadialGeometry {
  radius: number;
  /** The direction from the center to the sources, in degrees clockwise from the right. */
  angle: number;
  c: Point;
  src: Point;
  bounds: Rect | null;
  /** From circle coordinates to document coordinates. */
  frame: Matrix;
}

export function radialGeometry(doc: DocumentView, { live, children }: RepeatNode): RadialGeometry {
  const frame = frameOf(live);
  const c = { x: live.cx ?? 0, y: live.cy ?? 0 };
  const bounds = visibleChildrenBounds(doc, null, children);
  if (!bounds) return { radius: 0, angle: -90, c, src: c, bounds, frame };
  const src = rectCenter(bounds);
  const { x, y } = applyLinear(invertMatrix(frame), src.x - c.x, src.y - c.y);
  const radius = Math.hypot(x, y);
  const angle = radius <= 1e-9 ? -90 : (Math.atan2(y, x) * 180) / Math.PI;
  return { radius, angle, c, src, bounds, frame };
}

export function frameOf({ frame }: RepeatRecord): Matrix {
  const [a, b, c, d] = frame ?? [1, 0, 0, 1];
  return [a, b, c, d, 0, 0];
}

/** Converts a linear matrix in frame coordinates to document coordinates. The given point stays fixed. */
export function withinFrame(frame: Matrix, matrix: Matrix, { x, y }: Point): Matrix {
  const [a, b, c, d] = multiplyMatrix(frame, multiplyMatrix(matrix, invertMatrix(frame)));
  return multiplyMatrix(translateMatrix(x, y), multiplyMatrix([a, b, c, d, 0, 0], translateMatrix(-x, -y)));
}

/** Returns the stretch of a circle after another matrix. Rotations and reflections don't change it. */
function stretchedFrame(live: RepeatRecord, matrix: Matrix): RepeatRecord['frame'] {
  const [a, b, c, d] = multiplyMatrix(matrix, frameOf(live));
  const area = Math.abs(a * d - b * c);
  if (area < 1e-12) return live.frame;
  // The square root of the matrix times its transpose, which is symmetric and has area 1.
  const [xx, xy, yy] = [(a * a + c * c) / area, (a * b + c * d) / area, (b * b + d * d) / area];
  if (Math.abs(xx - yy) < 1e-9 && Math.abs(xy) < 1e-9) return undefined;
  const root = Math.sqrt(xx + yy + 2);
  return [(xx + 1) / root, xy / root, xy / root, (yy + 1) / root];
}

/** Converts an angle of `radialGeometry` to the start angle shown. The inverse is `-startAngle - 90`. */
export function startAngleOf(angle: number): number {
  return normalizeAngle(-(angle + 90));
}

/** The cells of a grid repeat in the coordinates of its axes. */
export interface GridLayout {
  options: GridOptions;
  cols: number;
  rows: number;
  cellW: number;
  cellH: number;
  tile: Rect;
  box: Rect;
  /** From grid coordinates to the document, and back. */
  frame: Matrix;
  inverse: Matrix;
}

export function gridLayout(doc: DocumentView, group: RepeatNode): GridLayout | null {
  const options = { ...REPEAT_DEFAULTS.grid, ...group.live };
  const frame = frameOf(group.live);
  const inverse = invertMatrix(frame);
  const tile = sourceBoundsInFrame(doc, group, inverse);
  if (!tile) return null;
  const [cols, rows] = [cellCount(options.cols), cellCount(options.rows)];
  const cellW = Math.max(1e-6, tile.w + options.hSpacing);
  const cellH = Math.max(1e-6, tile.h + options.vSpacing);
  const box = {
    x: tile.x,
    y: tile.y,
    w: (cols - 1) * cellW + tile.w + (options.gridType === 'brickRow' && rows > 1 ? cellW / 2 : 0),
    h: (rows - 1) * cellH + tile.h + (options.gridType === 'brickCol' && cols > 1 ? cellH / 2 : 0),
  };
  return { options, cols, rows, cellW, cellH, tile, box, frame, inverse };
}

/** Returns a matrix for each instance, from bottom to top. Null stands for the sources themselves. */
export function repeatTransforms(doc: DocumentView, group: RepeatNode): (Matrix | null)[] {
  switch (group.live.mode) {
    case 'radial':
      return radialTransforms(group.live);
    case 'grid':
      return gridTransforms(gridLayout(doc, group));
    case 'mirror':
      return [null, mirrorMatrix(group.live)];
    default:
      return [null];
  }
}

/** Returns the initial record of a repeat with a new mode, for sources with the given bounds. */
export function initialRepeatParams(
  mode: RepeatMode,
  bounds: Rect,
  options: RepeatOptions = {},
): Omit<RepeatRecord, 'kind'> {
  const { x, y, w, h } = bounds;
  if (mode === 'mirror') {
    const beyond = Math.max(h / 4, 12);
    return { mode, x1: x + w, y1: y - beyond, x2: x + w, y2: y + h + beyond };
  }
  if (mode === 'grid') {
    const { cols, rows, hSpacing, vSpacing, gridType, ...flips } = { ...REPEAT_DEFAULTS.grid, ...options };
    const { flipRowH, flipRowV, flipColH, flipColV } = flips;
    return {
      mode,
      cols: cellCount(cols),
      rows: cellCount(rows),
      hSpacing,
      vSpacing,
      gridType,
      flipRowH: !!flipRowH,
      flipRowV: !!flipRowV,
      flipColH: !!flipColH,
      flipColV: !!flipColV,
      frame: [1, 0, 0, 1],
    };
  }
  const { count: wanted, span, reverse, radius = 0 } = { ...REPEAT_DEFAULTS.radial, ...options };
  const count = instanceCount(wanted);
  // The default radius makes neighboring instances touch.
  const natural = count > 1 ? w / (2 * Math.sin(Math.PI / count)) : h;
  const r = radius > 0 ? radius : Math.max(natural, 0.75 * h, 1);
  return {
    mode,
    count,
    span: clamp(span, 1, 360),
    reverse: !!reverse,
    cx: x + w / 2,
    cy: y + h / 2 + r,
  };
}

/** Returns the record of a repeat after its contents were transformed by a matrix. */
export function transformRepeatParams(node: Node, matrix: Matrix): { live: RepeatRecord } | null {
  if (!isRepeat(node)) return null;
  const { live } = node;
  switch (live.mode) {
    case 'radial': {
      const { x: cx, y: cy } = applyMatrix(matrix, live.cx ?? 0, live.cy ?? 0);
      const mirrors = matrix[0] * matrix[3] - matrix[1] * matrix[2] < 0;
      const frame = stretchedFrame(live, matrix);
      return { live: { ...live, cx, cy, ccw: mirrors !== !!live.ccw, frame } };
    }
    case 'mirror': {
      const { x: x1, y: y1 } = applyMatrix(matrix, live.x1 ?? 0, live.y1 ?? 0);
      const { x: x2, y: y2 } = applyMatrix(matrix, live.x2 ?? 0, live.y2 ?? 0);
      return { live: { ...live, x1, y1, x2, y2, frame: stretchedFrame(live, matrix) } };
    }
    case 'grid': {
      const [a, b, c, d] = live.frame ?? [1, 0, 0, 1];
      const [x, y] = [applyLinear(matrix, a, b), applyLinear(matrix, c, d)];
      const [lx, ly] = [Math.hypot(x.x, x.y) || 1, Math.hypot(y.x, y.y) || 1];
      const frame = [x.x / lx, x.y / lx, y.x / ly, y.y / ly].map(wholeUnit) as RepeatRecord['frame'];
      return {
        live: {
          ...live,
          frame,
          hSpacing: (live.hSpacing ?? 0) * lx,
          vSpacing: (live.vSpacing ?? 0) * ly,
        },
      };
    }
    default:
      return null;
  }
}

export function instanceCount(count: number | undefined): number {
  return clamp(Math.round(count || 1), 1, MAX_REPEAT_COUNT);
}

export function cellCount(count: number): number {
  return clamp(Math.round(count || 1), 1, MAX_GRID_CELLS);
}

/** Returns the bounds of the visible sources after applying a matrix to them. */
function sourceBoundsInFrame(doc: DocumentView, group: RepeatNode, matrix: Matrix): Rect | null {
  if (isIdentityMatrix(matrix)) return visibleChildrenBounds(doc, group);
  const extra = new Map<string, Node>();
  const view = new VirtualDocument(doc, extra);
  let union: Rect | null = null;
  for (const child of childRecords(doc, group))
    if (!child.hidden)
      union = unionRect(union, geometricBounds(view, transformIntoVirtual(doc, child, matrix, extra)));
  return union;
}

function radialTransforms(live: RepeatRecord): (Matrix | null)[] {
  const { count, span = 360, cx = 0, cy = 0, ccw, reverse } = live;
  const n = instanceCount(count);
  const covered = clamp(span, 0, 360);
  const size = covered >= 360 ? 360 / n : n > 1 ? covered / (n - 1) : 0;
  const step = ccw ? -size : size;
  const turn = (degrees: number): Matrix =>
    live.frame
      ? withinFrame(frameOf(live), rotateMatrix(degrees), { x: cx, y: cy })
      : rotateMatrix(degrees, cx, cy);
  const transforms = Array.from({ length: n }, (_, i) => (i ? turn(i * step) : null));
  return reverse ? transforms.reverse() : transforms;
}

function gridTransforms(layout: GridLayout | null): (Matrix | null)[] {
  if (!layout) return [null];
  const { options, cols, rows, cellW, cellH, tile, frame, inverse } = layout;
  const { gridType, flipRowH, flipRowV, flipColH, flipColV } = options;
  const [cx, cy] = [tile.x + tile.w / 2, tile.y + tile.h / 2];
  const isAligned = isIdentityMatrix(frame);
  const transforms: (Matrix | null)[] = [];
  for (let row = 0; row < rows; row++)
    for (let col = 0; col < cols; col++) {
      const [oddRow, oddCol] = [row % 2 === 1, col % 2 === 1];
      const dx = col * cellW + (gridType === 'brickRow' && oddRow ? cellW / 2 : 0);
      const dy = row * cellH + (gridType === 'brickCol' && oddCol ? cellH / 2 : 0);
      const flipH = (flipRowH && oddRow) !== (flipColH && oddCol);
      const flipV = (flipRowV && oddRow) !== (flipColV && oddCol);
      if (!row && !col) {
        transforms.push(null);
        continue;
      }
      const move = translateMatrix(dx, dy);
      const place =
        flipH || flipV ? multiplyMatrix(move, scaleMatrix(flipH ? -1 : 1, flipV ? -1 : 1, cx, cy)) : move;
      transforms.push(isAligned ? place : multiplyMatrix(frame, multiplyMatrix(place, inverse)));
    }
  return transforms;
}

/** If the two points of the axis coincide, the axis is vertical. */
function mirrorMatrix(live: RepeatRecord): Matrix {
  const { x1 = 0, y1 = 0, x2 = 0, y2 = 0 } = live;
  const frame = frameOf(live);
  const { x, y } = applyLinear(invertMatrix(frame), x2 - x1, y2 - y1);
  const length = Math.hypot(x, y);
  const [ux, uy] = length ? [x / length, y / length] : [0, 1];
  const [cos, sin] = [ux * ux - uy * uy, 2 * ux * uy];
  if (live.frame) return withinFrame(frame, [cos, sin, sin, -cos, 0, 0], { x: x1, y: y1 });
  return [cos, sin, sin, -cos, x1 - cos * x1 - sin * y1, y1 - sin * x1 + cos * y1];
}

/** Rounds almost whole numbers, so that rotations by right angles stay exact. */
function wholeUnit(value: number): number {
  const whole = Math.round(value);
  return Math.abs(value - whole) <= 1e-12 ? whole + 0 : value;
}
