import { rectsIntersect } from '../../../core/bounds/rects';
import { isPathOrCompound } from '../../../core/document/appearance';
import { clippingPathId } from '../../../core/document/clipping-path';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node, TextNode } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import { subpathsBounds } from '../../../core/geometry/curves';
import type { Rect, Subpath } from '../../../core/geometry/types';
import { outlineStyle } from '../../../core/text/outlines-by-paint';
import { GeomOp, type GeomShape } from '../../../engines/geometry/geometry-codec';
import { nodeArrowheadPaths } from '../../../engines/paint/arrowheads';
import { changedCopy, unbakedLine } from '../../baked-document';
import {
  areaOf,
  hidesThoughClear,
  isWideLine,
  knocksOut,
  lineAreaOf,
  lineOfMask,
  outlinesOf,
  strokedArea,
} from './areas';
import type { ClippedArtwork } from './clipped-view';
import { inkOf } from './collect-items';
import type { JoinedLetters } from './join-letters';
import { drawnWidth } from './lineweights';

const DEEPEST = 64;
/** Only the uppermost parts hide others: else intricate artwork would take minutes. */
const MOST_PARTS = 100;

type Area = GeomShape & { subpaths: readonly Subpath[] };

/** What a part covers, and the box around it. */
export interface Cover {
  shape: GeomShape;
  box: Rect;
}

/**
 * Drawings make each fill and each line transparent by itself. So that those of one object or group don't show through each
 * other, fills and wide lines are left out where others cover them; so are those that a knockout group hides.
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
  // The objects of a layer may be written without each other.
  if ((opacity < 1 || knocksOut(view, node)) && node.type !== 'layer')
    await uncover(view, node, { parts: [], letters: [] }, clipped, depth);
  else
    for (const id of node.children ?? [])
      await hideCoveredParts(view, view.get(id), clipped, opacity, depth + 1);
}

/** Takes from each part what lies above it, from the uppermost. */
async function uncover(
  view: DocumentView,
  node: Node | null | undefined,
  covers: { parts: Cover[]; letters: Cover[] },
  clipped: Map<string, ClippedArtwork>,
  depth: number,
): Promise<void> {
  if (!node || node.hidden || depth > DEEPEST) return;
  const { parts: above, letters } = covers;
  if (node.type === 'text')
    clipped.set(node.id, { ...clipped.get(node.id), clearText: { text: node, above: letters } });
  if (!isPathOrCompound(node)) {
    const clipping = clippingPathId(node);
    const isKnockout = knocksOut(view, node);
    // What such a group hides within itself can be seen below it.
    const own = isKnockout ? { parts: [...above], letters: [] } : covers;
    for (const id of node.children?.toReversed() ?? []) {
      const part = id === clipping ? lineOfMask(view.get(id)) : view.get(id);
      // What can be seen through hides nothing elsewhere.
      const isClear = (part?.opacity ?? 1) < 1;
      const hides = !isClear || (isKnockout && hidesThoughClear(part));
      const others = hides ? own : { parts: [...own.parts], letters: [] };
      const known = own.parts.length;
      await uncover(view, part, others, clipped, depth + 1);
      if (isKnockout && !isClear) above.push(...own.parts.slice(known));
    }
    return;
  }
  const cut = clipped.get(node.id);
  const rest: ClippedArtwork = { ...cut };
  if (isWideLine(node)) {
    const heads = cut?.arrowheads ?? nodeArrowheadPaths(unbakedLine(node));
    const drawn = changedCopy(node, { strokeWidth: drawnWidth(node.strokeWidth) });
    const line = cut?.lineArea ?? (await lineAreaOf(view, drawn));
    if (isOpaque(node.stroke)) addCover(above, { subpaths: heads, filled: true });
    // Where other programs begin their dashes, nobody knows.
    const whole = node.dash?.length ? line : cut?.lineArea;
    rest.lineArea = (await uncovered({ subpaths: line, filled: true }, above)) ?? whole;
    if (isOpaque(node.stroke)) addCover(above, { subpaths: line, filled: true }, rest.lineArea);
  }
  if (node.fill) {
    const area = cut?.fill ? { subpaths: cut.fill, filled: true } : areaOf(view, node);
    rest.uncovered = await uncovered(area, above);
    if (isOpaque(node.fill)) addCover(above, area, rest.uncovered);
  }
  clipped.set(node.id, rest);
}

/** The same for the letters of a text, which are listed as they are painted. */
export async function uncoverLetters(
  { text, above }: { text: TextNode; above: Cover[] },
  letters: readonly JoinedLetters[],
): Promise<JoinedLetters[]> {
  const left: JoinedLetters[] = [];
  for (const group of letters.toReversed()) {
    const rest = { ...group };
    const { subpaths, filled = subpaths, fill, stroke } = group;
    const pen = outlineStyle(text, group);
    if (isWideLine(pen)) {
      const line = group.lineArea ?? (await strokedArea(pen, subpaths));
      rest.lineArea = (await uncovered({ subpaths: line, filled: true }, above)) ?? line;
      if (isOpaque(stroke)) addCover(above, { subpaths: line, filled: true }, rest.lineArea);
    }
    if (fill) {
      rest.uncovered = await uncovered({ subpaths: filled, filled: true }, above);
      if (isOpaque(fill)) addCover(above, { subpaths: filled, filled: true }, rest.uncovered);
    }
    left.unshift(rest);
  }
  return left;
}

const isOpaque = (paint: Paint | null) => inkOf(paint, 1)?.opacity === 1;

/** What is covered itself hides nothing more; `left` is what is to be seen of it, where that isn't all. */
function addCover(above: Cover[], shape: Area, left: readonly Subpath[] = shape.subpaths): void {
  const box = left.length ? subpathsBounds(shape.subpaths) : null;
  if (box && above.length < MOST_PARTS) above.push({ shape, box });
}

/** What others leave of an area; nothing where none lies over it. */
async function uncovered(area: Area, above: readonly Cover[]): Promise<Subpath[] | undefined> {
  const own = subpathsBounds(area.subpaths);
  const covers = own ? above.filter(({ box }) => rectsIntersect(box, own)) : [];
  return covers.length
    ? outlinesOf(GeomOp.MINUS_FRONT, [area, ...covers.map(({ shape }) => shape)])
    : undefined;
}
