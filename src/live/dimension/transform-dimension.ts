import type { TransformOptions } from '../../core/bounds/transform-options';
import type { DocumentView } from '../../core/document/document-view';
import type { NodePatch } from '../../core/document/node';
import { applyLinear, applyMatrix, matrixScaleFactor } from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';
import { type DimensionNode, type DrawingScale, dimensionStyle } from './dimension-record';
import { dimensionDirection, dot, subtract } from './dimension-vectors';
import { isDimensionAttached, ownPoints } from './held-points';

/**
 * Returns the transformed fields, based on the current positions in `doc`. Keeps attachments:
 * `settleMovedDimensions` removes them if necessary, as it knows all transformed objects.
 */
export function transformDimension(
  dimension: DimensionNode,
  matrix: Matrix,
  options: TransformOptions = {},
  doc?: DocumentView,
): NodePatch {
  const from = doc && isDimensionAttached(dimension) ? ownPoints(doc, dimension) : dimension;
  const move = ({ x, y }: Point) => applyMatrix(matrix, x, y);
  const scale = matrixScaleFactor(matrix) || 1;
  const moved = {
    p1: move(from.p1),
    p2: move(from.p2),
    ...(from.at && { at: move(from.at) }),
    ...(from.vertex && { vertex: move(from.vertex) }),
  };
  const turned = { ...dimension, ...turnedOrientation(dimension, from, matrix) };
  const patch: Partial<DimensionNode> = {
    ...moved,
    ...(turned.orient && { orient: turned.orient, angle: turned.angle }),
    labelShift:
      (dimension.labelShift ?? 0) * scale * (isTurnedBack(dimension, turned, from, moved, matrix) ? -1 : 1),
  };
  if (options.scaleStrokes && scale !== 1) {
    const style = dimensionStyle(dimension.dim);
    for (const size of ['fontSize', 'lineWidth', 'endSize', 'extGap', 'extOvershoot'] as const)
      style[size] *= scale;
    patch.dim = style;
  }
  const growth = options.asSeen ? measuredLength(turned, moved) / measuredLength(dimension, from) : 1;
  if (growth > 0 && Number.isFinite(growth) && Math.abs(growth - 1) > 1e-9) {
    const style = dimensionStyle(patch.dim ?? dimension.dim);
    patch.dim = { ...style, scale: enlargedScale(style.scale, growth, doc?.root.units) };
  }
  return patch as NodePatch;
}

const measuredLength = (dimension: DimensionNode, { p1, p2 }: Points): number =>
  Math.abs(dot(subtract(p2, p1), dimensionDirection(dimension, p1, p2)));

/** Adjusts the drawing scale after an enlargement, so that the dimension shows the same values as before. */
function enlargedScale(drawn: DrawingScale, factor: number, unit = 'pt'): DrawingScale {
  const before = drawn.on && drawn.paper > 0 ? drawn : { paper: 1, paperUnit: unit, real: 1, realUnit: unit };
  return { ...before, on: true, paper: before.paper * factor };
}

type Points = Pick<DimensionNode, 'p1' | 'p2'>;

function turnedOrientation(
  dimension: DimensionNode,
  { p1, p2 }: Points,
  matrix: Matrix,
): Pick<DimensionNode, 'orient' | 'angle'> {
  const { kind, orient, angle } = dimension;
  if (kind !== 'linear' || !orient || orient === 'aligned') return { orient, angle };
  const dir = dimensionDirection(dimension, p1, p2);
  const { x, y } = applyLinear(matrix, dir.x, dir.y);
  const turned = ((Math.atan2(-y, x) * 180) / Math.PI + 360) % 180;
  if (turned < 1e-6 || turned > 180 - 1e-6) return { orient: 'horizontal', angle: 0 };
  if (Math.abs(turned - 90) < 1e-6) return { orient: 'vertical', angle: 0 };
  return { orient: 'rotated', angle: turned };
}

/** Returns whether the label offset must change its sign, so that the label stays in the same place. */
function isTurnedBack(
  before: DimensionNode,
  after: DimensionNode,
  from: Points,
  to: Points,
  matrix: Matrix,
): boolean {
  if (before.kind === 'angular') return matrix[0] * matrix[3] < matrix[1] * matrix[2];
  const old = dimensionDirection(before, from.p1, from.p2);
  return dot(dimensionDirection(after, to.p1, to.p2), applyLinear(matrix, old.x, old.y)) < 0;
}
