import type { AppearanceItem } from '../../core/document/node';
import type { FreeformPaint, GradientPaint, Paint } from '../../core/document/paint-types';
import { hasGradientVector, isGradientPaint } from './gradient';

/**
 * A paint as other objects get it: a gradient that lies somewhere on its own object fits each of them, in the direction
 * that it had.
 */
export function fittingPaint<P extends Paint | null | undefined>(paint: P): P {
  if (paint?.type === 'freeform' && paint.frame) return fittingFreeform(paint) as P;
  if (!isGradientPaint(paint) || !hasGradientVector(paint)) return paint;
  const { x1, y1, x2, y2, ...rest } = paint as GradientPaint & Record<'x1' | 'y1' | 'x2' | 'y2', number>;
  const angle = Math.round((-Math.atan2(y2 - y1, x2 - x1) * 180_000) / Math.PI) / 1000 + 0;
  return { ...rest, angle } as P;
}

/** Points on the side where they were, also when their object was mirrored. */
function fittingFreeform({ frame, ...paint }: FreeformPaint): FreeformPaint {
  const [a, , , d] = frame!;
  const points = paint.points.map(point => ({
    ...point,
    x: a < 0 ? 1 - point.x : point.x,
    y: d < 0 ? 1 - point.y : point.y,
  }));
  return { ...paint, points };
}

interface Painted {
  fill?: Paint | null;
  stroke?: Paint | null;
  appearance?: AppearanceItem[];
}

/** The same for all paints of a style; the very same style where each of them fits anyway. */
export function fittingStyle<S extends Painted>(style: S): S {
  const { fill, stroke, appearance } = style;
  const items = appearance?.map(fittingStyle);
  const patch: Painted = {
    ...(fill !== fittingPaint(fill) && { fill: fittingPaint(fill) }),
    ...(stroke !== fittingPaint(stroke) && { stroke: fittingPaint(stroke) }),
    ...(items?.some((item, i) => item !== appearance![i]) && { appearance: items }),
  };
  return Object.keys(patch).length ? { ...style, ...patch } : style;
}
