import { appearanceItemPaint, effectiveAppearance } from '../../core/document/appearance';
import type { NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { PathItem } from '../../editing/operations/engine-shapes';
import { type BuiltItem, groupItems, lookOf, nodesFromSubpaths } from '../../editing/operations/results';
import type { GeomResult } from '../../engines/geometry/geometry-codec';
import {
  isCombining,
  lookOwner,
  type PathfinderKind,
  seenOperand,
} from '../../engines/geometry/pathfinder-operations';
import type { PathfinderOptions } from './pathfinder-kinds';
import { removeRedundantPoints } from './redundant-points';

/**
 * Builds nodes from the engine's results, with the attributes of their sources: one path, or one group of
 * pieces. Returns an empty list if nothing is visible.
 */
export function buildPathfinderResult(
  kind: PathfinderKind,
  operands: readonly { node: PathItem }[],
  results: readonly GeomResult[],
  options: PathfinderOptions,
): BuiltItem[] {
  const build = ({ subpaths }: GeomResult, look: NodePatch) => {
    const outlines = options.removeRedundant
      ? subpaths.map(({ anchors, closed }) => ({ anchors: removeRedundantPoints(anchors, closed), closed }))
      : subpaths;
    return nodesFromSubpaths(outlines, {}, look) ?? [];
  };
  if (isCombining(kind)) {
    const [combined] = results;
    if (!combined) return [];
    const isSeen = ({ node }: { node: PathItem }) => shownPaint(node, 'fill') || shownPaint(node, 'stroke');
    return [build(combined, resultLook(lookOwner(operands, combined.owner, isSeen).node))].flat();
  }
  const looks = operands.map(({ node }) => pieceLook(kind, node, options));
  const fills = operands.map(({ node }) => shownPaint(node, 'fill'));
  const pieces = results.flatMap(result => {
    const look = looks[kind === 'divide' ? seenOperand(result, i => fills[i]) : result.owner];
    return look ? build(result, look) : [];
  });
  return pieces.length ? [groupItems(pieces)] : [];
}

/**
 * Returns the attributes that a result takes from a path. The frame's rotation is left out, because it
 * belongs to the old outline.
 */
function resultLook(node: PathItem): NodePatch {
  const { frameAngle, ...look } = lookOf(node);
  return look;
}

/** Returns the attributes for the pieces of a path, or null if they are discarded. */
function pieceLook(
  kind: PathfinderKind,
  node: PathItem,
  { removeUnpainted }: PathfinderOptions,
): NodePatch | null {
  const look: NodePatch = { ...resultLook(node), name: '' };
  const [fill, stroke] = [shownPaint(node, 'fill'), shownPaint(node, 'stroke')];
  if (kind === 'divide') return removeUnpainted && !fill && !stroke ? null : look;
  if (kind === 'outline') {
    if (removeUnpainted && !fill) return null;
    const { appearance, graphicStyle, ...plain } = look;
    const line = {
      fill: null,
      stroke: fill ?? stroke,
      strokeWidth: 0,
      dash: [],
      arrowStart: null,
      arrowEnd: null,
    };
    return { ...plain, ...line };
  }
  if (!fill) return null;
  const { appearance, graphicStyle, ...plain } = look;
  const fills = appearance?.filter(item => item.type !== 'stroke' || item.base);
  return { ...plain, stroke: null, ...(fills && { appearance: fills }) };
}

/** Returns the topmost visible fill or stroke of a path. */
function shownPaint(node: PathItem, type: 'fill' | 'stroke'): Paint | null {
  const item = effectiveAppearance(node).findLast(
    each => each.type === type && !each.hidden && appearanceItemPaint(node, each),
  );
  return item ? appearanceItemPaint(node, item) : null;
}
