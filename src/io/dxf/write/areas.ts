import { isPathOrCompound } from '../../../core/document/appearance';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node, StyleFields } from '../../../core/document/node';
import { transformAnchors } from '../../../core/geometry/curves';
import { filledOutline } from '../../../core/geometry/filled-outline';
import { invertMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../../core/geometry/types';
import { rawSubpaths } from '../../../core/live/path-effects';
import { fillRuleOf } from '../../../core/render/node-path';
import { GeomOp, type GeomShape } from '../../../engines/geometry/geometry-codec';
import { runGeometry } from '../../../engines/geometry/run-geometry';
import { strokeEngineParams } from '../../../engines/geometry/stroke-params';
import { arrowheadInsets, trimPathEnds } from '../../../engines/paint/arrowheads';
import { dashPatternOf } from '../../../engines/paint/dash-alignment';
import { changedCopy, unbakedLine } from '../../baked-document';
import { isBeyondWeights } from './lineweights';

/** Returns the visible stroke of a clipping path, which is drawn above the clipped objects. */
export function lineOfMask(mask: Node | undefined): Node | null {
  const isLine = isPathOrCompound(mask) && mask.stroke && mask.strokeWidth > 0;
  return isLine ? changedCopy(mask, { fill: null, opacity: 1 }) : null;
}

/** Returns the area that the fill of a path covers. */
export function areaOf(view: DocumentView, node: Node): GeomShape & { subpaths: Subpath[] } {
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
 * Returns the area of a stroke, including dashes, caps and joins, if it is wider than any lineweight of the
 * format.
 */
export async function wideLineArea(view: DocumentView, node: Node): Promise<Subpath[] | undefined> {
  if (!node.stroke || !isBeyondWeights(node.strokeWidth ?? 0)) return undefined;
  const evenodd = fillRuleOf(node) === 'evenodd';
  const shape = { subpaths: strokedSubpaths(view, node), filled: true, evenodd };
  return outlinesOf(GeomOp.STROKE, [shape], strokeEngineParams(node, dashPatternOf(node)));
}

/** Like `wideLineArea`, for strokes around letters. `stretch` also distorts the stroke. */
export async function wideLetterLines(
  pen: StyleFields,
  subpaths: Subpath[],
  stretch?: Matrix,
): Promise<Subpath[] | undefined> {
  if (!pen.stroke || !isBeyondWeights(pen.strokeWidth)) return undefined;
  const through = (paths: Subpath[], matrix: Matrix) =>
    paths.map(({ anchors, closed }) => ({ anchors: transformAnchors(anchors, matrix), closed }));
  const even = stretch ? through(subpaths, invertMatrix(stretch)) : subpaths;
  const area = await outlinesOf(GeomOp.STROKE, [{ subpaths: even, filled: true }], strokeEngineParams(pen));
  return stretch ? through(area, stretch) : area;
}

/** Returns the intersection of two shapes. */
export const common = (a: GeomShape, b: GeomShape) => outlinesOf(GeomOp.INTERSECT, [a, b]);

/** Returns the result of a geometric operation. */
export async function outlinesOf(
  operation: number,
  shapes: readonly GeomShape[],
  params: readonly number[] = [],
): Promise<Subpath[]> {
  const results = await runGeometry(operation, shapes, params, { tol: 0.01 });
  return results.flatMap(({ subpaths }) => subpaths).filter(({ anchors }) => anchors.length > 1);
}
