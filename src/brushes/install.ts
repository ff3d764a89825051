import { registerStrokeKinds } from './stroke-kinds';

/** Brushes, and strokes that are wider at some places than at others. */
export function installBrushes(): void {
  registerStrokeKinds();
}
