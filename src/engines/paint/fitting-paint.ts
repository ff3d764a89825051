import { roundTo } from '../../base/numbers';
import type { AppearanceItem } from '../../core/document/node';
import type { FreeformPaint, GradientPaint, Paint } from '../../core/document/paint-types';
import { angleOfVector, hasGradientVector, isGradientPaint } from './gradient';

/**
 * Returns a paint for other objects. A gradient with a fixed position is changed to fit its object, and keeps
 * its direction.
 */
export function fittingPaint<P extends Paint | null | undefined>(paint: P): P {
  if (paint?.type === 'freeform' && paint.frame) return fittingFreeform(paint) as P;
  if (!isGradientPaint(paint) || !hasGradientVector(paint)) return paint;
  const { x1, y1, x2, y2, ...rest } = paint as GradientPaint & Record<'x1' | 'y1' | 'x2' | 'y2', number>;
  return { ...rest, angle: roundTo(angleOfVector(x2 - x1, y2 - y1), 3) } as P;
}

/** Keeps points on the side where they are seen, also if the object was mirrored. */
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

/** Does the same for all paints of a style. Returns the same style if nothing changes. */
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
