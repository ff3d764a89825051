import { isPathOrCompound } from '../../../core/document/appearance';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { transformAnchors } from '../../../core/geometry/curves';
import { filledOutline } from '../../../core/geometry/filled-outline';
import { invertMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../../core/geometry/types';
import { rawSubpaths } from '../../../core/live/path-effects';
import { fillRuleOf } from '../../../core/render/node-path';
import { GeomOp, type GeomShape } from '../../../engines/geometry/geometry-codec';
import { runGeometry } from '../../../engines/geometry/run-geometry';
import { arrowheadInsets, trimPathEnds } from '../../../engines/paint/arrowheads';
import { changedCopy, unbakedLine } from '../../baked-document';

/** Returns the visible stroke of a clipping path, which is drawn above the clipped objects. */
export function lineOfMask(mask: Node | undefined): Node | undefined {
  const isLine = isPathOrCompound(mask) && mask.stroke && mask.strokeWidth > 0;
  return isLine ? changedCopy(mask, { fill: null, opacity: 1 }) : undefined;
}

/** Filled outlines, which may overlap. */
export interface Area extends GeomShape {
  subpaths: Subpath[];
}

/** Returns the area that the fill of a path covers. */
export function areaOf(view: DocumentView, node: Node): Area {
  const subpaths = rawSubpaths(view, node)
    .filter(({ anchors }) => anchors.length > 1)
    .map(filledOutline);
  return { subpaths, filled: true, evenodd: fillRuleOf(node) === 'evenodd' };
}

/** Returns the outlines along which a path is stroked, shortened by its arrowheads. */
export function strokedSubpaths(view: DocumentView, node: Node): Subpath[] {
  const subpaths = rawSubpaths(view, node);
  const { start, end } = arrowheadInsets(unbakedLine(node));
  if (!start && !end) return subpaths;
  return subpaths
    .map(({ anchors, closed }) => ({ anchors: trimPathEnds(anchors, start, end), closed }))
    .filter(({ anchors }) => anchors.length > 1);
}

/**
 * Returns the area of a stroke, including dashes, caps and joins. `params` are its `strokeEngineParams`.
 * `stretch` also distorts the stroke.
 */
export async function strokeArea(
  shape: GeomShape,
  params: readonly number[],
  stretch?: Matrix,
): Promise<Subpath[]> {
  const through = (paths: GeomShape['subpaths'], matrix: Matrix) =>
    paths.map(({ anchors, closed }) => ({ anchors: transformAnchors(anchors, matrix), closed }));
  const even = stretch ? { ...shape, subpaths: through(shape.subpaths, invertMatrix(stretch)) } : shape;
  const subpaths = await outlinesOf(GeomOp.STROKE, [even], params);
  return stretch ? through(subpaths, stretch) : subpaths;
}

/** Returns the result of a geometric operation. */
export async function outlinesOf(
  operation: number,
  shapes: readonly GeomShape[],
  params: readonly number[] = [],
): Promise<Subpath[]> {
  const results = await runGeometry(operation, shapes, params, { tol: 0.01 });
  return results.flatMap(({ subpaths }) => subpaths).filter(({ anchors }) => anchors.length > 1);
}
