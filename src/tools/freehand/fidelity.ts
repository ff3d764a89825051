import type { FormField } from '../../shell/ui/dialog-types';

/** How far a path may stray from the hand that drew it, in document points: half a screen pixel up to ten. */
export function fidelityTolerance(fidelity: number, zoom: number): number {
  return (0.5 + (fidelity / 100) * 9.5) / zoom;
}

/** The slider of every tool that draws or smooths by hand. */
export function fidelityField(value: number): FormField {
  const label = 'Fidelity (Accurate to Smooth)';
  return { key: 'fidelity', label, type: 'range', min: 0, max: 100, value };
}
