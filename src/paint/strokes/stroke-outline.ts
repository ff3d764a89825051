import type { Node } from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';
import { fillRuleOf } from '../../core/render/node-path';
import { GeomOp } from '../../geometry/engine/geometry-codec';
import { loadGeometryEngine, runGeometrySync } from '../../geometry/engine/run-geometry';
import { strokeEngineParams } from '../../geometry/engine/stroke-params';
import { dashPatternOf } from '../model/dash-alignment';

/** To be awaited once before the first outline is asked for. */
export async function prepareOutlines(): Promise<void> {
  await loadGeometryEngine();
}

/** The area that a node's stroke covers along the given outlines, with its dashes, ends and corners. */
export function strokeOutline(node: Node, subpaths: readonly Subpath[]): Subpath[] {
  const shape = { subpaths, filled: true, evenodd: fillRuleOf(node) === 'evenodd' };
  const params = strokeEngineParams(
    { strokeWidth: 1, ...node },
    dashPatternOf(node) ?? { dash: [], offset: 0 },
  );
  return runGeometrySync(GeomOp.STROKE, [shape], params).flatMap(result => result.subpaths);
}
