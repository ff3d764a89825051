import type { Node, StyleFields } from '../../core/document/node';

/** How the engine is told what a stroke or an offset looks like. */
const STROKE_JOIN_CODES = { miter: 0, round: 1, bevel: 2 } as const;
const STROKE_CAP_CODES = { butt: 0, round: 1, square: 2 } as const;
const STROKE_ALIGN_CODES = { center: 0, inside: 1, outside: 2 } as const;

/** The parameters of `GeomOp.STROKE` for a node's stroke; `pattern` stands for its own dashes. */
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

/** The parameters of `GeomOp.OFFSET`; a negative distance shrinks. */
export function offsetEngineParams(
  distance: number,
  joins: StyleFields['strokeJoin'],
  miterLimit: number,
): number[] {
  return [distance, STROKE_JOIN_CODES[joins] ?? 0, miterLimit];
}
