import type { StyleFields } from '../../../core/document/node';
import type { Point, Subpath } from '../../../core/geometry/types';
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
  const { strokeCap = 'butt', strokeJoin = 'miter', miterLimit = 10, dash = [] } = pen;
  if (strokeCap !== 'butt' && (dash.length || subpaths.some(({ closed }) => !closed))) return true;
  const isCut = (tip: number) => strokeJoin !== 'miter' || tip > miterLimit;
  return subpaths.some(({ anchors, closed }) =>
    tipsOf(polygonOf(anchors, closed, GENTLE), closed).some(tip => isCut(tip) && tip > 1 + TIP),
  );
}

/** Beyond so many halves of a line's width, hardly any line has tips on the canvas. */
const LONGEST_TIP = 10;

/** Whether a wide polyline would cover its surroundings with spikes. */
export const hasSpikes = (points: readonly Point[], closed: boolean): boolean =>
  tipsOf(points, closed).some(tip => tip > LONGEST_TIP);

/** How far the corners of a line reach out, in halves of its width. */
function tipsOf(points: readonly Point[], closed: boolean): number[] {
  const { length } = points;
  return points.flatMap((at, i) => {
    if (!closed && (!i || i === length - 1)) return [];
    const [from, to] = [points[(i + length - 1) % length], points[(i + 1) % length]];
    const [ax, ay, bx, by] = [at.x - from.x, at.y - from.y, to.x - at.x, to.y - at.y];
    const turn = Math.atan2(ax * by - ay * bx, ax * bx + ay * by);
    return 1 / Math.max(1e-9, Math.cos(turn / 2));
  });
}
