import { isPathOrCompound } from '../../../core/document/appearance';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node, StyleFields } from '../../../core/document/node';
import { signedArea, transformAnchors } from '../../../core/geometry/curves';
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

/** What is seen of a mask: its line, above what it cuts. */
export function lineOfMask(mask: Node | undefined): Node | null {
  const isLine = isPathOrCompound(mask) && mask.stroke && mask.strokeWidth > 0;
  return isLine ? changedCopy(mask, { fill: null, opacity: 1 }) : null;
}

/** What the fill of a path covers. */
export function areaOf(view: DocumentView, node: Node): GeomShape & { subpaths: Subpath[] } {
  const subpaths = rawSubpaths(view, node)
    .filter(({ anchors }) => anchors.length > 1)
    .map(filledOutline);
  return { subpaths, filled: true, evenodd: fillRuleOf(node) === 'evenodd' };
}

/** Where the stroke of a path runs: it gives way to arrowheads whose tips are the ends of the path. */
export function strokedSubpaths(view: DocumentView, node: Node): Subpath[] {
  const subpaths = rawSubpaths(view, node);
  const { start, end } = arrowheadInsets(unbakedLine(node));
  if (!start && !end) return subpaths;
  return subpaths
    .map(({ anchors, closed }) => ({ anchors: trimPathEnds(anchors, start, end), closed }))
    .filter(({ anchors }) => anchors.length > 1);
}

/** What the stroke of a path covers, with its dashes, ends and corners. */
export const lineAreaOf = (view: DocumentView, node: Node): Promise<Subpath[]> => {
  const shape = {
    subpaths: strokedSubpaths(view, node),
    filled: true,
    evenodd: fillRuleOf(node) === 'evenodd',
  };
  return outlinesOf(GeomOp.STROKE, [shape], strokeEngineParams(node, dashPatternOf(node)));
};

/** What a line covers that runs along given paths, as of letters, with which it may be stretched. */
export async function strokedArea(
  pen: Partial<StyleFields>,
  subpaths: Subpath[],
  stretch?: Matrix,
): Promise<Subpath[]> {
  const through = (paths: Subpath[], matrix: Matrix) =>
    paths.map(({ anchors, closed }) => ({ anchors: transformAnchors(anchors, matrix), closed }));
  const even = stretch ? through(subpaths, invertMatrix(stretch)) : subpaths;
  const area = await outlinesOf(GeomOp.STROKE, [{ subpaths: even, filled: true }], strokeEngineParams(pen));
  return stretch ? through(area, stretch) : area;
}

/** What two shapes both cover. */
export const common = (a: GeomShape, b: GeomShape) => outlinesOf(GeomOp.INTERSECT, [a, b]);

/** What a geometric operation leaves of shapes. */
export async function outlinesOf(
  operation: number,
  shapes: readonly GeomShape[],
  params: readonly number[] = [],
): Promise<Subpath[]> {
  const results = await runGeometry(operation, shapes, params, { tol: 0.01 });
  return results.flatMap(({ subpaths }) => subpaths).filter(({ anchors }) => anchors.length > 1);
}

/** How large areas are whose holes run the other way round. */
export const sizeOf = (subpaths: GeomShape['subpaths']): number =>
  Math.abs(subpaths.reduce((sum, { anchors }) => sum + signedArea(anchors), 0));
