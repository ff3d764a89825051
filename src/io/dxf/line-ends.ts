import type { StyleFields } from '../../core/document/node';

/** How a line ends and turns. */
export type LineEnds = Pick<StyleFields, 'strokeCap' | 'strokeJoin' | 'miterLimit'>;

/**
 * Drawings don't say how lines end and turn. What a program adds under its own name, which others pass over, stays with an
 * object whatever happens to it.
 */
export const LINE_ENDS_APP = 'TESSARY';

export const lineEndsText = ({
  strokeCap = 'butt',
  strokeJoin = 'miter',
  miterLimit = 10,
}: Partial<LineEnds>) => `${strokeCap} ${strokeJoin} ${miterLimit}`;

/** Null where a file says something else. */
export function lineEndsOf(text: string): LineEnds | null {
  const [, strokeCap, strokeJoin, limit] =
    /^(butt|round|square) (miter|round|bevel) (\d+(?:\.\d+)?)$/.exec(text) ?? [];
  if (!limit) return null;
  return { strokeCap, strokeJoin, miterLimit: Math.max(1, Number(limit)) } as LineEnds;
}
