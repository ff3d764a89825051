import { geometricBounds } from '../../core/bounds/node-bounds';
import { transformedRectCorners } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import { makeAnchor } from '../../core/geometry/curves';
import { IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { Subpath } from '../../core/geometry/types';
import { geomShapeOf, type PathItem, pathfinderLeaves } from '../../geometry/engine/engine-shapes';
import { GeomOp, type GeomShape } from '../../geometry/engine/geometry-codec';
import { isInside, windingAt } from '../../geometry/engine/planar-map/inside';
import type { Pair } from '../../geometry/engine/planar-map/planar-types';
import { runGeometry } from '../../geometry/engine/run-geometry';
import { strokeEngineParams } from '../../geometry/engine/stroke-params';
import { childrenHitAt, polygonOf } from './interlace-edits';
import type { InterlaceNode } from './interlace-records';

const EXACT = { tol: 0.01 };

/** The area around a point that all children under it share, or null where there are fewer than two. */
export async function findOverlap(
  doc: Document,
  group: InterlaceNode,
  x: number,
  y: number,
): Promise<{ subpaths: Subpath[] } | null> {
  const hit = childrenHitAt(doc, group, x, y);
  if (hit.length < 2) return null;
  const solids = await Promise.all(hit.map(id => overlapSolid(doc, id)));
  const shapes = solids.filter(solid => solid !== null);
  if (shapes.length < solids.length) return null;
  const [shared] = await runGeometry(GeomOp.INTERSECT, shapes, [], EXACT);
  return pickOverlapPiece(shared?.subpaths ?? [], x, y);
}

/** All that an object covers, as one shape. */
async function overlapSolid(doc: Document, id: string): Promise<GeomShape | null> {
  const leaves = pathfinderLeaves(doc, [id]);
  const shapes = leaves.length
    ? (await Promise.all(leaves.map(leaf => paintedShapes(doc, leaf)))).flat()
    : boxOf(doc, id);
  if (shapes.length < 2) return shapes[0] ?? null;
  const [united] = await runGeometry(GeomOp.UNITE, shapes, [], EXACT);
  return united?.subpaths.length ? { subpaths: united.subpaths, filled: true } : null;
}

async function paintedShapes(doc: Document, leaf: PathItem): Promise<GeomShape[]> {
  const { subpaths, evenodd } = geomShapeOf(doc, leaf);
  if (!subpaths.length) return [];
  const fill = leaf.fill ? [{ subpaths, evenodd, filled: true }] : [];
  if (!leaf.stroke || !(leaf.strokeWidth > 0)) return fill;
  const stroke = await runGeometry(GeomOp.STROKE, [{ subpaths }], strokeEngineParams(leaf), EXACT);
  const lines = stroke
    .filter(each => each.subpaths.length)
    .map(each => ({ subpaths: each.subpaths, filled: true }));
  return [...fill, ...lines];
}

/** Texts and pictures stand for the rectangle around them. */
function boxOf(doc: Document, id: string): GeomShape[] {
  const bounds = geometricBounds(doc, doc.get(id));
  if (!bounds) return [];
  const anchors = transformedRectCorners(bounds, IDENTITY_MATRIX).map(({ x, y }) => makeAnchor(x, y));
  return [{ subpaths: [{ anchors, closed: true }], filled: true }];
}

/** Of separate areas the one around a point, with its holes. */
export function pickOverlapPiece(
  subpaths: readonly Subpath[],
  x: number,
  y: number,
): { subpaths: Subpath[] } | null {
  // Two round objects may share a lens, which has two anchors.
  const pieces = subpaths
    .filter(({ anchors }) => anchors.length > 1)
    .map(subpath => {
      const polygon = polygonOf(subpath);
      return { subpath, polygon, area: polygonArea(polygon) };
    });
  const polygons = pieces.map(({ polygon }) => polygon);
  if (!windingAt(polygons, x, y)) return null;
  const largest = pieces.reduce((most, piece) => (Math.abs(piece.area) > Math.abs(most.area) ? piece : most));
  const isOuter = ({ area }: (typeof pieces)[number]) => Math.sign(area) === Math.sign(largest.area);
  const [outer] = pieces
    .filter(piece => isOuter(piece) && isInside(piece.polygon, x, y))
    .sort((a, b) => Math.abs(a.area) - Math.abs(b.area));
  if (!outer) return null;
  const holes = pieces.filter(piece => !isOuter(piece) && isInside(outer.polygon, ...piece.polygon[0]));
  return { subpaths: [outer, ...holes].map(({ subpath }) => ({ ...subpath, closed: true })) };
}

function polygonArea(polygon: readonly Pair[]): number {
  let [x0, y0] = polygon.at(-1)!;
  let sum = 0;
  for (const [x, y] of polygon) {
    sum += x0 * y - x * y0;
    [x0, y0] = [x, y];
  }
  return sum / 2;
}
