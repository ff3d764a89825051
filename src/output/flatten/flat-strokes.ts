import { sharedBounds } from '../../core/bounds/node-bounds';
import { commonRect } from '../../core/bounds/rects';
import { isPathOrCompound } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, PathNode } from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';
import { isLiveNode } from '../../core/live/live-kinds';
import { effectSubpaths, hasPathEffects } from '../../core/live/path-effects';
import { fillRuleOf } from '../../core/render/node-path';
import type { PathItem } from '../../geometry/engine/engine-shapes';
import { GeomOp, type GeomShape } from '../../geometry/engine/geometry-codec';
import type { runGeometry } from '../../geometry/engine/run-geometry';
import { strokeEngineParams } from '../../geometry/engine/stroke-params';
import { arrowheadInsets, nodeArrowheadPaths, strokeAnchorsOf } from '../../paint/model/arrowheads';
import { dashPatternOf } from '../../paint/model/dash-alignment';
import { hasOwnPicture, isPlainGroup } from './blend-tree';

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
  for (const node of paths) {
    const pen = strokeEngineParams(node, dashPatternOf(node)).join();
    const others = alike.get(pen);
    if (others) others.push(node);
    else alike.set(pen, [node]);
  }
  const areas = new Map<string, Subpath[][]>();
  for (const nodes of alike.values()) {
    const params = strokeEngineParams(nodes[0], dashPatternOf(nodes[0]));
    const lines = nodes.map(node => lineOf(doc, node));
    for (const { owner, subpaths } of await run(GeomOp.STROKE, lines, params))
      areas.set(nodes[owner].id, [subpaths, nodeArrowheadPaths(nodes[owner])]);
  }
  return areas;
}

function lineOf(doc: DocumentView, node: PathItem): GeomShape {
  const { start, end } = arrowheadInsets(node);
  return {
    subpaths: start || end ? [{ anchors: strokeAnchorsOf(node)!, closed: false }] : effectSubpaths(doc, node),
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
  const leaves = flatLeaves(doc, ids);
  const places = new Map(leaves.map((leaf, place) => [leaf, place]));
  const bounds = leaves.map(leaf => sharedBounds(doc, leaf, 'painted'));
  const isCovered = (node: Node): boolean => {
    const place = places.get(node)!;
    const own = bounds[place];
    return !own || bounds.some((other, i) => i > place && other && commonRect(other, own));
  };
  const kept = strokes.filter(node => isPlainStroke(node) && !isWithinEffects(doc, node) && !isCovered(node));
  return new Set(kept.map(({ id }) => id));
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
