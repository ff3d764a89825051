import { Emitter } from '../../base/emitter';
import type { FreeformPaint, GradientPaint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { fittingPaint } from '../../engines/paint/fitting-paint';
import { isGradientPaint } from '../../engines/paint/gradient';
import { DEFAULT_GRADIENT } from '../../engines/paint/gradient-edits';

/**
 * Which stop or colour point of a gradient is being edited. Panels and the Gradient tool share it, so that what one of
 * them selects all of them change. The index may lie beyond the gradient at hand: readers use the last stop then.
 */
class GradientStopState extends Emitter<{ stop: number }> {
  stop = 0;
  /** The gradient applied or edited last, at the place that it had. */
  lastGradient: GradientPaint | FreeformPaint | null = null;

  setStop(index: number): void {
    if (index === this.stop) return;
    this.stop = index;
    this.emit('stop', index);
  }
}

export const gradientStopState = new GradientStopState();

/** The selected one of a gradient's stops or points. */
export function selectedStop({ length }: readonly unknown[]): number {
  return Math.max(0, Math.min(gradientStopState.stop, length - 1));
}

/** Keeps a gradient for the next object that gets one. The editor only remembers linear and radial ones. */
export function rememberGradient(editor: Editor, paint: GradientPaint | FreeformPaint): void {
  gradientStopState.lastGradient = paint;
  if (isGradientPaint(paint)) editor.lastGradient = fittingPaint(paint);
}

/** The linear or radial gradient used last. */
export function lastPlainGradient(editor: Editor): GradientPaint {
  const { lastGradient } = gradientStopState;
  return isGradientPaint(lastGradient) ? lastGradient : (editor.lastGradient ?? DEFAULT_GRADIENT);
}
