import type { Mixed, Paint } from '../../core/document/paint-types';
import { isGradientPaint } from './gradient';

/** How a gradient is laid on a stroke: over the stroked shape, from end to end, or from edge to edge. */
export type StrokeGradientMode = 'within' | 'along' | 'across';

export function strokeGradientMode(paint: Paint | Mixed | null | undefined): StrokeGradientMode {
  return (isGradientPaint(paint) && paint.strokeApply) || 'within';
}

export function setStrokeGradientMode<P extends Paint>(paint: P, mode: StrokeGradientMode): P {
  if (!isGradientPaint(paint)) return paint;
  const { strokeApply: _, ...within } = paint;
  return (mode === 'within' ? within : { ...within, strokeApply: mode }) as P;
}
