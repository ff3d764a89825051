import { isPathOrCompound } from '../../../core/document/appearance';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import type { Subpath } from '../../../core/geometry/types';
import { GeomOp, type GeomShape } from '../../../engines/geometry/geometry-codec';
import { nodeArrowheadPaths } from '../../../engines/paint/arrowheads';
import { unbakedLine } from '../../baked-document';
import { areaOf, isOneObject, isWideLine, lineAreaOf, outlinesOf } from './areas';
import type { ClippedArtwork } from './clipped-view';
import { inkOf } from './collect-items';
import { drawnWidth } from './write-entities';

const DEEPEST = 64;

/**
 * Drawings make each fill and each line transparent by itself. So that those of one object don't show through each other, wide
 * lines and what lies above them are left out of what they cover.
 */
export async function hideCoveredParts(
  view: DocumentView,
  node: Node | undefined,
  clipped: Map<string, ClippedArtwork>,
  around = 1,
  depth = 0,
): Promise<void> {
  if (!node || node.hidden || depth > DEEPEST) return;
  const opacity = around * (node.opacity ?? 1);
  if (isOneObject(node)) {
    if (opacity < 1) await uncover(view, node, [], clipped);
    return;
  }
  for (const id of node.children ?? [])
    await hideCoveredParts(view, view.get(id), clipped, opacity, depth + 1);
}

async function uncover(
  view: DocumentView,
  node: Node,
  above: GeomShape[],
  clipped: Map<string, ClippedArtwork>,
): Promise<void> {
  if (node.hidden) return;
  if (!isPathOrCompound(node)) {
    for (const id of node.children?.toReversed() ?? []) {
      const part = view.get(id);
      // What can be seen through hides nothing.
      if (part) await uncover(view, part, (part.opacity ?? 1) < 1 ? [...above] : above, clipped);
    }
    return;
  }
  const cut = clipped.get(node.id);
  const rest: ClippedArtwork = { ...cut };
  if (isWideLine(node)) {
    const heads = cut?.arrowheads ?? nodeArrowheadPaths(unbakedLine(node));
    if (heads.length) above.push({ subpaths: heads, filled: true });
    const drawn = { ...node, strokeWidth: drawnWidth(node.strokeWidth) };
    const line = { subpaths: cut?.lineArea ?? (await lineAreaOf(view, drawn)), filled: true };
    // Where other programs begin their dashes, nobody knows.
    if (above.length || node.dash?.length) rest.lineArea = await without(line, above);
    if (isOpaque(node.stroke)) above.push(line);
  }
  if (node.fill) {
    const area = cut?.fill ? { subpaths: cut.fill, filled: true } : areaOf(view, node);
    if (above.length) rest.uncovered = await without(area, above);
    if (isOpaque(node.fill)) above.push(area);
  }
  clipped.set(node.id, rest);
}

const isOpaque = (paint: Paint | null) => inkOf(paint, 1)?.opacity === 1;

const without = (area: GeomShape, above: readonly GeomShape[]): Promise<Subpath[]> =>
  outlinesOf(above.length ? GeomOp.MINUS_FRONT : GeomOp.UNITE, [area, ...above]);
