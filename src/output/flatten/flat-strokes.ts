import { isPathOrCompound } from '../../core/document/appearance';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';
import { lineAfterEffects } from '../../core/live/line-after-effects';
import { isLiveNode } from '../../core/live/live-kinds';
import { effectSubpaths } from '../../core/live/path-effects';
import { fillRuleOf } from '../../core/render/node-path';
import type { PathItem } from '../../editing/operations/engine-shapes';
import { GeomOp, type GeomShape } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { strokeEngineParams } from '../../engines/geometry/stroke-params';
import { arrowheadInsets, nodeArrowheadPaths, strokeAnchorsOf } from '../../engines/paint/arrowheads';
import { dashPatternOf } from '../../engines/paint/dash-alignment';
import { hasOwnPicture, isPlainGroup } from './blend-tree';

/** Returns the visible paths whose strokes can be separated from the rest of their appearance. */
export function strokedPaths(doc: DocumentView, ids: readonly string[]): PathItem[] {
  return flatLeaves(doc, ids).filter((node): node is PathItem => {
    const isWhole = !isPathOrCompound(node) || isLiveNode(node) || hasOwnPicture(node);
    return !isWhole && !!node.stroke && node.strokeWidth > 0;
  });
}

/** Returns all nodes that are drawn as a unit, from bottom to top. */
export function flatLeaves(doc: DocumentView, ids: readonly string[]): Node[] {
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

/** Returns the outlined strokes of paths by id: lines first, then arrowheads. */
export async function strokeAreas(
  doc: DocumentView,
  paths: readonly PathItem[],
): Promise<Map<string, Subpath[][]>> {
  // The engine outlines all strokes with the same settings in one call.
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
    for (const { owner, subpaths } of await runGeometry(GeomOp.STROKE, lines, penOf(nodes[0])))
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
