import type { Mixed, Paint } from '../../core/document/paint-types';
import { isGradientPaint } from './gradient';

/** How a gradient is applied to a stroke: over the whole shape, along the path, or across the stroke. */
export type StrokeGradientMode = 'within' | 'along' | 'across';

export function strokeGradientMode(paint: Paint | Mixed | null | undefined): StrokeGradientMode {
  return (isGradientPaint(paint) && paint.strokeApply) || 'within';
}

/** Applies the stroke mode of a replaced gradient to the new one, unless that has its own. */
export function laidLike<P extends Paint | null>(paint: P, replaced: Paint | Mixed | null): P {
  if (!isGradientPaint(paint) || paint.strokeApply) return paint;
  return setStrokeGradientMode(paint, strokeGradientMode(replaced));
}

export function setStrokeGradientMode<P extends Paint>(paint: P, mode: StrokeGradientMode): P {
  if (!isGradientPaint(paint)) return paint;
  const { strokeApply: _, ...within } = paint;
  return (mode === 'within' ? within : { ...within, strokeApply: mode }) as P;
}
