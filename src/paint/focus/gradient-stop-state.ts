import { Emitter } from '../../base/emitter';
import type { FreeformPaint, GradientPaint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { fittingPaint } from '../../engines/paint/fitting-paint';
import { isGradientPaint } from '../../engines/paint/gradient';
import { DEFAULT_GRADIENT } from '../../engines/paint/gradient-edits';

/**
 * The selected gradient stop or color point, shared by panels and the Gradient tool. The index may exceed the
 * number of stops; use `selectedStop`, which returns the last one then.
 */
class GradientStopState extends Emitter<{ stop: number }> {
  stop = 0;
  /** The last applied or edited gradient, with its position. */
  lastGradient: GradientPaint | FreeformPaint | null = null;

  setStop(index: number): void {
    if (index === this.stop) return;
    this.stop = index;
    this.emit('stop', index);
  }
}

export const gradientStopState = new GradientStopState();

/** Returns the index of the selected stop or point, limited to the given list. */
export function selectedStop({ length }: readonly unknown[]): number {
  return Math.max(0, Math.min(gradientStopState.stop, length - 1));
}

/**
 * Remembers a gradient as the default for the next object. The editor itself stores only linear and radial
 * ones.
 */
export function rememberGradient(editor: Editor, paint: GradientPaint | FreeformPaint): void {
  gradientStopState.lastGradient = paint;
  if (isGradientPaint(paint)) editor.lastGradient = fittingPaint(paint);
}

/** Returns the last used linear or radial gradient. */
export function lastPlainGradient(editor: Editor): GradientPaint {
  const { lastGradient } = gradientStopState;
  return isGradientPaint(lastGradient) ? lastGradient : (editor.lastGradient ?? DEFAULT_GRADIENT);
}
