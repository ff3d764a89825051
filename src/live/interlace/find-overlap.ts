import { clippingPath, sharedBounds } from '../../core/bounds/node-bounds';
import { rectCorners } from '../../core/bounds/rects';
import { isPathOrCompound } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import type { Subpath } from '../../core/geometry/types';
import { generateLive } from '../../core/live/generate-live';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { effectSubpaths } from '../../core/live/path-effects';
import { artworkSettled } from '../../core/live/settled-artwork';
import type { PathItem } from '../../editing/operations/engine-shapes';
import { GeomOp, type GeomShape } from '../../engines/geometry/geometry-codec';
import { isInside, windingAt } from '../../engines/geometry/planar-map/inside';
import type { Pair } from '../../engines/geometry/planar-map/planar-types';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { strokeEngineParams } from '../../engines/geometry/stroke-params';
import { childrenHitAt, polygonOf } from './interlace-edits';
import type { InterlaceNode } from './interlace-records';

const EXACT = { tol: 0.01 };

/** Returns the area around a point where all children at this point overlap, or null for fewer than two. */
export async function findOverlap(
  doc: Document,
  group: InterlaceNode,
  x: number,
  y: number,
): Promise<{ subpaths: Subpath[] } | null> {
  const hit = childrenHitAt(doc, group, x, y);
  if (hit.length < 2) return null;
  await artworkSettled(doc, hit);
  const solids = await Promise.all(hit.map(id => overlapSolid(doc, id)));
  const shapes = solids.filter(solid => solid !== null);
  if (shapes.length < solids.length) return null;
  const [shared] = await runGeometry(GeomOp.INTERSECT, shapes, [], EXACT);
  return pickOverlapPiece(shared?.subpaths ?? [], x, y);
}

/** Returns the visible area of an object as one shape. */
async function overlapSolid(doc: Document, id: string): Promise<GeomShape | null> {
  const shapes = await drawnShapes(doc, doc.get(id));
  if (shapes.length < 2) return shapes[0] ?? null;
  const [united] = await runGeometry(GeomOp.UNITE, shapes, [], EXACT);
  return united?.subpaths.length ? { subpaths: united.subpaths, filled: true } : null;
}

/** Returns the visible shapes of an object, such as brush strokes or the clipping path of a group. */
async function drawnShapes(doc: DocumentView, node: Node | undefined): Promise<GeomShape[]> {
  if (!node || node.hidden) return [];
  const all = async (view: DocumentView, nodes: readonly Node[]) =>
    (await Promise.all(nodes.map(each => drawnShapes(view, each)))).flat();
  if (liveGeneratorOf(node)) {
    const { items, vdoc } = generateLive(doc, node);
    return all(vdoc, items);
  }
  if (node.type === 'group') {
    const clipping = node.clip ? clippingPath(doc, node) : null;
    return isPathOrCompound(clipping) ? filled(doc, clipping) : all(doc, childRecords(doc, node));
  }
  return isPathOrCompound(node) ? paintedShapes(doc, node) : boxOf(doc, node);
}

async function paintedShapes(doc: DocumentView, path: PathItem): Promise<GeomShape[]> {
  const fill = path.fill ? filled(doc, path) : [];
  if (!path.stroke || !(path.strokeWidth > 0)) return fill;
  const line = { subpaths: effectSubpaths(doc, path) };
  const stroke = await runGeometry(GeomOp.STROKE, [line], strokeEngineParams(path), EXACT);
  const lines = stroke
    .filter(each => each.subpaths.length)
    .map(each => ({ subpaths: each.subpaths, filled: true }));
  return [...fill, ...lines];
}

function filled(doc: DocumentView, path: PathItem): GeomShape[] {
  const subpaths = effectSubpaths(doc, path);
  const evenodd = path.type === 'compound' && path.fillRule === 'evenodd';
  return subpaths.length ? [{ subpaths, evenodd, filled: true }] : [];
}

/** Returns the bounding box of a node, which stands for texts and images. */
function boxOf(doc: DocumentView, node: Node): GeomShape[] {
  const bounds = sharedBounds(doc, node, 'geometric');
  if (!bounds) return [];
  const anchors = rectCorners(bounds).map(({ x, y }) => makeAnchor(x, y));
  return [{ subpaths: [{ anchors, closed: true }], filled: true }];
}

/** Returns the separate piece of an area that contains a point, with its holes. */
export function pickOverlapPiece(
  subpaths: readonly Subpath[],
  x: number,
  y: number,
): { subpaths: Subpath[] } | null {
  // Pieces may have only two anchors, such as the overlap of two circles.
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
