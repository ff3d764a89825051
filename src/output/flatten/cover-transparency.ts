import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { subpathsBounds } from '../../core/geometry/curves';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect, Subpath } from '../../core/geometry/types';
import { shownBounds } from '../../effects/raster/render-artwork';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { type BuiltItem, groupItems, nodesFromSubpaths } from '../../engines/geometry/results';
import type { runGeometry } from '../../engines/geometry/run-geometry';
import type { TextOutlines } from '../../io/text-outlines';
import { buildBlendTree, type FlatShape } from './blend-tree';
import { strokeAreas, strokedPaths } from './flat-strokes';
import { flattenPieceLimit, uniteEach } from './flatten-transparency';
import type { InksOfRegion } from './shape-inks';

export interface CoverOptions {
  /** How many pieces there may be, as `flattenPieceLimit` has it. */
  balance?: number;
  textOutlines?: TextOutlines;
  /** The colour where shapes overlap. */
  mix: InksOfRegion;
}

/**
 * Covers what is seen through transparent objects by opaque shapes, above all of the given ones, and hides those objects
 * that are covered completely. Everything else stays as it is, so that words stay words and patterns patterns; what no
 * shape can show is left to whoever makes pictures of it. The objects are given from bottom to top, once their artwork is
 * complete. Answers the id of the group of shapes, if any were made.
 */
export async function coverTransparency(
  doc: Document,
  ids: readonly string[],
  { balance = 75, textOutlines, mix }: CoverOptions,
  run: typeof runGeometry,
): Promise<string | null> {
  const shown = shownBounds(doc, ids);
  if (!shown || balance <= 0) return null;
  const strokes = await strokeAreas(doc, strokedPaths(doc, ids), run);
  const shapes = touching(buildBlendTree(doc, ids, { strokes, textOutlines, shown }));
  const glass = new Set(shapes.filter(isSeenThrough).map(({ node }) => node!));
  if (!glass.size) return null;

  const faces = await run(GeomOp.DIVIDE, shapes);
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
  const areas = await uniteEach(new Map(Array.from(pieces, ([key, piece]) => [key, piece.areas])), run);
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

/** Unseen frames with the links of objects, and of the groups around these, which nobody could click on once they are hidden. */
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

/** Whether something beneath a plain shape shows through it. Of others nobody knows. */
const isSeenThrough = ({ opaque, paint }: FlatShape) => !opaque && paint !== 'other';

/** What is seen of overlapping shapes, from bottom to top: nothing beneath the uppermost one that hides it. */
function seenShapes(shapes: readonly FlatShape[], cover: readonly number[]): FlatShape[] {
  const seen = cover.toSorted((a, b) => a - b).map(index => shapes[index]);
  return seen.slice(
    Math.max(
      0,
      seen.findLastIndex(({ opaque, overprints }) => opaque && !overprints),
    ),
  );
}

/** The shapes that lie where something is seen through: all others stay as they are. */
function touching(shapes: readonly FlatShape[]): FlatShape[] {
  const boxes = shapes.map(({ subpaths }) => subpathsBounds(subpaths as readonly Subpath[]));
  const openings = boxes.filter((box, i): box is Rect => !!box && isSeenThrough(shapes[i]));
  return shapes.filter((_, i) => openings.some(opening => boxes[i] && rectsIntersect(opening, boxes[i])));
}
