import type { Node } from '../../../core/document/node';
import type { Anchor, Subpath } from '../../../core/geometry/types';
import { GeomOp } from '../../../engines/geometry/geometry-codec';
import { loadedGeometryEngine, runGeometrySync } from '../../../engines/geometry/run-geometry';
import { strokeEngineParams } from '../../../engines/geometry/stroke-params';
import { unbaked } from '../../baked-document';
import type { PaintedShape } from './write-paths';

/** A curve turns back where it is so much slower than elsewhere. */
const SLOW = 0.15;
const STEPS = 24;

/**
 * Many programs draw curves in short lines, and give the corner between two of them a miter where a curve turns back, as in
 * letters that Roughen or Pucker has bent. Their strokes are written as the areas that they cover, without any spikes; lines
 * that somebody has drawn stay lines.
 */
export function withoutSpikes(node: Node, shape: PaintedShape): PaintedShape {
  const { subpaths, stroke, align = 'center', line, arrowheads = [] } = shape;
  const { strokeWidth = 1, strokeJoin = 'miter', dash = [] } = node;
  if (stroke?.type !== 'solid' || strokeJoin !== 'miter' || align !== 'center' || dash.length) return shape;
  if (unbaked(node) === node && !node.source) return shape;
  if (line || shape.stretch || !loadedGeometryEngine() || !subpaths.some(turnsBack)) return shape;
  const params = strokeEngineParams({ ...node, strokeWidth, strokeAlign: 'center' });
  try {
    const areas = runGeometrySync(GeomOp.STROKE, [{ subpaths: [...subpaths] }], params);
    return { ...shape, line: [], arrowheads: [...areas.flatMap(area => area.subpaths), ...arrowheads] };
  } catch {
    return shape;
  }
}

function turnsBack({ anchors, closed }: Subpath): boolean {
  return anchors.some((anchor, i) => {
    const next = anchors[i + 1] ?? (closed ? anchors[0] : undefined);
    return !!next && hasHairpin(anchor, next);
  });
}

function hasHairpin(from: Anchor, to: Anchor): boolean {
  const [ax, ay] = [from.ox - from.x, from.oy - from.y];
  const [bx, by] = [to.ix - from.ox, to.iy - from.oy];
  const [cx, cy] = [to.x - to.ix, to.y - to.iy];
  // Most curves don't turn by more than a right angle.
  if (ax * cx + ay * cy >= 0) return false;
  let [least, most] = [Number.POSITIVE_INFINITY, 0];
  for (let i = 0; i <= STEPS; i++) {
    const t = i / STEPS;
    const [a, b, c] = [(1 - t) ** 2, 2 * t * (1 - t), t ** 2];
    const speed = Math.hypot(a * ax + b * bx + c * cx, a * ay + b * by + c * cy);
    least = Math.min(least, speed);
    most = Math.max(most, speed);
  }
  return least < SLOW * most;
}
