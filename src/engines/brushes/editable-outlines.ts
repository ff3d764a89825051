import { UserError } from '../../base/user-error';
import type { Anchor, Subpath } from '../../core/geometry/types';
import { GeomOp, type GeomOpCode, type GeomShape } from '../geometry/geometry-codec';
import { loadedGeometryEngine } from '../geometry/run-geometry';
import { strokeEngineParams } from '../geometry/stroke-params';
import type { StyledItem } from './brush';

/** How far an outline may move, in points, and how near its anchors may lie to each other. */
const TOLERANCE = 0.05;
/** The tangent of 15 degrees: what turns by more stays a corner. */
const CORNER = 0.268;

/** The same areas with as few anchors as a careful person would set, for outlines that people are going to edit. */
export function editableOutlines(items: readonly StyledItem[]): StyledItem[] {
  return items.map(item => {
    if (!item.fill || item.stroke) return item;
    const apart = item.subpaths.map(withoutNearAnchors);
    const simple = ask(GeomOp.SIMPLIFY, [{ filled: true, subpaths: apart }], [TOLERANCE, CORNER]);
    const isWhole = simple?.length === apart.length;
    return { ...item, subpaths: isWhole ? simple.map(withoutNearAnchors) : apart };
  });
}

/** Plain strokes as the areas that they cover; as they are where the engine can't tell. */
export function outlinedStrokes(items: readonly StyledItem[]): StyledItem[] {
  return items.flatMap((item): StyledItem[] => {
    if (!item.stroke || item.fill) return [item];
    const area = ask(GeomOp.STROKE, [{ subpaths: item.subpaths }], strokeEngineParams(item));
    if (!area) return [item];
    return area.length ? [{ subpaths: area, fill: item.stroke, stroke: null, fillRule: 'nonzero' }] : [];
  });
}

/** The area that the engine makes of shapes, or nothing where they are too intricate or the engine hasn't come yet. */
export function ask(
  op: GeomOpCode,
  shapes: readonly GeomShape[],
  params: readonly number[] = [],
): Subpath[] | undefined {
  try {
    return loadedGeometryEngine()
      ?.run(op, shapes, params)
      .flatMap(({ subpaths }) => subpaths);
  } catch (error) {
    if (error instanceof UserError) return undefined;
    throw error;
  }
}

function withoutNearAnchors({ anchors, closed }: Subpath): Subpath {
  const apart: Anchor[] = [];
  const isNear = (a: Anchor, b: Anchor) => Math.hypot(a.x - b.x, a.y - b.y) < TOLERANCE;
  for (const anchor of anchors) {
    const last = apart.at(-1);
    if (last && isNear(last, anchor)) apart[apart.length - 1] = { ...last, ox: anchor.ox, oy: anchor.oy };
    else apart.push(anchor);
  }
  if (closed && apart.length > 1 && isNear(apart[0], apart.at(-1)!)) {
    const { ix, iy } = apart.pop()!;
    apart[0] = { ...apart[0], ix, iy };
  }
  return apart.length > 2 ? { anchors: apart, closed } : { anchors, closed };
}
