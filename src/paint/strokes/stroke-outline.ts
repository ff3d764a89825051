import type { Node } from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';
import { fillRuleOf } from '../../core/render/node-path';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { strokeEngineParams } from '../../engines/geometry/stroke-params';
import { dashPatternOf } from '../../engines/paint/dash-alignment';
import { cachedGeometry } from '../../geometry/effects/cached-geometry';

/**
 * Returns the outline of a node's stroke with dashes, caps and joins. Returns null until the geometry engine
 * has answered; the pending result is reported to `awaitForArtwork`.
 */
export function strokeOutline(node: Node, subpaths: readonly Subpath[]): Subpath[] | null {
  const shape = { subpaths, filled: true, evenodd: fillRuleOf(node) === 'evenodd' };
  const params = strokeEngineParams(
    { strokeWidth: 1, ...node },
    dashPatternOf(node) ?? { dash: [], offset: 0 },
  );
  const results = cachedGeometry(GeomOp.STROKE, [shape], params, { owner: `${node.id} gradient` });
  return results?.flatMap(result => result.subpaths) ?? null;
}
