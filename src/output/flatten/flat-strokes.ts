import { sharedBounds } from '../../core/bounds/node-bounds';
import { commonRect } from '../../core/bounds/rects';
import { isPathOrCompound } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, PathNode, TextNode } from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';
import { lineAfterEffects } from '../../core/live/line-after-effects';
import { isLiveNode } from '../../core/live/live-kinds';
import { effectSubpaths, hasPathEffects } from '../../core/live/path-effects';
import { fillRuleOf } from '../../core/render/node-path';
import type { PathItem } from '../../engines/geometry/engine-shapes';
import { GeomOp, type GeomShape } from '../../engines/geometry/geometry-codec';
import type { runGeometry } from '../../engines/geometry/run-geometry';
import { strokeEngineParams } from '../../engines/geometry/stroke-params';
import { arrowheadInsets, nodeArrowheadPaths, strokeAnchorsOf } from '../../engines/paint/arrowheads';
import { dashPatternOf } from '../../engines/paint/dash-alignment';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import { isThreaded } from '../../type/stories/story-frames';
import { hasOwnPicture, isPlainGroup } from './blend-tree';
import { hasTransparency, isTranslucent } from './has-transparency';

/** The visible paths among and below nodes whose strokes can be told apart from all else. */
export function strokedPaths(doc: DocumentView, ids: readonly string[]): PathItem[] {
  return flatLeaves(doc, ids).filter((node): node is PathItem => {
    const isWhole = !isPathOrCompound(node) || isLiveNode(node) || hasOwnPicture(node);
    return !isWhole && !!node.stroke && node.strokeWidth > 0;
  });
}

/** All that is drawn as one among and below nodes, from bottom to top. */
function flatLeaves(doc: DocumentView, ids: readonly string[]): Node[] {
  const leaves: Node[] = [];
  for (const id of ids)
    doc.walk(node => {
      if (node.hidden) return false;
      const isGroup = isPlainGroup(node);
      if (!isGroup) leaves.push(node);
      return isGroup;
    }, id);
  return leaves;
}

/** What the strokes of paths cover, by their ids: the lines, and the arrowheads over them. */
export async function strokeAreas(
  doc: DocumentView,
  paths: readonly PathItem[],
  run: typeof runGeometry,
): Promise<Map<string, Subpath[][]>> {
  // The engine takes all lines at once that are drawn alike.
  const alike = new Map<string, PathItem[]>();
  const penOf = (node: Node) => strokeEngineParams(node, dashPatternOf(lineAfterEffects(doc, node)));
  for (const node of paths) {
    const pen = penOf(node).join();
    const others = alike.get(pen);
    if (others) others.push(node);
    else alike.set(pen, [node]);
  }
  const areas = new Map<string, Subpath[][]>();
  for (const nodes of alike.values()) {
    const lines = nodes.map(node => lineOf(doc, node));
    for (const { owner, subpaths } of await run(GeomOp.STROKE, lines, penOf(nodes[0])))
      areas.set(nodes[owner].id, [subpaths, nodeArrowheadPaths(lineAfterEffects(doc, nodes[owner]))]);
  }
  return areas;
}

function lineOf(doc: DocumentView, node: PathItem): GeomShape {
  const line = lineAfterEffects(doc, node);
  const { start, end } = arrowheadInsets(line);
  return {
    subpaths: start || end ? [{ anchors: strokeAnchorsOf(line)!, closed: false }] : effectSubpaths(doc, node),
    filled: !!node.fill,
    evenodd: fillRuleOf(node) === 'evenodd',
  };
}

/**
 * Which strokes may stay strokes: those that can be drawn above all else, since they are plain, opaque lines that
 * nothing above them touches.
 */
export function strokesKeptAsVector(
  doc: Document,
  ids: readonly string[],
  strokes: readonly PathItem[],
): Set<string> {
  const isOnTop = uncovered(doc, ids);
  return new Set(strokes.filter(node => isPlainStroke(node) && isOnTop(node)).map(({ id }) => id));
}

/** The texts that may stay texts, for the same reasons: lettering far away from all that is transparent. */
export function textsKept(doc: Document, ids: readonly string[]): TextNode[] {
  const isOnTop = uncovered(doc, ids);
  const isOpaque = (text: TextNode) =>
    !hasTransparency(doc, text) &&
    styledRanges(text).every(({ style }) => !isTranslucent(style.fill) && !isTranslucent(style.stroke));
  return flatLeaves(doc, ids).filter(
    (node): node is TextNode =>
      node.type === 'text' && !isLiveNode(node) && !isThreaded(node) && isOpaque(node) && isOnTop(node),
  );
}

/** Tells of the leaves of some artwork whether they look the same when they are drawn above all of it. */
function uncovered(doc: Document, ids: readonly string[]): (leaf: Node) => boolean {
  const leaves = flatLeaves(doc, ids);
  const places = new Map(leaves.map((leaf, place) => [leaf, place]));
  const bounds = leaves.map(leaf => sharedBounds(doc, leaf, 'painted'));
  return leaf => {
    const place = places.get(leaf)!;
    const own = bounds[place];
    const isCovered = !own || bounds.some((other, i) => i > place && other && commonRect(other, own));
    return !isCovered && !isWithinEffects(doc, leaf);
  };
}

function isPlainStroke(node: PathItem): node is PathNode {
  const { stroke, strokeAlign = 'center', opacity = 1, blendMode = 'normal' } = node;
  return (
    node.type === 'path' &&
    strokeAlign === 'center' &&
    !node.arrowStart &&
    !node.arrowEnd &&
    stroke?.type === 'solid' &&
    (stroke.opacity ?? 1) === 1 &&
    opacity === 1 &&
    blendMode === 'normal' &&
    !hasPathEffects(node) &&
    !hasOwnPicture(node)
  );
}

function isWithinEffects(doc: Document, { id }: Node): boolean {
  return [...doc.ancestors(id)].some(node => {
    const { opacity = 1, blendMode = 'normal' } = node;
    return (
      opacity < 1 || blendMode !== 'normal' || (node.type === 'group' && node.clip) || hasOwnPicture(node)
    );
  });
}
