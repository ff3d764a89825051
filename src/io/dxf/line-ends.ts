import type { StyleFields } from '../../core/document/node';
import { type DxfRecord, dxfTexts, hasDxfCode } from './read/records';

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

const FULL_TURN = 2 * Math.PI;

/** From where to where a circle or an ellipse runs, in radians: the end lies below the start where it runs clockwise. */
export type RoundWay = readonly [start: number, end: number];

/** Drawings let all of these begin at the same angle, and their dashes with them. */
export const roundWayText = ([start, end]: RoundWay) =>
  `${end < start ? 'clockwise' : 'counterclockwise'} from ${((start * 180) / Math.PI).toFixed(3)}`;

/** The way that a file of this program names; else the usual one, from where such shapes begin. */
export function roundWayOf(entity: DxfRecord, usual = 0): RoundWay {
  const said = hasDxfCode(entity, 1001) ? dxfTexts(entity, 1000) : [];
  const [, turn, degrees] =
    said.map(text => /^(clockwise|counterclockwise) from (-?\d+\.\d+)$/.exec(text)).find(Boolean) ?? [];
  const start = turn ? (Number(degrees) * Math.PI) / 180 : usual;
  return [start, turn === 'clockwise' ? start - FULL_TURN : start + FULL_TURN];
}
