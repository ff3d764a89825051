import type { Node, StyleFields } from '../../core/document/node';

/** Converts stroke and offset settings to parameters of the engine. */
const STROKE_JOIN_CODES = { miter: 0, round: 1, bevel: 2 } as const;
const STROKE_CAP_CODES = { butt: 0, round: 1, square: 2 } as const;
const STROKE_ALIGN_CODES = { center: 0, inside: 1, outside: 2 } as const;

/** Returns the parameters of `GeomOp.STROKE` for a node's stroke. `pattern` replaces its dashes. */
export function strokeEngineParams(
  node: Partial<StyleFields> | Node,
  pattern?: { dash: readonly number[]; offset: number } | null,
): number[] {
  const { strokeWidth, strokeJoin = 'miter', strokeCap = 'butt', miterLimit, strokeAlign = 'center' } = node;
  const { dash, offset } = pattern ?? { dash: node.dash ?? [], offset: node.dashOffset ?? 0 };
  return [
    strokeWidth ?? 0,
    STROKE_JOIN_CODES[strokeJoin] ?? 0,
    STROKE_CAP_CODES[strokeCap] ?? 0,
    miterLimit || 10,
    STROKE_ALIGN_CODES[strokeAlign] ?? 0,
    offset,
    ...dash,
  ];
}

/** Returns the parameters of `GeomOp.OFFSET`. A negative distance shrinks the shape. */
export function offsetEngineParams(
  distance: number,
  joins: StyleFields['strokeJoin'],
  miterLimit: number,
): number[] {
  return [distance, STROKE_JOIN_CODES[joins] ?? 0, miterLimit];
}
