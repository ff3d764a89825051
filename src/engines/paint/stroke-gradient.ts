import type { Mixed, Paint } from '../../core/document/paint-types';
import { isGradientPaint } from './gradient';

/** How a gradient is laid on a stroke: over the stroked shape, from end to end, or from edge to edge. */
export type StrokeGradientMode = 'within' | 'along' | 'across';

export function strokeGradientMode(paint: Paint | Mixed | null | undefined): StrokeGradientMode {
  return (isGradientPaint(paint) && paint.strokeApply) || 'within';
}

/** A gradient that takes another one's place, laid on the stroke as that one was unless it says so itself. */
export function laidLike<P extends Paint | null>(paint: P, replaced: Paint | Mixed | null): P {
  if (!isGradientPaint(paint) || paint.strokeApply) return paint;
  return setStrokeGradientMode(paint, strokeGradientMode(replaced));
}

export function setStrokeGradientMode<P extends Paint>(paint: P, mode: StrokeGradientMode): P {
  if (!isGradientPaint(paint)) return paint;
  const { strokeApply: _, ...within } = paint;
  return (mode === 'within' ? within : { ...within, strokeApply: mode }) as P;
}
