import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { subpathsBounds } from '../../core/geometry/curves';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect, Subpath } from '../../core/geometry/types';
import { type BuiltItem, groupItems, nodesFromSubpaths } from '../../editing/operations/results';
import { shownBounds } from '../../effects/raster/render-artwork';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import type { TextOutlines } from '../../io/text-outlines';
import { buildBlendTree, type FlatShape } from './blend-tree';
import { strokeAreas, strokedPaths } from './flat-strokes';
import { flattenPieceLimit, uniteEach } from './flatten-transparency';
import type { InksOfRegion } from './shape-inks';

export interface CoverOptions {
  /** Controls the maximum number of pieces, see `flattenPieceLimit`. */
  balance: number;
  textOutlines?: TextOutlines;
  /** Computes the color of an overlap. */
  mix: InksOfRegion;
}

/**
 * Covers visible transparency with opaque shapes above the given objects, and hides objects that are
 * completely covered. Artwork that shapes can't represent is left for rasterization.
 *
 * Expects `ids` from bottom to top and complete artwork. Returns the id of the new group, or null if no
 * shapes were made.
 */
export async function coverTransparency(
  doc: Document,
  ids: readonly string[],
  { balance, textOutlines, mix }: CoverOptions,
): Promise<string | null> {
  const shown = shownBounds(doc, ids);
  if (!shown || balance <= 0) return null;
  const strokes = await strokeAreas(doc, strokedPaths(doc, ids));
  const shapes = touching(buildBlendTree(doc, ids, { strokes, textOutlines, shown }));
  const glass = new Set(shapes.filter(isSeenThrough).map(({ node }) => node!));
  if (!glass.size) return null;

  const faces = await runGeometry(GeomOp.DIVIDE, shapes);
  const pieces = new Map<string, { paint: Paint; areas: Subpath[][] }>();
  const uncovered = new Set<string>();
  let count = 0;
  for (const { cover, subpaths } of faces) {
    const seen = seenShapes(shapes, cover);
    if (!seen.some(({ node }) => glass.has(node!))) continue;
    const paint = (seen.length === 1 && seen[0].opaque) || mix(seen);
    if (!paint) {
      for (const { node } of seen) uncovered.add(node!);
      continue;
    }
    const key = JSON.stringify(paint);
    const piece = pieces.get(key);
    if (piece) piece.areas.push(subpaths);
    else pieces.set(key, { paint, areas: [subpaths] });
    if (++count > flattenPieceLimit(balance)) return null;
  }
  if (!pieces.size) return null;
  const areas = await uniteEach(new Map(Array.from(pieces, ([key, piece]) => [key, piece.areas])));
  const items = [...areas].flatMap(([key, subpaths]): BuiltItem | [] => {
    const { paint: fill } = pieces.get(key)!;
    return nodesFromSubpaths(subpaths, { fill, stroke: null, strokeWidth: 0 }) ?? [];
  });
  const covered = [...glass].filter(id => !uncovered.has(id));
  const { node, descendants } = groupItems([...items, ...linkedPlaces(doc, covered)]);
  const top = ids.at(-1)!;
  const { id: parent, children } = doc.parentOf(top)!;
  doc.transact('Flatten Transparency', () => {
    doc.insert(node, parent, children!.indexOf(top) + 1, descendants);
    for (const id of covered) doc.update(id, { hidden: true });
  });
  return node.id;
}

/**
 * Returns invisible frames that keep the links of objects and their groups clickable after these are hidden.
 */
function linkedPlaces(doc: Document, ids: readonly string[]): BuiltItem[] {
  const linked = new Set<Node>();
  for (const id of ids) {
    let node: Node | null = doc.get(id) ?? null;
    for (; node && node.type !== 'root'; node = doc.parentOf(node.id))
      if ('url' in node && node.url) linked.add(node);
  }
  return Array.from(linked).flatMap((node): BuiltItem | [] => {
    const bounds = sharedBounds(doc, node, 'geometric');
    if (!bounds) return [];
    const frame = { anchors: roundedRectAnchors(bounds.x, bounds.y, bounds.w, bounds.h), closed: true };
    const { url } = node as { url?: string };
    return nodesFromSubpaths([frame], { fill: null, stroke: null }, { url } as Partial<Node>) ?? [];
  });
}

/**
 * Whether the artwork below shows through a shape. Unknown for paints of kind `other`, which count as opaque
 * here.
 */
const isSeenThrough = ({ opaque, paint }: FlatShape) => !opaque && paint !== 'other';

/**
 * Returns the visible shapes of an overlap from bottom to top. The lowest one is the topmost opaque shape
 * that doesn't overprint.
 */
function seenShapes(shapes: readonly FlatShape[], cover: readonly number[]): FlatShape[] {
  const seen = cover.toSorted((a, b) => a - b).map(index => shapes[index]);
  return seen.slice(
    Math.max(
      0,
      seen.findLastIndex(({ opaque, overprints }) => opaque && !overprints),
    ),
  );
}

/** Returns the shapes that touch a transparent area. All others need no change. */
function touching(shapes: readonly FlatShape[]): FlatShape[] {
  const boxes = shapes.map(({ subpaths }) => subpathsBounds(subpaths as readonly Subpath[]));
  const openings = boxes.filter((box, i): box is Rect => !!box && isSeenThrough(shapes[i]));
  return shapes.filter((_, i) => openings.some(opening => boxes[i] && rectsIntersect(opening, boxes[i])));
}
