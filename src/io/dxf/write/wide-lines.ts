import type { StyleFields } from '../../../core/document/node';
import type { Point, Subpath } from '../../../core/geometry/types';
import type { LineEnds } from '../line-ends';
import { polygonOf } from './flat-lines';
import { isBeyondWeights } from './lineweights';

/** A millimetre in points: lines of technical drawings, which have to stay lines, are hardly ever wider. */
export const WIDEST_DRAFTED = 72 / 25.4;

/** In points: what lies beside its path would lie on its middle, and how large dots are is left to each program. */
const WIDEST_ODD = 1;

/** Whether what a line covers counts for more than its middle, where it can't have both. */
export function isWideLine({ stroke, strokeWidth = 0, strokeAlign = 'center', dash }: LineLook): boolean {
  const isOdd = strokeAlign !== 'center' || dash?.includes(0);
  return !!stroke && strokeWidth > (isOdd ? WIDEST_ODD : WIDEST_DRAFTED);
}

/** Whether a line is as wide in files without areas, too: those of Release 12 know no lineweights. */
export const isShownWide = ({ stroke, strokeWidth = 0 }: LineLook, r12: boolean): boolean =>
  isWideLine({ stroke, strokeWidth }) && (!r12 || isBeyondWeights(strokeWidth));

interface LineLook {
  stroke?: unknown;
  strokeWidth?: number;
  strokeAlign?: StyleFields['strokeAlign'];
  dash?: readonly number[];
}

/** So sharply, in radians, a wide line may turn along a curve without corners that can be seen. */
export const GENTLE = Math.PI / 12;

/** How far tips may reach beyond what the canvas shows of them, in halves of the line's width. */
const TIP = 0.4;

/**
 * Whether other programs would draw a wide line otherwise than the canvas. They know lines along the middle of a path, and choose
 * the ends of dashes themselves; lines wider than any lineweight are polylines, which have no dashes in many programs.
 */
export function isDrawnOtherwise(pen: Partial<StyleFields>, subpaths: readonly Subpath[]): boolean {
  const { strokeWidth = 0, strokeAlign = 'center', strokeCap = 'butt', dash = [] } = pen;
  const isPolyline = isBeyondWeights(strokeWidth);
  if (strokeAlign !== 'center' || (dash.length && (isPolyline || strokeCap !== 'butt'))) return true;
  return isPolyline && endsOtherwise(pen, subpaths);
}

/**
 * Whether a polyline with a width would show a line otherwise: it ends where its path does, and its corners run out into tips,
 * however long these get.
 */
export function endsOtherwise(pen: Partial<StyleFields>, subpaths: readonly Subpath[]): boolean {
  const { strokeCap = 'butt', dash = [] } = pen;
  if (strokeCap !== 'butt' && (dash.length || subpaths.some(({ closed }) => !closed))) return true;
  return subpaths.some(({ anchors, closed }) =>
    turnsOf(polygonOf(anchors, closed, GENTLE), closed).some(
      turn => isCut(turn, pen) && tipOf(turn) > 1 + TIP,
    ),
  );
}

/** In halves of a line's width: whoever sees no area in the file hardly sees shorter tips, and corners stay single points. */
const LONG_TIP = 2;

/** So sharply, in radians, a wide line turns where a tip was cut, and so far, in points, it goes between two such turns. */
const [CUT_TURN, CUT_STEP] = [Math.PI / 4, 0.01];

/** The points of a wide polyline that covers its surroundings with no tips which the canvas cuts: it turns there in small steps. */
export function withoutTips(points: readonly Point[], closed: boolean, pen: Partial<LineEnds> = {}): Point[] {
  const turns = turnsOf(points, closed);
  return points.flatMap((corner, i) => {
    const turn = turns[i];
    if (!isCut(turn, pen) || tipOf(turn) <= LONG_TIP) return [corner];
    const from = points.at(i - 1)!;
    const start = Math.atan2(corner.y - from.y, corner.x - from.x);
    const count = Math.ceil(Math.abs(turn) / CUT_TURN);
    const steps = [corner];
    for (let step = 1; step < count; step++) {
      const { x, y } = steps.at(-1)!;
      const angle = start + (step * turn) / count;
      steps.push({ x: x + CUT_STEP * Math.cos(angle), y: y + CUT_STEP * Math.sin(angle) });
    }
    return steps;
  });
}

const isCut = (turn: number, { strokeJoin = 'miter', miterLimit = 10 }: Partial<LineEnds>): boolean =>
  strokeJoin !== 'miter' || tipOf(turn) > miterLimit;

/** How far a corner of a line reaches out, in halves of its width. */
const tipOf = (turn: number): number => 1 / Math.max(1e-9, Math.cos(turn / 2));

/** How far a line turns at each point, in radians. */
function turnsOf(points: readonly Point[], closed: boolean): number[] {
  const { length } = points;
  return points.map((at, i) => {
    if (!closed && (!i || i === length - 1)) return 0;
    const [from, to] = [points[(i + length - 1) % length], points[(i + 1) % length]];
    const [ax, ay, bx, by] = [at.x - from.x, at.y - from.y, to.x - at.x, to.y - at.y];
    return Math.atan2(ax * by - ay * bx, ax * bx + ay * by);
  });
}
