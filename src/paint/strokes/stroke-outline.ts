import type { Node } from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';
import { fillRuleOf } from '../../core/render/node-path';
import { GeomOp } from '../../geometry/engine/geometry-codec';
import { loadGeometryEngine, runGeometrySync } from '../../geometry/engine/run-geometry';
import { dashPatternOf } from '../model/dash-alignment';

const JOINS = { miter: 0, round: 1, bevel: 2 };
const CAPS = { butt: 0, round: 1, square: 2 };
const ALIGNS = { center: 0, inside: 1, outside: 2 };

/** To be awaited once before the first outline is asked for. */
export async function prepareOutlines(): Promise<void> {
  await loadGeometryEngine();
}

/** The area that a node's stroke covers along the given outlines, with its dashes, ends and corners. */
export function strokeOutline(node: Node, subpaths: readonly Subpath[]): Subpath[] {
  const { strokeWidth = 1, strokeJoin = 'miter', strokeCap = 'butt', strokeAlign = 'center' } = node;
  const { dash, offset } = dashPatternOf(node) ?? { dash: [], offset: 0 };
  const corners = [JOINS[strokeJoin], CAPS[strokeCap], node.miterLimit || 10];
  const shape = { subpaths, filled: true, evenodd: fillRuleOf(node) === 'evenodd' };
  return runGeometrySync(
    GeomOp.STROKE,
    [shape],
    [strokeWidth, ...corners, ALIGNS[strokeAlign], offset, ...dash],
  ).flatMap(result => result.subpaths);
}
